#include "LumedraGUI/Frames/FrameNavigation.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Windows/Application.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QApplication>
#include <QScopeGuard>

#include <algorithm>
#include <chrono>
#include <optional>

namespace {

// Where nobody is selected, the way begins at an end of the list. None when it leads nowhere: whoever goes from one
// patient to the other sees that he has come to the end.
std::optional<PatientDirection> FindDirection(const DMWorkList& workList, unsigned command) {
    const bool isNext = command == command::NextPatient;
    const auto* const current = workList.FindCurrentPatient();
    const auto direction = current ? (isNext ? PatientDirection::Next : PatientDirection::Previous)
                                   : (isNext ? PatientDirection::First : PatientDirection::Last);
    if (!workList.CanNavigatePatients(direction))
        return std::nullopt;
    const auto& patients = workList.GetSortedPatients();
    const bool isAtEnd = current == (isNext ? patients.back() : patients.front());
    return isAtEnd ? std::nullopt : std::optional(direction);
}

// The list may have been filled anew, without the current one.
DMDicomTreeElement* FindPatient(const DMWorkList& workList, unsigned command) {
    auto* const current = workList.FindCurrentPatient();
    if (command == command::NextPatient && current && !current->IsSelected()) // the archive has not told him yet
        return current;
    const auto direction = FindDirection(workList, command);
    if (!direction)
        return nullptr;
    DMDicomTreeElement* const follower = direction == PatientDirection::First ? workList.FindFollower() : nullptr;
    return follower ? follower : workList.GetPatientInDirection(*direction);
}

// The images of the patient come by themselves when the archive has told what there is.
void OpenPatient(DMLumedraDoc& document, DMDicomTreeElement& wanted) {
    WorkListQueries& queries = document.GetQueries();
    if (queries.IsAskingFor(wanted)) // a slow archive need not begin anew for the impatient
        return queries.SetShowsImagesAfterQuery(true);
    platform::RunApplicationCommand(command::CancelAllOperations);
    if (platform::RunApplicationCommand(command::AreImageViewersVisible))
        platform::RunApplicationCommand(command::ClearImageDisplay);
    queries.GoToPatient(wanted);
}

// A double click, or a key that was pressed once too often, stands for one patient: nobody has seen him so soon. It may
// reach another window than the first press did, and has to wait while a large study is given up.
struct LastStep {
    using Clock = std::chrono::steady_clock;

    bool IsRepeatedAtOnce(unsigned repeated) const {
        const std::chrono::milliseconds timeToSee(2 * QApplication::doubleClickInterval());
        const auto sinceInput = std::chrono::abs(platform::Application::GetInputTime() - inputTime); // it may restart
        return repeated == command && (sinceInput < timeToSee || Clock::now() - end < timeToSee);
    }

    unsigned command = 0;
    std::chrono::milliseconds inputTime;
    Clock::time_point end;
} lastStep;

} // namespace

const platform::CommandMap& FrameNavigation::GetCommandMap() const {
    using Navigation = FrameNavigation;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::NextPatient, &Navigation::OnNavigatePatient, &Navigation::OnUpdateNavigatePatient},
            {command::PreviousPatient, &Navigation::OnNavigatePatient, &Navigation::OnUpdateNavigatePatient},
            {command::NextView, &Navigation::OnNavigateView},
            {command::PreviousView, &Navigation::OnNavigateView},
        });
    return map;
}

void FrameNavigation::OnNavigatePatient(unsigned id) {
    if (lastStep.IsRepeatedAtOnce(id))
        return;
    const auto noteEnd = qScopeGuard([id, inputTime = platform::Application::GetInputTime()] {
        lastStep = {id, inputTime, LastStep::Clock::now()};
    });
    DMLumedraDoc& document = frame.GetLumedraDocument();
    if (auto* const wanted = FindPatient(document.GetCurrentWorkList(), id))
        OpenPatient(document, *wanted);
}

void FrameNavigation::OnUpdateNavigatePatient(platform::CommandState& state) {
    state.enabled = FindPatient(frame.GetLumedraDocument().GetCurrentWorkList(), state.id) != nullptr;
}

// Views take their turns in the order in which they were made. Those behind an enlarged viewport have no size.
void FrameNavigation::OnNavigateView(unsigned id) {
    std::vector<platform::View*> views;
    std::ranges::copy_if(frame.GetLumedraDocument().GetViews(), std::back_inserter(views),
                         [this](platform::View* view) {
                             const bool isSeen = view->isVisible() && !view->size().isEmpty();
                             return view->GetParentFrame() == &frame && view->TakesCommands() && isSeen;
                         });
    if (views.empty())
        return;
    const auto active = std::ranges::find(views, frame.GetActiveView());
    const std::size_t count = views.size();
    std::size_t index = static_cast<std::size_t>(active - views.begin());
    if (active == views.end())
        index = 0;
    else
        index = (index + (id == command::NextView ? 1 : count - 1)) % count;
    frame.SetActiveView(views[index]);
    views[index]->setFocus();
}
