#include "Lumedra/BarcodeReader.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "Integration/Dictation/Speech.h"
#include "Integration/Dictation/SpeechFactory.h"
#include "Integration/PacsConnect/DMPCASpeechStarter.h"
#include "Integration/PacsConnect/PacsConnectOrder.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraGUI/Dialogs/OtherPrograms/EditIntegration.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTimer>
#include <QWidget>

#include <map>

namespace {

namespace text {
constexpr unsigned ScanNotAccepted = 9001;
constexpr unsigned PatientNotFound = 9002;
constexpr unsigned NotConfigured = 9013;
} // namespace text

OwnedStudy::Patient ReadPatient(const DMDicomTreeElement& element) {
    const auto read = [&](auto tag) {
        return element.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
    };
    return OwnedStudy(read).patient;
}

constexpr char blank = ' ';
constexpr char backspace = '\b';
// In milliseconds
constexpr int longestPause = 150; // between the characters of a scanner; people take longer
constexpr int shortestPress = 30; // of a person's finger

bool IsCodeCharacter(int character) {
    return character == '.' || (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z') ||
           (character >= 'a' && character <= 'z');
}

bool IsSecret(const QWidget* field) {
    return field && field->inputMethodHints().testFlag(Qt::ImhHiddenText);
}

} // namespace

BarcodeReader::BarcodeReader(DMLumedraDoc& document) : document(document) {
    qApp->installEventFilter(this);
}

bool BarcodeReader::OnKey(const QKeyEvent& event) {
    const QWidget* const focus = QApplication::focusWidget();
    if (IsSecret(focus))
        return false;
    if (event.timestamp() - std::exchange(lastKeyTime, event.timestamp()) > longestPause)
        ResetBarcodeScan();
    const bool wasScanning = IsScanning();
    for (const QChar character : event.text())
        platform::RunApplicationCommand(command::TypedCharacter, character.unicode());
    if (IsScanning() && heldButton)
        std::exchange(heldButton, nullptr)->setDown(false);
    const bool isInText = focus && focus->testAttribute(Qt::WA_InputMethodEnabled); // perhaps somebody types very fast
    return (wasScanning || IsScanning()) && !isInText;
}

// A blank presses a button when the key is let go. Where no finger can have been so quick, the button waits whether the
// rest of a scan follows.
bool BarcodeReader::eventFilter(QObject* receiver, QEvent* event) {
    auto* const button = event->type() == QEvent::KeyRelease ? qobject_cast<QAbstractButton*>(receiver) : nullptr;
    if (!button || state != State::OpeningBlank ||
        static_cast<QKeyEvent*>(event)->timestamp() - lastKeyTime > shortestPress)
        return false;
    heldButton = button;
    QTimer::singleShot(longestPause, button, [this] { ReleaseHeldButton(); });
    return true;
}

void BarcodeReader::ReleaseHeldButton() {
    if (!heldButton)
        return; // it was a scan
    ResetBarcodeScan();
    QKeyEvent release(QEvent::KeyRelease, Qt::Key_Space, Qt::NoModifier);
    QCoreApplication::sendEvent(std::exchange(heldButton, nullptr), &release);
}

void BarcodeReader::ResetBarcodeScan() {
    state = State::Idle;
    scannedCode.clear();
}

void BarcodeReader::OnBarcodeKey(int character) {
    const bool isCollecting = state == State::Opened || state == State::Code;
    if (isCollecting && IsCodeCharacter(character)) {
        scannedCode += static_cast<char>(character);
        state = State::Code;
    } else if (state == State::Code && character == blank) {
        state = State::ClosingBlank;
    } else if (state == State::OpeningBlank && character == backspace) {
        state = State::Opened;
    } else {
        const State former = std::exchange(state, character == blank ? State::OpeningBlank : State::Idle);
        const std::string code = std::exchange(scannedCode, {});
        if (former == State::ClosingBlank && character == backspace)
            DoLater([this, code] { CompleteScan(code); });
        else if (isCollecting && character != blank && character != backspace)
            DoLater([refused = code + QString(QChar(character)).toStdString()] {
                platform::ShowMessageBox(platform::LoadString(text::ScanNotAccepted) + refused);
            });
    }
}

// The window may still be busy with the key.
void BarcodeReader::DoLater(std::function<void()> work) {
    QMetaObject::invokeMethod(this, std::move(work), Qt::QueuedConnection);
}

void BarcodeReader::CompleteScan(const std::string& scanned) {
    if (!LoadBarcodeReaderSettings())
        return;
    const std::string code = TrimBarcode(scanned);
    if (!configuration.queryWorklistServer) {
        const bool isPatientId = configuration.queryTag != tag::AccessionNumber;
        const bool isOpened = HandleBarcodeScan(code, isPatientId, code.size() < scanned.size());
        if (isOpened && isPatientId && Dictates())
            SpeechStartDictation(document, {}); // of the study that is opened
        return;
    }
    const OwnedStudy::Patient patient = LookUpPatientByAccessionNumber(code);
    if (patient.id.empty())
        platform::ShowMessageBox(platform::LoadString(text::PatientNotFound));
    else if (HandleBarcodeScan(patient.id, true, false) && IsOrderedStudyShown(code, patient) && Dictates())
        DMPCASpeechStarter(document).Start({code});
}

// The latest study under the patient's ID is opened, whether or not the scanned one has come. A device may have given
// that ID to somebody else.
bool BarcodeReader::IsOrderedStudyShown(const std::string& accessionNumber, const OwnedStudy::Patient& patient) const {
    const auto& workList = document.GetWorkList();
    const auto latest = // earlier ones may lie beside them
        DMDicomTreeElement::GetElementsWithHighestValue(tag::StudyDate, workList.GetSelectedStudies());
    const auto isOrdered = [&](const auto* study) {
        return study->GetAttributeValue(tag::AccessionNumber) == accessionNumber;
    };
    if (std::ranges::any_of(latest, isOrdered))
        return true;
    const auto owner = latest.empty() ? patient : ReadPatient(*latest.front());
    const bool isEarlier = std::ranges::any_of(workList.GetStudies(), isOrdered);
    std::string message;
    if (!patient.name.empty() && !patient.IsSameAs(owner))
        message = "This may be somebody else. The scanned accession number " + accessionNumber + " is for:\n" +
                  patient.Describe() + "\n\nThe archive has this patient ID for:\n" + owner.Describe();
    else
        message = "This is the latest study of the patient, and not the one with the scanned accession number " +
                  accessionNumber + (isEarlier ? ", which is an earlier one." : ", which may still be to come.");
    platform::ShowMessageBox(message + (Dictates() ? "\n\nThe dictation was not started." : ""));
    return false;
}

bool BarcodeReader::Dictates() const {
    return !configuration.showWorkListViewer && configuration.startupSpeech && ReadSpeechSettings();
}

// They may have changed since the last scan. The first one leads to them.
bool BarcodeReader::LoadBarcodeReaderSettings() {
    DMBarcodeReaderSetting setting(configuration);
    if (setting.Load())
        return true;
    ConfigureBarcodeReader(platform::GetWindowInUse());
    if (setting.Load())
        return true;
    platform::ShowMessageBox(platform::LoadString(text::NotConfigured));
    return false;
}

std::string BarcodeReader::TrimBarcode(const std::string& code) const {
    const auto length = static_cast<std::size_t>(std::max(configuration.numberOfCharacters, 0));
    if (length == 0 || code.size() <= length)
        return code;
    switch (configuration.barcodeUse) {
    case BarcodeUse::FirstCharacters:
        return code.substr(0, length);
    case BarcodeUse::LastCharacters:
        return code.substr(code.size() - length);
    default:
        return code;
    }
}

OwnedStudy::Patient BarcodeReader::LookUpPatientByAccessionNumber(const std::string& accessionNumber) {
    DMDicomTreeElement found(level::Patient);
    const DMSearchFilter filter("BarCodeScanning", {DMDicomAttribute(tag::AccessionNumber, accessionNumber)}, false);
    const auto query = document.GetOperations().CreateObserver();
    DMLumedraWorkflow(query).FlatQuery(found, {tag::PatientID, tag::PatientName, tag::PatientBirthDate},
                                       document.GetDicomNetwork().GetMwlServerLocation(), &filter);
    query->WaitWhileRunning();
    std::map<std::string, OwnedStudy::Patient> patients;
    for (const auto& answer : found.GetChildren())
        patients.emplace(answer->GetAttributeValue(tag::PatientID).value_or(""), ReadPatient(*answer));
    return patients.size() == 1 ? patients.begin()->second : OwnedStudy::Patient();
}

bool BarcodeReader::HandleBarcodeScan(const std::string& number, bool isPatientId, bool isCut) {
    PacsConnectOrder order(document);
    order.opensStudies = true;
    if (isPatientId)
        order.connection.patientId = number;
    else
        order.connection.accessionNumbers = {number};
    order.connection.takesBeginnings = isCut && configuration.barcodeUse == BarcodeUse::FirstCharacters;
    order.connection.mostRecentStudy = isPatientId;
    order.connection.relevantPriors = configuration.showRelevantStudies;
    order.connection.showWorkList = configuration.showWorkListViewer;
    order.startsDictation = Dictates();
    if (!order.IsPossible()) {
        platform::ShowMessageBox("The study cannot be opened now. Finish what is under way first, then scan again.");
        return false;
    }
    order.startsDictation = Dictates() && !isPatientId; // which names no study
    return order.Execute() == DMErrorCodePacsConnect::OK;
}
