#include "LumedraDataModel/Queries/ListAnew.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <set>

namespace {

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

std::string GetPatientId(const DMDicomTreeElement& study) {
    return GetValue(*study.GetParent(), tag::PatientID);
}

bool IsWhollySelected(const DMDicomTreeElement& element) {
    return element.IsSelected() &&
           std::ranges::all_of(element.GetChildren(), [](const auto& child) { return IsWhollySelected(*child); });
}

// Nobody is told when the archive does not answer: what was listed before is good enough then.
class Answers : public DMDicomObserver {
public:
    // False when not all have come in time, or the user does not want to wait for them.
    bool WaitFor(std::chrono::steady_clock::time_point end) {
        platform::LetUserWait({.isOver = [&] { return !IsPending() || std::chrono::steady_clock::now() > end; },
                               .getText = [] { return "Looking for new images..."; }});
        if (!IsPending())
            return !hasFailed;
        RequestStop();
        return false;
    }

private:
    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override { hasFailed = true; }
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}

    bool hasFailed = false;
};

void KeepOnlyChosen(const DMDicomTreeElement& listed, DMDicomTreeElement& present) {
    std::set<std::string> chosen;
    for (const auto* const image : listed.GetSelectedDescendants(level::Image))
        if (image->IsSelected())
            chosen.insert(GetValue(*image, tag::SOPInstanceUID));
    for (const auto& series : present.GetChildren())
        series->RemoveChildren(
            [&](const auto& image) { return !chosen.contains(GetValue(image, tag::SOPInstanceUID)); });
    present.RemoveChildren([](const auto& series) { return series.GetChildren().empty(); });
}

} // namespace

bool IsChosenWhole(const DMDicomTreeElement& study) {
    return IsWhollySelected(study) &&
           !dynamic_cast<const DMWorkList&>(*study.GetAncestor(level::WorkList)).HasPartsOfStudies();
}

DMDicomTreeElement* FindStudy(const DMWorkList& workList, const std::string& uid) {
    for (auto* const study : workList.GetStudies())
        if (GetValue(*study, tag::StudyInstanceUID) == uid)
            return study;
    return nullptr;
}

ChosenAnew ListAnew(const DMWorkList& workList, const DMArchiveLocation& archive, std::chrono::seconds limit) {
    const auto end = std::chrono::steady_clock::now() + limit;
    const auto chosen = workList.GetSelectedStudies();
    std::string uids;
    for (const auto* const study : chosen)
        uids += (uids.empty() ? "" : "\\") + GetValue(*study, tag::StudyInstanceUID);
    const DMSearchFilter search("", {DMDicomAttribute(tag::StudyInstanceUID, uids)}, false);
    const auto answers = std::make_shared<Answers>();
    ChosenAnew result{std::make_unique<DMWorkList>(), ""};
    DMWorkList& present = *result.workList;
    DMPACSWorkflowProxy::Query(present, answers,
                               {&archive, &search, DMSelectionFilter(SelectionType::MatchingStudies)});
    if (!answers->WaitFor(end))
        return {};

    for (const auto* const study : chosen) {
        const std::string uid = GetValue(*study, tag::StudyInstanceUID);
        const auto isHis = [&](const auto* other) {
            return GetValue(*other, tag::StudyInstanceUID) == uid && GetPatientId(*other) == GetPatientId(*study);
        };
        const auto studies = present.GetStudies();
        if (const auto his = std::ranges::find_if(studies, isHis); his != studies.end())
            DMPACSWorkflowProxy::Query(**his, answers, {&archive, nullptr, DMSelectionFilter()});
        else if (const auto* const other = FindStudy(present, uid))
            result.missing +=
                DescribeStudy(*study) + ", belongs to " +
                FormatPatient(GetValue(*other, tag::PatientName, Relatives::Ancestors), GetPatientId(*other)) +
                " now.\n";
        else
            result.missing += DescribeStudy(*study) + ", is not in the archive any more.\n";
    }
    if (!answers->WaitFor(end))
        return {};
    for (const auto& patient : present.GetChildren()) // an archive may have a study for several of them
        patient->RemoveChildren([](const auto& study) { return study.GetChildren().empty(); });
    present.RemoveChildren([](const auto& patient) { return patient.GetChildren().empty(); });
    for (const auto* const study : chosen)
        if (auto* const his = FindStudy(present, GetValue(*study, tag::StudyInstanceUID));
            his && !IsChosenWhole(*study))
            KeepOnlyChosen(*study, *his);
    return result;
}
