#pragma once

#include "Reporting/ImageDocument.h"

#include <string>
#include <vector>

// A comment on an image, as archives keep it: a key object selection document.
class DMKODataset : public ImageDocument {
public:
    explicit DMKODataset(const DMImage& image) : ImageDocument(image) {}

    // What a comment can be for, in the order in which the user chooses from them
    static const std::vector<ConceptCode>& GetDocumentTitles();

    // An index below 0 stands for the first title. Throws when there are not that many.
    void SetDocumentContent(const std::string& description, const std::string& observerName, int titleIndex);
    void Create();

private:
    void AddImageReference(DMDataset& dataset, std::uint32_t sequenceTag) const;
    void AddEvidence();
    void AddObserver();
    void AddContent();

    std::string description;
    std::string observerName;
    ConceptCode title = GetDocumentTitles().front();
};
