#pragma once

#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

#include <set>
#include <string>
#include <vector>

class DMLumedraDoc;
class DocumentSettings;

// The part of the document that knows which hanging protocols fit, and files the images into their display sets. See
// DMLumedraDoc.
class ImageHanging {
public:
    ImageHanging(DMLumedraDoc& document, DocumentSettings& settings, const DMWorkList& workList);

    const std::vector<DMHangingProtocol>& FindMatchingHangingProtocols(bool rebuild);
    void ForgetMatchingHangingProtocols() { candidateProtocols.clear(); }
    void SelectMatchingHangingProtocol();
    void SelectHangingProtocolWithPrior();
    bool BuildDisplaySets();
    bool MergeDisplaySets();
    std::vector<DMDicomTreeElement*> GetImageLoadOrder() const;
    void OnImageLoaded(DMImage& image);
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor); // which are about to be deleted

    DMDisplaySetManager displaySets;
    DMFrameSelection frameSelection;
    std::set<std::string> studiesWithReports; // of which the application knows

private:
    void ShowReport(const DMImage& report);

    DMLumedraDoc& document;
    DocumentSettings& settings;
    const DMWorkList& workList;
    std::vector<DMHangingProtocol> candidateProtocols;
};
