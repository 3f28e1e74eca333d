#include "ImageViewer/Commands/StudyQuestions.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/FormerPatients.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

#include <array>
#include <ranges>

using namespace std::chrono_literals;

namespace {

bool Confirms(DMFrameView& view, unsigned question, const std::string& value) {
    const ShownFrame asked(view);
    return platform::ShowMessageBox({.text = platform::FormatString(question, {value}),
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES &&
           asked.IsStillShown();
}

// Empty when the image is of the newest study
std::string GetPriorDate(const DMFrameView& view) {
    const auto& series = *view.GetCurrentImage()->GetAncestor(level::Series);
    return SeriesStatus(series, view.GetLumedraDocument()).priorDate;
}

// Such as scanned requests, which come with every study
bool IsPaper(const DMDicomTreeElement& series) {
    return HasModality(series, {"OT", "DOC"});
}

std::array<const DMFrame*, 2> FindOutermostSlices(const DMDisplaySet& stack) {
    const auto& frames = stack.GetFrameList(); // in the order in which they came
    const DMVector3d normal = frames.GetFirstFrame()->GetSlice().normal;
    const auto [lowest, highest] = std::ranges::minmax_element(
        frames, {}, [&](const auto& frame) { return frame->GetSlice().position.value_or(DMVector3d()).Dot(normal); });
    return {&**lowest, &**highest};
}

bool Reaches(const DMDisplaySet& stack, const DMVector3d& point) {
    constexpr double margin = 20; // so that single slices have a thickness, too
    std::vector<DMVector3d> corners;
    for (const DMFrame* const end : FindOutermostSlices(stack))
        std::ranges::copy(DMScoutLineCalculator::FindCorners(end), std::back_inserter(corners));
    return std::ranges::all_of(std::array{&DMVector3d::x, &DMVector3d::y, &DMVector3d::z}, [&](auto axis) {
        const auto [lowest, highest] = std::ranges::minmax(corners | std::views::transform(axis));
        return lowest - margin <= point.*axis && point.*axis <= highest + margin;
    });
}

// Whether it is more than other slices of what was seen: the spine beside the head, or another run of contrast agent.
bool ShowsSomethingElse(const DMDisplaySet& unseen, const DMDisplaySetManager::DisplaySets& seen) {
    const DMDicomTreeElement& series = *unseen.GetSeries();
    if (!IsMissed(series))
        return false;
    const auto [lowest, highest] = FindOutermostSlices(unseen);
    const DMVector3d middle =
        (DMScoutLineCalculator::FindMiddle(*lowest) + DMScoutLineCalculator::FindMiddle(*highest)) * 0.5;
    const bool tellsPlace = lowest->GetSlice().position.has_value(); // unlike ultrasound and planar scintigrams
    const auto hasOwnZero = [&](const DMDisplaySet& other) {         // as the head beside the chest after an accident
        return GetFrameOfReference(*lowest) != GetFrameOfReference(*other.GetFrameList().GetFirstFrame());
    };
    return HasModality(series, {"XA"}) || std::ranges::none_of(seen, [&](const auto* displaySet) {
               const DMDicomTreeElement& other = *displaySet->GetSeries();
               return other.GetParent() == series.GetParent() && !IsAuxiliary(other) &&
                      (!tellsPlace || Reaches(*displaySet, middle)) &&
                      ((tellsPlace && !hasOwnZero(*displaySet)) || AreOfOneBodyPart(other, series));
           });
}

// Some may have been shown before they gave way to other series. A stack counts as a whole.
std::size_t CountUnseenImages(const DMDicomTreeElement& series) {
    const auto& images = series.GetChildren();
    const auto seen = static_cast<std::size_t>(std::ranges::count_if(images, [](const auto& element) {
        const auto* const image = dynamic_cast<const DMImage*>(element.get());
        return image && image->IsSeen();
    }));
    const bool isStack = IsStackModality(series.GetAttributeValue(tag::Modality).value_or(""));
    return isStack && seen > 0 ? 0 : std::max<std::size_t>(images.size(), 1) - seen;
}

// Whoever has chosen a single series in the work list sees nothing of the others.
std::size_t CountUnopenedImages(const DMDicomTreeElement& study, const DMDisplaySetManager& opened) {
    std::size_t count = 0;
    for (const auto& series : study.GetChildren())
        if (!series->IsSelected() && opened.GetExpectedImages(*series).empty() && IsMissed(*series) &&
            !IsPaper(*series) && !HasModality(*series, {"PR", "KO", "SR"}))
            count += CountUnseenImages(*series);
    return count;
}

// While an archive is only slow, others go on working there.
bool IsMeantWithoutAnswer() {
    return platform::ShowMessageBox({.text =
                                         "The archive has not told in time whether others have corrected this study "
                                         "or measured in it since you opened it.\n\n"
                                         "Mark it as diagnosed all the same?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}

std::vector<DMImage*> GetLoadedImages(DMDicomTreeElement& study) {
    std::vector<DMImage*> images;
    for (auto* const element : study.GetDescendants(level::Image))
        if (auto* const image = dynamic_cast<DMImage*>(element); image && image->IsLoaded())
            images.push_back(image);
    return images;
}

// The mark lies at the images and goes with them. False when the user does not wait for the archive.
bool TellOfImagesThatMayKeepTheMark(DMFrameView& view) {
    DMLumedraDoc& document = view.GetLumedraDocument();
    std::size_t gone = 0;
    try {
        gone = DMLumedraWorkflow::FindImageChanges(*view.GetCurrentImage()->GetAncestor(level::Study),
                                                   *document.GetPACSProfileManager().GetSelectedProfile(), 5s)
                   .removed.size();
    } catch (const DMException& exception) { // an archive that is away takes the mark back later
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            return false;
        LogException(LogLevel::Warn, exception);
    }
    if (gone > 0)
        platform::ShowMessageBox("Images that have left this study since you opened it: " + std::to_string(gone) +
                                 "\nWhere they are now, they may still be marked as diagnosed. The button "
                                 "\"Diagnosed\" is pressed there, if so.");
    return true;
}

bool WantsWithoutMissing(std::size_t missing, const std::string& kindOfSeries) {
    return missing == 0 ||
           platform::ShowMessageBox({.text = "Images of the " + kindOfSeries +
                                             " series that are still to come, or could not be loaded: " +
                                             std::to_string(missing) + "\nGo on without them?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Warning,
                                     .defaultIsNo = true}) == platform::IDYES;
}

} // namespace

DMFrameView* FindViewOfStudy(DMFrameView& clicked) {
    if (clicked.GetCurrentImage())
        return &clicked;
    const auto& opened = clicked.GetLumedraDocument().GetDisplaySets();
    DMFrameView* newest = nullptr;
    for (platform::View* const each : clicked.GetDocument()->GetViews()) {
        auto* const view = dynamic_cast<DMFrameView*>(each);
        const DMImage* const image = view ? view->GetCurrentImage() : nullptr;
        if (!image || IsOfPriorStudy(*image, opened))
            continue;
        const auto* const study = image->GetAncestor(level::Study);
        const bool isOther = newest && newest->GetCurrentImage()->GetAncestor(level::Study) != study;
        if (isOther || IsOtherStudyOfSameDay(*study, opened))
            return nullptr;
        newest = view;
    }
    return newest;
}

bool IsStudyMeant(DMFrameView& view, unsigned question) {
    const std::string priorDate = GetPriorDate(view);
    return priorDate.empty() || Confirms(view, question, priorDate);
}

bool IsStudyRead(DMFrameView& view) {
    constexpr unsigned markUnseenDiagnosed = 6229;
    DMLumedraDoc& document = view.GetLumedraDocument();
    const auto& displaySets = document.GetDisplaySets();
    const auto* const study = view.GetCurrentImage()->GetAncestor(level::Study);
    DMFrameViewBase::MarkShownImagesSeen(document);
    std::size_t unseen = displaySets.CountMissingImages(*study) + CountUnopenedImages(*study, displaySets);
    bool isAnyMissed = unseen > 0; // thinner slices of the same, say, are not, but whoever is asked hears of all
    const std::size_t radiographs = displaySets.CountUnseenRadiographs(study);
    isAnyMissed |= radiographs > 0;
    unseen += radiographs;
    const auto ofUnseenKinds = displaySets.GetDisplaySetsOfUnseenKinds(), unseenStacks = displaySets.GetUnseenStacks();
    auto seen = displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    std::erase_if(seen, [&](auto* set) { return std::ranges::find(unseenStacks, set) != unseenStacks.end(); });
    for (const auto* const displaySet : unseenStacks) {
        const DMDicomTreeElement& series = *displaySet->GetSeries();
        if (series.GetParent() != study || IsPaper(series))
            continue;
        const bool isOfUnseenKind = std::ranges::find(ofUnseenKinds, displaySet) != ofUnseenKinds.end();
        isAnyMissed |= isOfUnseenKind || HasCapturedResults(series) || CountScintigrams(series) > 0 ||
                       ShowsSomethingElse(*displaySet, seen);
        unseen += displaySet->GetFrameCount();
    }
    return !isAnyMissed || Confirms(view, markUnseenDiagnosed, std::to_string(unseen));
}

bool IsSelectionComplete(DMLumedraDoc& document) {
    std::size_t missing = 0;
    for (const auto* const series : document.GetFrameSelection().GetSeriesOfSelectAll())
        missing += document.GetDisplaySets().CountMissingExpectedImages(*series);
    return WantsWithoutMissing(missing, "selected");
}

bool AreOpenedImagesLoaded(DMDicomTreeElement& patient, const DMDisplaySetManager& opened) {
    std::size_t missing = 0;
    for (const auto* const series : patient.GetDescendants(level::Series))
        missing += opened.CountMissingExpectedImages(*series);
    return WantsWithoutMissing(missing, "opened");
}

bool WithdrawsDiagnosed(DMFrameView& view) {
    constexpr unsigned withdrawDiagnosed = 6234, withdrawPriorDiagnosed = 6236;
    const std::string priorDate = GetPriorDate(view);
    const bool isWanted =
        priorDate.empty() ? Confirms(view, withdrawDiagnosed,
                                     DescribeStudy(*view.GetCurrentImage(), view.GetLumedraDocument().GetDisplaySets()))
                          : Confirms(view, withdrawPriorDiagnosed, priorDate);
    if (!isWanted)
        return false;
    const ShownFrame asked(view);
    return TellOfImagesThatMayKeepTheMark(view) && asked.IsStillShown();
}

bool IsStudyUnchanged(DMFrameView& view, ImageChanges& changes) {
    constexpr unsigned showChangedStudy = 6233;
    DMLumedraDoc& document = view.GetLumedraDocument();
    auto& study = *view.GetCurrentImage()->GetAncestor(level::Study);
    const ShownFrame asked(view);
    const auto others = GetOpenStudiesBeside(study, document.GetWorkList());
    try {
        changes = DMLumedraWorkflow::FindImageChanges(study, *document.GetPACSProfileManager().GetSelectedProfile(), 5s,
                                                      others);
    } catch (const DMException& exception) { // an archive that is away gets the mark later, and the user is told then
        LogException(LogLevel::Warn, exception);
        changes.areUnknown = true;
        const DMErrorCode code = exception.GetErrorCode();
        return code != DMDicomErrorCode::USER_CANCELLED &&
               (code != DMDicomErrorCode::ARCHIVE_TIMEOUT || IsMeantWithoutAnswer()) && asked.IsStillShown();
    }
    if (!asked.IsStillShown() || // else the studies may have gone with their list
        !ConfirmsStudiesBeside(study, changes, others, "Mark this study as diagnosed all the same?"))
        return false;
    if (changes.patient && !(changes.removed.empty() && changes.added.empty())) { // they are no longer in one place
        platform::ShowMessageBox(DescribeNewPatient(*changes.patient) +
                                 "It was not marked as diagnosed. Refresh the work list, and open it again.");
        return false;
    }
    if (changes.patient &&
        !ConfirmsNewPatient(*changes.patient, "Mark the study of " + changes.patient->present + " as diagnosed?"))
        return false;
    if (!asked.IsStillShown() ||
        !HaveLatestMeasurements(GetLoadedImages(study), document, "The study was not marked as diagnosed."))
        return false;
    if (changes.removed.empty() && changes.corrections.empty() &&
        ((changes.added.empty() && changes.addedReports == 0) || document.GetWorkList().IsFromOrder()))
        return asked.IsStillShown();
    const char* const placeOfComments =
        changes.addedReports > 0 ? "\n(After Yes, View > Toolbars > Comments Bar in the work list shows comments.)"
                                 : "";
    std::string corrections;
    for (const std::string& correction : changes.corrections)
        corrections += "\nCorrected: " + correction;
    const int answer = platform::ShowMessageBox(
        {.text = platform::FormatString(showChangedStudy,
                                        {std::to_string(changes.added.size()), std::to_string(changes.removed.size()),
                                         std::to_string(changes.addedReports) + placeOfComments + corrections}),
         .buttons = platform::MessageBoxButtons::YesNoCancel,
         .icon = platform::MessageBoxIcon::Question});
    if (!asked.IsStillShown())
        return false;
    if (answer == platform::IDYES)
        document.GetQueries().ReopenStudy(study);
    if (answer == platform::IDNO)
        platform::RunApplicationCommand(command::LeaveStudyAsShown, study);
    return answer == platform::IDNO;
}
