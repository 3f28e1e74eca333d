#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlSetting.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Support/Sandbox.h"
#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

const samples::Patient anna{.id = "A1", .name = "Hansen^Anna", .birthDate = "19600315", .sex = "F"};
const samples::Patient bo{.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"};

const std::filesystem::path& StudyFolder() {
    static const auto folder = samples::Save(
        {
            samples::CtThorax({.patient = anna, .matrix = 16, .images = 3}),
            samples::CrThorax({.patient = anna, .number = 2, .date = "20120311", .matrix = 16}),
            samples::CrThorax({.patient = bo, .matrix = 16}),
        },
        test::SandboxFolder() / "studies");
    return folder;
}

} // namespace

QualityControlTest::QualityControlTest()
    : archive({.objects = {StudyFolder()}}),
      location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", false, 0) {
    InitDicomNetwork(0, "WS");
    DMQualityControlSetting(GetQualityControlConfiguration()).SetDefaults();
    QueryWorkList();
}

QualityControlTest::~QualityControlTest() {
    platform::RunPostedWork(); // finds what uses a document that has gone
    DeleteQualityControlSession();
    DMDicomTasking::DestroyInstance();
}

void QualityControlTest::Store(const samples::Images& images, const Changes& headers) const {
    samples::Images changed;
    for (const auto& make : images)
        changed.emplace_back([&] {
            auto image = make();
            for (const auto& [tag, value] : headers)
                image->putAndInsertString(DcmTagKey(tag >> 16, tag & 0xFFFF), value.c_str());
            return image;
        });
    const auto folder = test::SandboxFolder() / "new";
    std::filesystem::remove_all(folder); // of an earlier call
    samples::Save({changed}, folder);
    test::ServerProcess sender(
        {"storescu", "+sd", "-aec", "ARCHIVE", "127.0.0.1", std::to_string(archive.Port()), folder});
    EXPECT_EQ(sender.WaitForEnd(), 0);
}

void QualityControlTest::QueryWorkList() {
    const DMPACSProfile profile("", &location, nullptr, nullptr, DMSelectionFilter(SelectionType::Element), false, true,
                                false);
    const auto observer = std::make_shared<DMLumedraDocObserver>();
    DMLumedraWorkflow(observer).QueryElement(workList, profile);
    observer->WaitWhileRunning();
    archive.Order("forget");
}

QualityControlTest::Attributes QualityControlTest::Edit(const DMQCActionEdit& action, const Changes& changes) {
    Attributes attributes;
    for (const auto* definition : action.GetEditableAttributes())
        attributes.SetAttributeValue(definition->tag, GetStoredValue(action.GetFirstSource(), definition->tag));
    for (const auto& [tag, value] : changes)
        attributes.SetAttributeValue(tag, value);
    return attributes;
}

QualityControlTest::Images QualityControlTest::GetImages(const std::string& patientId, int number) {
    for (auto* study : workList.GetStudies())
        if (GetStoredValue(*study, tag::PatientID) == patientId && number-- == 0) {
            Images images;
            for (auto* image : study->GetDescendants(level::Image))
                images.push_back(dynamic_cast<DMImage*>(image));
            return images;
        }
    throw std::out_of_range("no such study");
}

std::string QualityControlTest::AskForMark(const DMArchiveLocation& archive, const std::string& patientId) {
    DMDicomTreeElement studies(level::WorkList);
    DMQCActionEdit::FlatQueryAndWait(studies, {tag::PatientID, tag::Diagnosed}, archive,
                                     DMSearchFilter("", {DMDicomAttribute(tag::PatientID, patientId)}, false));
    return GetStoredValue(*studies.GetChildren().at(0), tag::Diagnosed);
}

int QualityControlTest::CarryOut(DMQCAction& action) {
    int status = 0;
    while (status == 0 && action.GetTransactionCount() > 0) {
        action.Execute();
        status = action.GetRequestStatus();
        if (status == pending)
            status = WaitForTransaction(action.GetTransactionId(), action.GetArchiveLocation());
    }
    return status;
}

int QualityControlTest::WaitForTransaction(const std::string& id, const DMArchiveLocation& location) {
    for (;;) {
        std::unique_ptr<DMDataset> progress;
        if (const int status = DMLumedraWorkflow::CallSynchronous(id, location, progress); status != pending)
            return status;
    }
}
