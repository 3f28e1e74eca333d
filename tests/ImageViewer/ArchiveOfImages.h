#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/PracticeArchive.h"
#include "Support/Sandbox.h"
#include "samples/SampleStudies.h"

// Where the images of a document come from, as it takes it
class ArchiveOfImages : public test::PracticeArchive {
public:
    ArchiveOfImages(DMLumedraDoc& document, const samples::Images& images)
        : PracticeArchive({.objects = {samples::Save({images}, test::SandboxFolder() / "archived")}}),
          profile(*document.GetPACSProfileManager().GetSelectedProfile()) {
        profile.SetArchiveLocation(&location);
    }
    ~ArchiveOfImages() { profile.SetArchiveLocation(nullptr); }

    // As another reader does
    void Calibrate(const DMImage& image, const std::string& calibration) const {
        DMDicomTreeElement key(level::Image);
        key.SetAttributeValue(tag::SOPInstanceUID, image.GetAttributeValue(tag::SOPInstanceUID).value_or(""));
        const auto observer = std::make_shared<DMLumedraDocObserver>();
        observer->StartOperation(OperationType::SetAttributes);
        DMPACSWorkflowProxy::Set(key, tag::PixPm, calibration, observer, {&location, nullptr, DMSelectionFilter()});
        observer->WaitWhileRunning();
    }

private:
    DMArchiveLocation location{"Practice", "127.0.0.1", AeTitle(), Port(), ArchiveLocationType::Archive, "", true, 0};
    DMPACSProfile& profile;
};
