#pragma once

#include <string>
#include <string_view>

class DMDataset;
class DMDicomTreeElement;
class DMImage;

// How requests to an archive name an image. What neither the image nor those above it know is empty.
struct ImageIdentifiers {
    ImageIdentifiers() = default;
    explicit ImageIdentifiers(const DMImage& image);

    // Without this UID a request would be about the whole series.
    void CheckSopInstanceUid() const; // throws
    void PutInto(DMDataset& request) const;

    std::string sopClassUid;
    std::string sopInstanceUid;
    std::string seriesInstanceUid;
    std::string studyInstanceUid;
    std::string patientId;
};

// Throws when the element is something else. The message names the workflow.
const DMImage& ToImage(const DMDicomTreeElement& element, std::string_view workflow);
