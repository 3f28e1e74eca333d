#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <string>
#include <vector>

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMImage;
class DMLumedraDoc;
class DMWorkList;
class DocumentSettings;

// The part of the document that knows which hanging protocols fit, and files the images into its display sets.
class ImageHanging {
public:
    ImageHanging(DMLumedraDoc& document, DocumentSettings& settings, const DMWorkList& workList,
                 DMDisplaySetManager& displaySets);

    // Those that fit the selected series, as they were found last or, with rebuild, anew.
    const std::vector<DMHangingProtocol>& FindMatchingHangingProtocols(bool rebuild);
    void ForgetMatchingHangingProtocols() { candidateProtocols.clear(); }
    void SelectMatchingHangingProtocol(); // the best one of those found last, if there is any
    void FollowSelection();               // which has grown: as before, unless the user has chosen the protocol

    bool BuildDisplaySets(); // for the selected protocol, as far as its monitors are there
    bool MergeDisplaySets();
    std::vector<DMDicomTreeElement*> GetImageLoadOrder() const; // of the selected images
    void OnImageLoaded(DMImage& image);
    void OnLoadedImagesFiled(); // into new display sets: all that were there before
    bool AreOnlyReportsOpened() const;

private:
    DMLumedraDoc& document;
    DocumentSettings& settings;
    const DMWorkList& workList;
    DMDisplaySetManager& displaySets;
    std::vector<DMHangingProtocol> candidateProtocols;
    std::string selectedMatch; // the protocol that was selected here last
};
