#include "ImageViewer/Commands/StudyQuestions.h"

#include "ImageViewer/Views/SeriesStatus.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Hanging/UnseenImages.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Workflows/StudyNews.h"

namespace {

bool Confirms(const std::string& question) {
    return platform::ShowMessageBox({.text = question,
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}

std::string Count(std::size_t count, const char* one, const char* several) {
    return count == 1 ? std::string("1 ") + one : std::to_string(count) + " " + several;
}

// "3 images have come since you opened this study, and 2 have not been shown." Empty when there is nothing to tell.
std::string DescribeNews(const StudyNews& news, std::size_t unseen) {
    std::vector<std::string> parts;
    if (const auto count = news.newImages.size(); count > 0)
        parts.push_back(Count(count, "image has", "images have") + " come since you opened this study");
    if (const auto count = news.goneImages.size(); count > 0)
        parts.push_back(Count(count, "image is", "images are") + " gone from it");
    if (const auto count = news.imagesWithOtherSide.size(); count > 0)
        parts.push_back("the side of " + Count(count, "image", "images") + " was corrected");
    if (unseen > 0)
        parts.push_back(Count(unseen, "image or series has", "images or series have") + " not been shown");
    std::string text;
    for (const auto& part : parts)
        text += text.empty() ? part : (&part == &parts.back() ? ", and " : ", ") + part;
    if (!text.empty())
        text.front() = static_cast<char>(std::toupper(static_cast<unsigned char>(text.front())));
    return text.empty() ? "" : text + ". ";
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

DMDicomTreeElement* FindStudyMeant(const DMFrameView& clicked) {
    if (const DMImage* const image = clicked.GetCurrentImage())
        return image->GetAncestor(level::Study);
    const auto& opened = clicked.GetLumedraDocument().GetDisplaySets();
    auto studies = opened.GetStudies();
    std::erase_if(studies, [&](const auto* study) { return IsOfPriorStudy(*study, opened); });
    return studies.size() == 1 ? studies.front() : nullptr;
}

bool IsStudyMeant(DMFrameView& view, unsigned question) {
    const auto& series = *view.GetCurrentImage()->GetAncestor(level::Series);
    const std::string priorDate = SeriesStatus(series, view.GetLumedraDocument()).priorDate;
    const ShownFrame asked(view);
    return priorDate.empty() || (Confirms(platform::FormatString(question, {priorDate})) && asked.IsStillShown());
}

bool ConfirmsMark(DMDicomTreeElement& study, DMLumedraDoc& document, StudyNews& news) {
    try {
        news =
            AskForNews(ListedStudy(study), document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation());
    } catch (const DMException&) { // the user does not wait for the answer
        return false;
    }
    if (news.isGone) {
        platform::ShowMessageBox("The archive does not have this study any more. It was not marked. Refresh the list.");
        return false;
    }
    StudyNews told = news;
    if (document.GetWorkList().HasPartsOfStudies())
        told.newImages.clear();
    const auto& opened = document.GetDisplaySets();
    DMFrameViewBase::MarkShownImagesSeen(document);
    std::string text;
    if (IsOfPriorStudy(study, opened))
        text += "This is the prior study of " + DescribeStudyDate(study, opened) + ". ";
    if (news.newOwner)
        text += "This study belongs to " + news.newOwner->Describe() + " now. ";
    const auto unseen = FindUnseenImages(study, opened);
    text += DescribeNews(told, unseen.areWorthAQuestion ? unseen.count : 0);
    const platform::WeakPointer<DMDicomTreeElement> asked(&study);
    if (text.empty() || Confirms(text + "Mark it all the same?"))
        return true;
    const bool isAnythingToShow = !told.newImages.empty() || !told.imagesWithOtherSide.empty();
    if (asked.Get() && !news.newOwner && isAnythingToShow)
        document.GetQueries().ReopenStudy(study);
    return false;
}

bool ConfirmsLossOfMark(const DMDicomTreeElement& study, DMLumedraDoc& document) {
    return Confirms(DescribeStudy(study, document.GetDisplaySets()) +
                    "\nThis study is marked as diagnosed already. Take the mark back?");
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
