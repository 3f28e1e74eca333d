#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"

#include <QTreeWidget>

#include <span>
#include <vector>

// Lists patients, studies, series or images to be told apart: a row for each, with what is known of it and its
// relatives. Columns that have nothing to tell are left out.
class ElementTable : public QTreeWidget {
public:
    explicit ElementTable(QWidget* parent = nullptr);

    static std::span<const std::uint32_t> GetTags(); // that tell elements apart

    void SetElements(const std::vector<DMDicomTreeElement*>& elements); // none is current then
    DMDicomTreeElement* GetCurrent() const; // null when there is none, or when it has been deleted

private:
    QSize sizeHint() const override;

    std::vector<platform::WeakPointer<DMDicomTreeElement>> elements; // by the rows
};
