#pragma once

#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/PracticeArchive.h"

#include <gmock/gmock.h>

// Keeps what an operation reports. Results and errors must come on the user-interface thread.
class RecordingObserver : public DMDicomObserver {
public:
    void OnResult(DMDicomTreeElement* element) override;
    void OnError(const DMException& exception, DMDicomTreeElement*) override;
    void ProgressStart() override { ++openProgress; }
    void ProgressStep() override { ++steps; }
    void ProgressEnd() override { --openProgress; }
    void AppendText(const std::string& text) override;

    std::vector<DMDicomTreeElement*> results;
    std::vector<std::string> errors; // descriptions
    std::atomic<int> openProgress = 0, steps = 0;
};

// Workflows against the practice archive, which holds small studies of three patients:
//   Anna   a CT in 2024 and an MR in 2023
//   Berta  a radiograph; she has no patient ID
//   Carla  a radiograph; she has none either
class WorkflowTest : public testing::Test {
protected:
    using Observer = std::shared_ptr<RecordingObserver>;

    WorkflowTest();
    ~WorkflowTest() override;

    DMArchiveLocation Location(int imageQuality = 0) const;
    static DMArchiveLocation LocationAt(int port, const std::string& aeTitle,
                                        ArchiveLocationType type = ArchiveLocationType::Archive, int imageQuality = 0);
    static DMQueryProfile Profile(const DMArchiveLocation& location,
                                  SelectionType selection = SelectionType::MostRecentStudy,
                                  std::vector<DMDicomAttribute> keys = {});

    static Observer StartObserver();
    static void Wait(const Observer& observer); // until the operation has ended

    // Start an operation and wait for its end.
    Observer Query(DMDicomTreeElement& element, DMQueryProfile profile);
    Observer Query(DMDicomTreeElement& element) { return Query(element, Profile(Location())); }

    DMDicomTreeElement& FindPatient(const std::string& name) const; // by a part of the name
    // The images of Anna's CT, which a query has to have found.
    std::vector<DMImage*> GetImages() const;

    DMWorkList workList;
    test::PracticeArchive archive;
};

// The values of one field in a number of the archive's events.
std::vector<std::string> ValuesOf(const std::vector<test::PracticeArchive::Event>& events, const std::string& field);
