#pragma once

#include "Reporting/ImageDocument.h"

#include <string>

// A structured report on an image. As it is, it holds one text; the reports derived from it have findings.
class DMSRDataset : public ImageDocument {
public:
    explicit DMSRDataset(const DMImage& image);

    void SetDocumentContent(const std::string& text) { reportText = text; }
    void Create(const std::string& seriesDescription);

protected:
    virtual void AddContent();
    static void AddTextItem(DMDataset& container, const std::string& heading, const std::string& text);

private:
    std::string reportText;
};
