#include "LumedraDataModel/Operations/OperationReports.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Hanging/RawMammogram.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMImage.h"

#include <set>

namespace {

std::string FormatCount(int count, int total) {
    return std::to_string(count) + "/" + std::to_string(total);
}

void Tell(const std::string& text) {
    platform::ShowMessageBox(text, platform::MessageBoxIcon::None);
}

// Each reason once, on a line of its own.
std::string DescribeFailures(const DMLumedraDocObserver& operation) {
    std::string text;
    for (const auto& failure : operation.GetFailures())
        if (text.find(failure.reason) == text.npos)
            text += "\n" + failure.reason;
    return text;
}

// The user may have gone on meanwhile.
std::string DescribeStudiesWithFailures(const DMLumedraDocObserver& operation, const DMDisplaySetManager& opened) {
    std::set<const DMDicomTreeElement*> studies;
    std::string text;
    for (const auto& failure : operation.GetFailures())
        if (const auto* const element = failure.element.Get(); element && element->GetAncestor(level::Study))
            if (studies.insert(element->GetAncestor(level::Study)).second)
                text += DescribeStudy(*element, opened) + "\n";
    return text.empty() ? "" : text + "\n";
}

std::string DescribeCopy(const DMLumedraDocObserver& operation, int done) {
    const int total = operation.GetProgressRange();
    return operation.GetAppendedText() +
           (done == 0 ? platform::FormatString(text::CopyFailed, {std::to_string(total)})
                      : platform::FormatString(text::CopyDone, {std::to_string(done), std::to_string(total)})) +
           (operation.IsCancelled() && done < total ? "\nIt was cancelled." : "") + DescribeFailures(operation);
}

// How an operation went that has a report.
void Report(const DMLumedraDocObserver& operation, const DMDisplaySetManager& opened) {
    const int errors = operation.GetErrorCount();
    const int total = operation.GetProgressRange();
    const int done = operation.GetStepCount() - errors;
    switch (operation.GetOperationType()) {
    case OperationType::LoadImages:
        if (errors > 0) {
            const std::string details = operation.GetAppendedText();
            using Beside = platform::UnawaitedMessageBoxes;
            const Beside images(Beside::About::ShownImages); // those that have come
            Tell(DescribeStudiesWithFailures(operation, opened) +
                 platform::FormatString(text::LoadingDone, {" (" + FormatCount(done, total) + ")"}) +
                 (details.empty() ? "" : "\n" + details));
        }
        break;
    case OperationType::CopyTo:
        Tell(DescribeCopy(operation, done));
        break;
    case OperationType::StoreToReceiver: // half a volume looks like a whole one
        if (done < total)
            Tell(operation.GetAppendedText() + "\n\nThe 3D viewer has got " + FormatCount(done, total) + " images." +
                 DescribeFailures(operation));
        break;
    case OperationType::Delete:
        if (done < total)
            Tell(platform::FormatString(text::DeletionDone, {std::to_string(total - done)}));
        break;
    default:
        break;
    }
}

// It may refuse some of the images. One that does not answer any more would take a minute for each.
void GiveUpReceiver(DMLumedraDocObserver& operation) {
    constexpr int mostFailures = 3;
    if (operation.GetOperationType() == OperationType::StoreToReceiver && operation.GetErrorCount() >= mostFailures)
        operation.Cancel();
}

bool IsKeyObject(const platform::WeakPointer<DMDicomTreeElement>& reference) {
    const auto* const element = reference.Get();
    return element && element->GetAttributeValue(tag::Modality, Relatives::Ancestors) == "KO";
}

// Key objects alone are loaded for their comments, not to be seen.
bool LoadsImages(const DMLumedraDocObserver& operation) {
    const auto& elements = operation.GetElements();
    return operation.GetOperationType() == OperationType::LoadImages &&
           (elements.empty() || !std::ranges::all_of(elements, IsKeyObject));
}

void AddInvalidImage(DMImage& image, DMLumedraDocObserver& operation) {
    const std::string reason = image.GetInvalidReason();
    operation.AddFailure(&image, reason);
    operation.AppendText(platform::LoadString(text::InvalidImages) + reason);
}

// Only now is it clear whether there is a finished picture of each.
void AddUnfinishedImages(DMLumedraDocObserver& operation) {
    for (const auto& element : operation.GetElements())
        if (auto* const image = dynamic_cast<DMImage*>(element.Get());
            image && image->GetDataset() && !image->IsNoPicture() && !image->IsSupportedForProcessing() &&
            !IsRawOfShownMammogram(*image))
            AddInvalidImage(*image, operation);
}

} // namespace

void OperationReports::OnNews(const DMObserverNotificationData& data) {
    platform::RunApplicationCommand(command::ProgressStep);
    if (!data.IsWanted())
        return;
    switch (data.news) {
    case OperationNews::Progress:
        return GiveUpReceiver(*data.observer);
    case OperationNews::Result:
        return OnResult(data);
    case OperationNews::Error:
        return ShowError(data.text);
    case OperationNews::Ended:
        return OnEnded(*data.observer);
    }
}

void OperationReports::OnResult(const DMObserverNotificationData& data) {
    auto* const element = data.element.Get();
    if (!element) // deleted meanwhile
        return;
    try {
        if (auto* const image = dynamic_cast<DMImage*>(element))
            OnImageLoaded(*image, *data.observer);
        else if (document.GetQueries().IsIdle()) // else the last query does it
            document.GetQueries().OnWorkListDataLoaded(*element);
    } catch (const std::exception& exception) {
        const auto* const known = dynamic_cast<const DMException*>(&exception);
        const std::string text =
            platform::LoadString(text::LoadProblem) + (known ? known->GetDescription() : exception.what());
        LogTrace(LogLevel::Error, text);
        ShowError(text);
    }
}

void OperationReports::OnImageLoaded(DMImage& image, DMLumedraDocObserver& operation) {
    const auto getListedName = [&] {
        return image.GetParent()->GetAttributeValue(tag::PatientName, Relatives::Ancestors);
    };
    const auto formerName = getListedName();
    image.ValidateDataset();
    if (getListedName() != formerName)
        ShowNewName();
    if (image.IsLoaded()) {
        document.GetHanging().OnImageLoaded(image);
    } else if (!image.IsNoPicture() && image.IsSupportedForProcessing() && !IsWorkedOutFromImages(*image.GetParent())) {
        AddInvalidImage(image, operation);
    }
    if (image.GetAttributeValue(tag::Modality) == "KO")
        document.UpdateAllViews(nullptr, hint::KeyObjectLoaded);
}

// The image has told in which letters the archive writes.
void OperationReports::ShowNewName() {
    document.UpdateTitle();
    DMDicomHint hint(level::Image);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

void OperationReports::OnEnded(DMLumedraDocObserver& operation) {
    if (operation.GetOperationType() == OperationType::LoadImages)
        AddUnfinishedImages(operation);
    if (LoadsImages(operation))
        ShowImages();
    else if (operation.GetOperationType() == OperationType::Query && operation.GetErrorCount() > 0)
        document.GetQueries().OnQueryFailed(operation);
    Report(operation, document.GetDisplaySets());
    if (operation.GetOperationType() == OperationType::Delete) // the work list still has what has gone
        ShowChangedArchive(document, {});
}

// The last one of several operations does it.
void OperationReports::ShowImages() {
    if (std::ranges::any_of(document.GetOperations().GetRunning(),
                            [](const auto& other) { return LoadsImages(*other); }))
        return;
    if (document.GetHanging().MergeDisplaySets())
        document.UpdateAllViews(nullptr, hint::DisplaySetsMerged);
    platform::RunApplicationCommand(command::ImagesShown);
}

// What comes while a box is open is told together in the next one.
void OperationReports::ShowError(const std::string& text) {
    if (std::ranges::find(errors, text) == errors.end())
        errors.push_back(text);
    if (std::exchange(isErrorShown, true))
        return;
    while (!errors.empty()) {
        std::string all;
        for (const auto& error : std::exchange(errors, {}))
            all += (all.empty() ? "" : "\n\n") + error;
        platform::ShowMessageBox(all, platform::MessageBoxIcon::Error);
    }
    isErrorShown = false;
}
