#pragma once

#include "Reporting/ImageDocument.h"

#include <string>
#include <vector>

// A structured report on an image. As it is, it holds one text; the reports derived from it have one for each of their
// headings.
class DMSRDataset : public ImageDocument {
public:
    explicit DMSRDataset(const DMImage& image);

    void SetDocumentContent(std::vector<std::string> content) { texts = std::move(content); }
    void Create(const std::string& seriesDescription);
    std::string DescribeContent() const override;

protected:
    virtual void AddContent();
    static void AddTextItem(DMDataset& container, const std::string& heading, const std::string& text);
    const std::vector<std::string>& GetTexts() const { return texts; }

private:
    std::vector<std::string> texts;
};
