#pragma once

#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"
#include "WorklistViewer/QualityControl/AskArchive.h"
#include "samples/SampleStudies.h"

#include <gmock/gmock.h>

// The practice archive with two studies of Anna Hansen (A1) and one of Bo Berg (B1), and the work list of all.
class QualityControlTest : public testing::Test {
protected:
    using Attributes = DMDicomAttributesContainer;
    using Images = std::vector<DMImage*>;
    using Changes = std::vector<std::pair<std::uint32_t, std::string>>;

    QualityControlTest();
    ~QualityControlTest() override;

    // What the edit dialog gives when the user changes these: all that it offers, with the original values.
    static Attributes Edit(const DMQCActionEdit& action, const Changes& changes);

    void Store(const samples::Images& images, const Changes& headers = {}) const; // into the archive, as a scanner does
    void QueryWorkList();                                                         // again
    Images GetImages(const std::string& patientId, int study = 0);
    std::vector<std::string> AskArchive(const std::string& queryLevel, const std::vector<std::uint32_t>& keys) const {
        return ::AskArchive(archive, queryLevel, keys);
    }

    // "Y" or "N", of his first study; empty when nobody has marked it
    static std::string AskForMark(const DMArchiveLocation& archive, const std::string& patientId);

    // As the progress dialog does it. Answers the archive's last status.
    static int CarryOut(DMQCAction& action);
    static int WaitForTransaction(const std::string& id, const DMArchiveLocation& location);

    static constexpr int pending = 525;

    test::PracticeArchive archive;
    DMArchiveLocation location;
    DMWorkList workList;
    const test::ScriptedMessageBoxes noBoxes; // unless a test answers them
};
