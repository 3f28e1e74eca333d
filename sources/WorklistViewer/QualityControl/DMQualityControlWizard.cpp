#include "WorklistViewer/QualityControl/DMQualityControlWizard.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"
#include "WorklistViewer/QualityControl/Actions/LaterImages.h"
#include "WorklistViewer/QualityControl/Actions/UnfinishedChange.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"
#include "WorklistViewer/QualityControl/Dialogs/DMConfirmDeleteDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMConfirmationDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMEditDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMModifyProgressDialog.h"

#include <set>

namespace {

void Check(bool condition, const char* refusal) {
    if (!condition)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, refusal);
}

// Nobody replaces what the dialogs show, and nobody is logged out in the middle of it.
class WizardRun {
public:
    explicit WizardRun(DMLumedraDoc& document) : document(document) {
        document.SetWorkListInUse(true);
        GetQualityControlSession().StopInactivityTimer();
    }
    ~WizardRun() {
        document.SetWorkListInUse(false);
        GetQualityControlSession().RestartInactivityTimer();
    }
    WizardRun(const WizardRun&) = delete;
    WizardRun& operator=(const WizardRun&) = delete;

private:
    DMLumedraDoc& document;
};

// Nothing old stays in the list, also when the user then does not say what to look for.
void Refresh(DMLumedraDoc& document, const DMDicomAttributesContainer& newValues) {
    DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    if (!profile.IsAdHocQuery())
        return ShowChangedArchive(document, newValues);
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    document.GetWorkList().RemoveAllChildren();
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
    document.UpdateTitle();
    AskAndQueryPACSProfile(document, profile);
}

DMDicomAttributesContainer GetNewValues(const DMQCAction& action) {
    const auto* const edit = dynamic_cast<const DMQCActionEdit*>(&action);
    return edit ? edit->GetModifiedAttributes() : DMDicomAttributesContainer();
}

void TellLaterImages(const LaterImages& images, bool areMoved) {
    try {
        const auto count = images.Count();
        if (count > 0)
            platform::ShowMessageBox(
                std::to_string(count) + " more " + (count == 1 ? "image has" : "images have") + " come. " +
                (areMoved ? "Move the rest to the same study, with Find Target." : "Delete the rest, too."));
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
    }
}

bool IsBeingCopied(const DMDicomTreeElement& image, const ArchiveOperations& operations) {
    return std::ranges::any_of(operations.GetRunning(), [&](const auto& operation) {
        return operation->GetOperationType() == OperationType::CopyTo && operation->IsAboutPatientOf(image);
    });
}

// Whoever does not wait for the images that it is about goes back to what he has typed.
DMItemDialog::Result AskForConfirmation(DMQCActionEdit& edit, const std::string& people, QWidget* window) {
    try {
        DMConfirmationDialog confirmation(edit, people, window);
        confirmation.DoModal();
        return confirmation.GetResult();
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED)
            throw;
        return DMItemDialog::Result::Back;
    }
}

} // namespace

void DMQualityControlWizard::Execute() {
    const DMQualityControlSession& session = GetQualityControlSession();
    Check(!document.IsWorkListInUse(), "QC-Wizard is already busy.\n");
    const DMArchiveLocation& location = action.GetArchiveLocation();
    Check(action.AreSourcesArchived() ? session.IsLoggedIn(location) : session.MayImport(location),
          "User is not logged in.\n");
    Check(action.IsAllowed(session.IsExpert()), "QC action is not allowed.\n");
    const WizardRun run(document);
    if (action.AreSourcesArchived() && IsBeingCopied(action.GetFirstSource(), document.GetOperations())) {
        platform::ShowMessageBox("Images of this patient are being copied to another archive. Try again when that "
                                 "has ended.");
        return;
    }
    presentOwners = action.FindOwners();
    owners = presentOwners;
    if (!IsChangedElsewhere())
        LetUserComplete();
    if (isWorkListOutdated)
        ShowWhatIsThere();
}

bool DMQualityControlWizard::IsChangedElsewhere() {
    const bool isKnown = !presentOwners.empty() || !action.AreSourcesArchived();
    if (isKnown && presentOwners == owners)
        return false;
    isWorkListOutdated = true;
    platform::ShowMessageBox("The archive has changed since you looked. Nothing was written.\n\nIf the images in the "
                             "work list still need your change, select them there and begin again.");
    return true;
}

// The user has confirmed the change already, and is not to lose what he has typed.
bool DMQualityControlWizard::FindOwnersAgain() {
    try {
        presentOwners = action.FindOwners();
        return true;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        platform::ShowMessageBox("Nothing was changed.\n" + exception.GetDescription(),
                                 platform::MessageBoxIcon::Error);
        return false;
    }
}

// All that have this patient ID get the same name, or are deleted together.
std::string DMQualityControlWizard::DescribePeople() const {
    std::set<std::string> people;
    for (const auto& [study, owner] : owners)
        people.insert(owner);
    if (action.GetLevel() != level::Patient || people.size() <= 1)
        return "";
    std::string text = "\nThe archive has several people under this patient ID. This concerns all of them:";
    for (const auto& person : people)
        text += "\n" + person;
    return text;
}

void DMQualityControlWizard::LetUserComplete() {
    if (auto* const deletion = dynamic_cast<DMQCActionDelete*>(&action)) {
        if (DMConfirmDeleteDialog(*deletion, DescribePeople(), platform::GetWindowInUse()).DoModal() ==
                platform::IDOK &&
            FindOwnersAgain() && !IsChangedElsewhere())
            CarryOut();
        return;
    }
    auto* const edit = dynamic_cast<DMQCActionEdit*>(&action);
    Check(edit, "QC action not valid.\n");
    LetUserEdit(*edit);
}

void DMQualityControlWizard::LetUserEdit(DMQCActionEdit& edit) {
    edit.PrepareImageList();
    QWidget* const window = platform::GetWindowInUse();
    DMEditDialog dialog(edit, document.GetDicomNetwork().GetMwlServerLocation(), window);
    for (;;) {
        if (dialog.DoModal() != platform::IDOK)
            return;
        const auto values = dialog.GetNewValues();
        edit.SetChosenTags(dialog.GetChosenTags());
        edit.SetModifiedAttributes(values);
        if (!edit.IsValid()) {
            platform::ShowMessageBox(edit.GetHint(), platform::MessageBoxIcon::Error);
            dialog.GoToValue(edit.GetRefusedTag());
            continue;
        }
        const DMItemDialog::Result result = AskForConfirmation(edit, DescribePeople(), window);
        if (result == DMItemDialog::Result::Cancelled)
            return;
        if (result == DMItemDialog::Result::Next && FindOwnersAgain() &&
            (IsChangedElsewhere() || (IsStillRight(edit, values) && CarryOut())))
            return;
    }
}

// The archive gets what the user has seen: where the images go may have changed while he was reading.
bool DMQualityControlWizard::IsStillRight(DMQCActionEdit& edit, const DMDicomAttributesContainer& values) {
    const auto seen = edit.GetModifiedAttributes().GetAttributes();
    const std::string hint = edit.GetHint();
    edit.SetModifiedAttributes(values);
    if (edit.IsValid() && edit.GetHint() == hint && edit.GetModifiedAttributes().GetAttributes() == seen)
        return true;
    platform::ShowMessageBox(
        (edit.IsValid() ? "" : edit.GetHint() + "\n\n") +
        "The archive has changed since you looked. Nothing was written. Check your changes again.");
    return false;
}

bool DMQualityControlWizard::CarryOut() {
    DiskNote note = NoteChange(action);
    if (!note.Keep()) {
        platform::ShowMessageBox("Nothing was changed: your disk is full. Lumedra could not tell you afterwards if it "
                                 "were cut off in the middle of the change.",
                                 platform::MessageBoxIcon::Error);
        return false;
    }
    isWorkListOutdated = true;
    const LaterImages laterImages(action);
    DMModifyProgressDialog progress(action, platform::GetWindowInUse());
    if (progress.DoModal() != platform::IDOK)
        return true; // the program ends: the next session tells of it
    progress.TellOutcome();
    if (action.GetFailedTransactionCount() == 0) // else the user looks again anyhow
        TellLaterImages(laterImages, !dynamic_cast<const DMQCActionDelete*>(&action));
    note.Done();
    return !progress.IsRefused();
}

void DMQualityControlWizard::ShowWhatIsThere() {
    platform::RunApplicationCommand(command::MakeWorkListMainWindow);
    // The command that has started this still holds what goes when the archive is asked again.
    platform::PostToUserInterfaceThread(
        [document = platform::WeakPointer(&document), newValues = GetNewValues(action)] {
            if (auto* const present = document.Get())
                Refresh(*present, newValues);
        });
}
