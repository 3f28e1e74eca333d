#pragma once

#include "LumedraGUI/Dialogs/Searches/AttributeChoiceDialog.h"
#include "StudyDataModel/Searches/DMDicomAttributesCollection.h"

// Edits what to ask an archive for: the user chooses attributes and gives each a value.
//
//     DMDicomAttributesEditDialog dialog("Custom Query", filter, this);
//     if (dialog.DoModal() == platform::IDOK)
//         filter.SetAttributes(dialog.GetCollection().GetAttributes());
class DMDicomAttributesEditDialog : public AttributeChoiceDialog {
public:
    DMDicomAttributesEditDialog(const std::string& caption, DMDicomAttributesCollection collection,
                                QWidget* parent = nullptr);

    // After OK what the user wants, in the order of the dialog. An attribute may have an empty value.
    const DMDicomAttributesCollection& GetCollection() const { return collection; }

protected:
    // For a derived class, which lays out the lists and the place for the values.
    DMDicomAttributesEditDialog(DMDicomAttributesCollection collection, QWidget* parent);

    bool OnInitDialog() override;
    void ListValues();
    void OnOK() override;

private:
    DMSearchFilterSubDialog* NewForm(std::uint32_t tag, QWidget& place) override;

    DMDicomAttributesCollection collection;
};
