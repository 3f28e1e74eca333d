#pragma once

#include "Reporting/ImageDocument.h"

#include <string>
#include <vector>

// A comment on an image, or on one of its frames, as archives keep it: a key object selection document.
class DMKODataset : public ImageDocument {
public:
    explicit DMKODataset(const DMImage& image, int frame = 0); // 0: on all of the image

    // What a comment can be for, in the order in which the user chooses from them
    static const std::vector<ConceptCode>& GetDocumentTitles();

    // An index below 0 stands for the first title. Throws when there are not that many.
    void SetDocumentContent(const std::string& description, const std::string& observerName, int titleIndex);
    void Create();
    std::string DescribeContent() const override;

private:
    void AddObserver();
    void AddContent();

    DMDataset imageReference;
    std::string description;
    std::string observerName;
    ConceptCode title = GetDocumentTitles().front();
};
