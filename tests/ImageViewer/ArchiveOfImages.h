#pragma once

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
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

private:
    DMArchiveLocation location{"Practice", "127.0.0.1", AeTitle(), Port(), ArchiveLocationType::Archive, "", true, 0};
    DMPACSProfile& profile;
};
