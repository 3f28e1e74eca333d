#include "WorklistViewer/QualityControl/Dialogs/DMModifyProgressDialog.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserWait.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"

#include <QGridLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

#include <chrono>

using namespace std::chrono_literals;
using platform::MessageBoxIcon;

namespace {

constexpr int modifyBar = 20577;
constexpr int transactionsBar = 20613;
constexpr int transactionsLabel = 20614;

// What the archive does in a transaction, by the names in its answers.
struct Step {
    std::string_view name;
    const char* text;
    int label, bar;
};
constexpr Step steps[] = {
    {"COPY", "Copy Images:", 20507, 20506},         {"MODIFY", "Modify Images:", 20581, modifyBar},
    {"VERIFY", "Verify Images:", 20617, 20616},     {"DELETERECORDS", "Delete Records:", 20511, 20510},
    {"STOREIMAGES", "Store Images:", 20610, 20609}, {"DELETEORIGINALS", "Delete Originals:", 20509, 20508},
};

// Statuses of a transaction
constexpr int doneStatus = 0;
constexpr int pendingStatus = 525;
constexpr int unknownStatus = 0x0112; // there is no such transaction: the archive was started anew
struct Failure {
    int status;
    unsigned text;
    MessageBoxIcon icon = MessageBoxIcon::Error;
};
constexpr Failure failures[] = {
    {0x0124, text::NotLoggedIn}, // the one of DICOM itself for a user who may not do this
    {512, 20108, MessageBoxIcon::Warning},
    {513, 20107},
    {514, 20096},
    {515, 20097},
    {516, 20104},
    {517, 20095},
    {518, 20099},
    {519, 20106},
    {520, 20098},
    {521, 20105},
    {522, 20092},
    {523, 20109, MessageBoxIcon::Warning},
    {524, 20103, MessageBoxIcon::Warning},
    {526, 20093, MessageBoxIcon::Information},
};

// The archive has steps to tell of. Images that are deleted or stored one by one are done at once.
bool HasSteps(const DMQCAction& action) {
    return !dynamic_cast<const DMQCActionDelete*>(&action) && !dynamic_cast<const DMQCActionImport*>(&action);
}

bool GoesOnInArchive(const std::string& transactionId) {
    constexpr std::string_view doneAtOnce[] = {"", DMLumedraWorkflow::changedPatientResponse,
                                               DMLumedraWorkflow::deletedImageResponse,
                                               DMLumedraWorkflow::storedImageResponse};
    return std::ranges::find(doneAtOnce, transactionId) == std::end(doneAtOnce);
}

} // namespace

DMModifyProgressDialog::DMModifyProgressDialog(DMQCAction& action, QWidget* parent)
    : Dialog("QC Modification Progress", parent), action(action), total(action.GetTransactionCount()) {
    auto* const grid = new QGridLayout;
    const auto addBar = [&](int labelId, const char* text, int barId, int range) {
        auto* const bar = New<QProgressBar>(barId);
        bar->setRange(0, range);
        bar->setValue(0);
        const int row = grid->rowCount();
        grid->addWidget(New<QLabel>(labelId, text), row, 0);
        grid->addWidget(bar, row, 1);
    };
    if (HasSteps(action))
        for (const Step& step : steps)
            addBar(step.label, step.text, step.bar, 100);
    addBar(transactionsLabel, "Transactions:", transactionsBar, total);
    SetContent(grid, {{platform::IDCANCEL, "&Cancel"}});

    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, platform::Guarded([this] { Advance(); }));
}

bool DMModifyProgressDialog::OnInitDialog() {
    ShowTransactions();
    timer.start(0ms);
    return true;
}

// At first the transaction that goes on is waited for; the second time it is left to itself.
void DMModifyProgressDialog::OnCancel() {
    isGivenUp = isStopped;
    isStopped = true;
    platform::SetControlText(*Control(platform::IDCANCEL), "Do not wait");
}

void DMModifyProgressDialog::Advance() {
    try {
        const platform::WaitInDialog wait([this] { return isGivenUp; });
        if (isPending && !isGivenUp)
            AskForProgress();
        else if (!isStopped && failure.empty() && action.GetTransactionCount() > 0)
            StartTransaction();
        else
            return QTimer::singleShot(500ms, this, [this] { EndDialog(platform::IDOK); }); // the bars are seen full
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        failure = exception.GetDescription();
        isUnanswered = MayHaveBeenDone(exception);
        if (exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED)
            failureIcon = MessageBoxIcon::Error;
        isStopped = isGivenUp = true;
        return timer.start(0s);
    }
    ShowTransactions();
    timer.start(isPending ? 1s : 0s);
}

void DMModifyProgressDialog::StartTransaction() {
    for (const Step& step : steps)
        if (auto* const bar = Control<QProgressBar>(step.bar))
            bar->setValue(0);
    action.Execute();
    if (action.GetTransactionId() == DMLumedraWorkflow::changedPatientResponse)
        Control<QProgressBar>(modifyBar)->setValue(100);
    isPending = GoesOnInArchive(action.GetTransactionId());
    Evaluate(action.GetRequestStatus());
}

// The archive goes on with the change, also when it has no time for questions.
void DMModifyProgressDialog::AskForProgress() {
    constexpr int mostUnanswered = 5;
    std::unique_ptr<DMDataset> progress;
    int status = pendingStatus;
    try {
        status = DMLumedraWorkflow::CallSynchronous(action.GetTransactionId(), action.GetArchiveLocation(), progress);
        unanswered = 0;
    } catch (const DMException&) {
        if (isGivenUp || ++unanswered == mostUnanswered)
            throw;
    }
    if (progress)
        ShowSteps(*progress);
    if (status == unknownStatus) {
        failure = "The archive was started anew before it had told the end of this change.";
        isStopped = isGivenUp = true; // what has become of it stays open
        return action.LogOutcome("              QC Module: " + failure + '\n');
    }
    isPending = status == pendingStatus;
    Evaluate(status);
}

void DMModifyProgressDialog::Evaluate(int status) {
    if (status == doneStatus && !isPending)
        confirmed = total - action.GetTransactionCount() - action.GetFailedTransactionCount();
    if (status == doneStatus || status == pendingStatus)
        return;
    const auto known = std::ranges::find(failures, status, &Failure::status);
    if (known == std::end(failures))
        Fail(DescribeStatus(static_cast<std::uint16_t>(status)), MessageBoxIcon::Error);
    else
        Fail(platform::LoadString(known->text), known->icon);
}

void DMModifyProgressDialog::Fail(const std::string& reason, MessageBoxIcon icon) {
    isPending = false;
    failure = reason;
    failureIcon = icon;
    action.LogFailure("              QC Module: " + reason + '\n');
}

void DMModifyProgressDialog::ShowSteps(const DMDataset& progress) {
    DMDataset item;
    for (std::size_t i = 0; progress.GetSequenceItem(tag::FeedbackSequence, i, item) == DMBasicErrorCode::SUCCESS;
         ++i) {
        std::string name, percent;
        item.GetValueString(tag::FeedbackItemName, name);
        item.GetValueString(tag::FeedbackItemValue, percent);
        const auto step = std::ranges::find(steps, name, &Step::name);
        if (step != std::end(steps))
            Control<QProgressBar>(step->bar)->setValue(std::atoi(percent.c_str()));
    }
}

void DMModifyProgressDialog::ShowTransactions() {
    const int begun = total - action.GetTransactionCount();
    platform::SetControlText(*Control(transactionsLabel),
                             "Transactions: " + std::to_string(begun) + "/" + std::to_string(total));
    Control<QProgressBar>(transactionsBar)->setValue(confirmed);
}

bool DMModifyProgressDialog::IsRefused() const {
    const bool isHalfDone = confirmed > 0 && HasSteps(action);
    return !failure.empty() && !isPending && !isHalfDone;
}

void DMModifyProgressDialog::TellOutcome() const {
    if (IsDone())
        return;
    const int left = action.GetTransactionCount();
    const int failed = total - left - confirmed;
    const std::string totalText = std::to_string(total);
    const auto* const importing = dynamic_cast<const DMQCActionImport*>(&action);
    if (importing && left == 0 && failure.empty()) { // as after a first try that was cut off
        const auto [owners, doubtful] = importing->DescribePresentImages();
        platform::ShowMessageBox(std::to_string(failed) + " of " + totalText + " images were in the archive already" +
                                     (owners.empty() ? "." : ", for " + owners + ".") +
                                     " These were left as they are, even if the disc has newer ones." +
                                     (confirmed > 0 ? " The others are there now, too." : "") +
                                     (doubtful > 0 ? "\n\nThe archive has " + std::to_string(doubtful) +
                                                         " of them in another study than they were to come into. "
                                                         "Compare them: some devices give different images the same "
                                                         "UID, and then the disc's own was not stored."
                                                   : ""),
                                 MessageBoxIcon::Information);
        return;
    }
    const int presentBefore = importing && failure.empty() ? failed : 0;
    const std::string& reason = failure.empty() ? action.GetRefusal() : failure;
    std::string outcome = reason.empty() ? "" : reason + '\n';
    if (left > 0)
        outcome += platform::LoadString(text::LeftOverTransactions);
    if (isPending)
        outcome += "What has become of the transaction that was going on, only the archive knows.\n";
    else if (failed > presentBefore && failure.empty()) // else the reason has said it, and the last one's end is open
        outcome += platform::FormatString(text::TransactionsFailed, {std::to_string(failed), totalText}) + '\n';
    outcome += "The archive has confirmed " + std::to_string(confirmed + presentBefore) + " of " + totalText +
               (HasSteps(action) ? " transactions." : " images.");
    if (const auto* const move = dynamic_cast<const DMQCActionMove*>(&action); move && !importing && confirmed > 0)
        outcome += "\n\nImages that have been moved: " + std::to_string(move->GetSourcesOf(confirmed).size()) + " of " +
                   std::to_string(move->GetSources().size()) +
                   ". One examination lies in two places now. Move the others, too, or move these back.";
    if (importing)
        outcome += "\nTo complete it, import the same images again. None is stored twice.";
    else if (HasSteps(action) && IsRefused())
        outcome += "\nWhat you have typed is kept: you can write it again.";
    platform::ShowMessageBox(outcome, failureIcon);
}
