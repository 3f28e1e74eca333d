#include "StudyDataModel/Workflows/WorkflowTest.h"

#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

namespace {

const std::filesystem::path& StudyFolder() {
    static const std::filesystem::path folder = [] {
        const samples::Patient anna{.id = "ANNA-1", .name = "First^Anna", .birthDate = "19610417"};
        const samples::Patient berta{.id = "NONE-2", .name = "Second^Berta", .birthDate = "19620417"};
        const samples::Patient carla{.id = "NONE-3", .name = "Third^Carla", .birthDate = "19630417"};
        const auto made = test::SandboxFolder() / "workflow-studies";
        std::filesystem::create_directory(made);
        int number = 0;
        for (const auto& images : {
                 samples::CtThorax({.patient = anna, .matrix = 16, .images = 3}),
                 samples::MrBrain({.patient = anna, .number = 2, .date = "20230101", .matrix = 16, .images = 1}),
                 samples::CrThorax({.patient = berta, .number = 3, .matrix = 16}),
                 samples::CrThorax({.patient = carla, .number = 4, .matrix = 16}),
             })
            for (const auto& makeImage : images) {
                const auto image = makeImage();
                OFString patientId;
                image->findAndGetOFString(DCM_PatientID, patientId);
                if (patientId.substr(0, 4) == "NONE")
                    image->putAndInsertString(DCM_PatientID, "");
                samples::Save(*image, made / std::to_string(++number));
            }
        return made;
    }();
    return folder;
}

} // namespace

void RecordingObserver::OnResult(DMDicomTreeElement* element) {
    EXPECT_TRUE(platform::IsUserInterfaceThread());
    results.push_back(element);
}

void RecordingObserver::OnError(const DMException& exception, DMDicomTreeElement*) {
    EXPECT_TRUE(platform::IsUserInterfaceThread());
    errors.push_back(exception.GetDescription());
}

void RecordingObserver::AppendText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    appendedText += newText;
}

WorkflowTest::WorkflowTest() : archive({.objects = {StudyFolder()}}) {
    InitDicomNetwork(0, "WS");
    DMDicomTasking::Instance();
    archive.Order("peer WS 127.0.0.1:" + std::to_string(GetListenPort()));
}

WorkflowTest::~WorkflowTest() {
    DMDicomTasking::DestroyInstance();
}

DMArchiveLocation WorkflowTest::Location(int imageQuality) const {
    return LocationAt(archive.Port(), archive.AeTitle(), ArchiveLocationType::Archive, imageQuality);
}

DMArchiveLocation WorkflowTest::LocationAt(int port, const std::string& aeTitle, ArchiveLocationType type,
                                           int imageQuality) {
    return {"Practice", "127.0.0.1", aeTitle, port, type, "", false, imageQuality};
}

DMQueryProfile WorkflowTest::Profile(const DMArchiveLocation& location, SelectionType selection,
                                     std::vector<DMDicomAttribute> keys) {
    const DMSearchFilter filter("", std::move(keys));
    return {&location, &filter, DMSelectionFilter(selection)};
}

WorkflowTest::Observer WorkflowTest::StartObserver() {
    auto observer = std::make_shared<RecordingObserver>();
    observer->SetRunning();
    return observer;
}

void WorkflowTest::Wait(const Observer& observer) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    platform::WaitUntil([&] { return !observer->IsRunning() || std::chrono::steady_clock::now() > limit; });
    ASSERT_FALSE(observer->IsRunning());
    EXPECT_FALSE(observer->IsPending());
}

WorkflowTest::Observer WorkflowTest::Query(DMDicomTreeElement& element, DMQueryProfile profile) {
    auto observer = StartObserver();
    DMPACSWorkflowProxy::Query(element, observer, std::move(profile));
    Wait(observer);
    return observer;
}

DMDicomTreeElement& WorkflowTest::FindPatient(const std::string& name) const {
    const auto found = workList.FindElements(level::Patient, tag::PatientName, name, false);
    if (found.size() != 1)
        throw std::runtime_error(std::to_string(found.size()) + " patients are named " + name);
    return *found.front();
}

std::vector<DMImage*> WorkflowTest::GetImages() const {
    std::vector<DMImage*> images;
    for (auto* image : workList.GetImages())
        images.push_back(dynamic_cast<DMImage*>(image));
    return images;
}

std::vector<std::string> ValuesOf(const std::vector<test::PracticeArchive::Event>& events, const std::string& field) {
    std::vector<std::string> values;
    for (const auto& event : events)
        values.push_back(event[field]);
    return values;
}
