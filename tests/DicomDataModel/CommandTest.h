#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/PracticeArchive.h"

#include <gtest/gtest.h>

// Looks again and again. False when the condition still does not hold after 20 seconds.
bool WaitUntil(const std::function<bool()>& condition);

// Commands as the workflows use them, against the practice archive, which holds a small study and may send images to
// itself. A test fails when it leaves an association behind.
class CommandTest : public testing::Test {
protected:
    CommandTest();
    ~CommandTest() override;

    void CloseAssociations(); // and waits until the archive has noticed

    using Kind = DicomCommandKind;
    void Connect(DMDicomCommandFacade& facade, Kind kind, int imageQuality = 0, const std::string& sopClassUid = {});

    DMDicomCommand::Datasets Find(const std::string& level = "IMAGE");
    std::unique_ptr<DMDataset> GetImage(const std::string& uid, int imageQuality = 0);
    int Store(DMDataset& image, bool releaseAfterwards = false);      // answers how many images were stored
    int Move(const std::string& uid, const std::string& destination); // answers how many images were sent
    // Of a study on any peer.
    static std::unique_ptr<DMDataset> MakeIdentifiers(const std::string& level, const std::string& uid = {});

    const std::vector<std::string> images; // SOP Instance UIDs of the study
    test::PracticeArchive archive;
};
