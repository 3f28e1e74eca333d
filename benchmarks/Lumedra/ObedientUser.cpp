#include "ObedientUser.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "Support/Waiting.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"
#include "WorklistViewer/QualityControl/DMQualityControlWizard.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/Dialogs/DMConfirmationDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMEditDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMElementListDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMModifyProgressDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/DMQCLoginDialog.h"

#include <QEvent>
#include <QPushButton>
#include <QTimer>

#include <iterator>
#include <sstream>
#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 5min;

std::string ReadLine(int socket) {
    std::string line;
    for (char letter = 0; recv(socket, &letter, 1, 0) == 1 && letter != '\n';)
        line += letter;
    return line;
}

bool Erase(DMImage& image, const std::string& text) {
    auto& overlay = *image.GetAnnotationsOverlay();
    for (const auto& annotation : overlay.GetAnnotationList())
        if (const auto* const mark = dynamic_cast<DMTextAnnotation*>(annotation.get()); mark && mark->GetText() == text)
            return overlay.RemoveAnnotation(annotation.get()) != nullptr;
    return false;
}

} // namespace

ObedientUser::ObedientUser(int socket) : socket(socket), notifier(socket, QSocketNotifier::Read) {
    notifier.setEnabled(false);
    connect(&notifier, &QSocketNotifier::activated, this, [this] { OnOrder(); });
    platform::SetMessageBoxPresenter(this);
    qApp->installEventFilter(this);
}

ObedientUser::~ObedientUser() {
    platform::SetMessageBoxPresenter(nullptr);
}

void ObedientUser::Serve(DMLumedraApp& served) {
    app = &served;
    AskArchive();
    notifier.setEnabled(true);
    Say("ready");
}

void ObedientUser::Say(std::string text) const {
    std::ranges::replace(text, '\n', ' ');
    text += '\n';
    send(socket, text.data(), text.size(), MSG_NOSIGNAL);
}

int ObedientUser::Show(const platform::MessageBoxRequest& request) {
    lastMessage = request.text;
    Say("told " + request.text);
    return platform::GetCautiousAnswer(request.buttons);
}

// Quality control writes nothing before its last dialog is shown.
bool ObedientUser::eventFilter(QObject* object, QEvent* event) {
    auto* const dialog = event->type() == QEvent::Show ? qobject_cast<QDialog*>(object) : nullptr;
    if (auto* const known = qobject_cast<platform::Dialog*>(dialog)) {
        if (dynamic_cast<DMModifyProgressDialog*>(known)) {
            hasBegun = true;
            std::string images;
            for (const DMImage* const image : action->GetSources())
                images += " " + GetStoredValue(*image, tag::SOPInstanceUID);
            Say("begins " + GetStoredValue(action->GetFirstSource(), tag::PatientID) + images);
        } else {
            QMetaObject::invokeMethod(
                known, [this, known] { Answer(*known); }, Qt::QueuedConnection);
        }
    } else if (dialog && !order.empty() && order[0] == "leave") {
        QTimer::singleShot(5s, dialog, [dialog] { dialog->findChild<QPushButton*>()->click(); }); // "Give Up"
    }
    return false;
}

void ObedientUser::Answer(platform::Dialog& dialog) {
    using namespace quality_control;
    if (dynamic_cast<DMQCLoginDialog*>(&dialog)) {
        platform::SetControlText(*dialog.Control(20615), "anna");
        Enter(20599, "secret", platform::IDOK)(dialog);
    } else if (dynamic_cast<DMElementListDialog*>(&dialog)) {
        if (order[0] != "join-image" || !FindPatient(dialog))
            dialog.EndDialog(platform::IDCANCEL); // it is a new one
    } else if (dynamic_cast<DMConfirmationDialog*>(&dialog)) {
        Click(writeButton)(dialog);
    } else if (!dynamic_cast<DMEditDialog*>(&dialog)) {
        dialog.EndDialog(platform::IDOK);
    } else if (++editDialogs > 1) {
        dialog.EndDialog(platform::IDCANCEL); // the values were refused
    } else {
        if (order[0] == "join-image")
            return Click(nextButton)(dialog);
        if (order[0] != "name")
            platform::SetControlText(*dialog.Control(newPatientId), order[2]);
        if (order[0] != "number")
            platform::SetControlText(*dialog.Control(newPatientName), order.back());
        Click(nextButton)(dialog);
    }
}

bool ObedientUser::FindPatient(platform::Dialog& dialog) const {
    constexpr int findButton = 20505;
    platform::SetControlText(*dialog.Control(quality_control::patientIdToFind), order[2]);
    quality_control::Click(findButton)(dialog);
    if (!test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }, 1s))
        return false;
    quality_control::Click(platform::IDOK)(dialog);
    return true;
}

void ObedientUser::OnOrder() {
    notifier.setEnabled(false);
    std::istringstream line(ReadLine(socket));
    order = {std::istream_iterator<std::string>(line), {}};
    WaitForWorkList(); // which quality control fills anew when it is over
    try {
        Say(CarryOutOrder());
    } catch (const DMException& exception) {
        Say("told " + exception.GetDescription());
        Say("refused");
    }
    notifier.setEnabled(true);
}

std::string ObedientUser::CarryOutOrder() {
    const std::string& what = order.at(0);
    if (what == "rest")
        return Rest() ? "done" : "refused";
    if (what == "leave")
        app->OnCmdMsg(command::ExitWithoutQuestion);
    if (what == "look")
        AskArchive();
    if (order.size() == 1)
        return "done";

    const std::string& uid = order[1];
    if (!FindImage(uid))
        AskArchive();
    DMImage* const image = FindImage(uid);
    if (!image)
        return "unseen";
    const bool isMark = what == "draw" || what == "erase" || what == "calibrate" || what == "diagnose";
    return isMark ? Mark(uid) : ChangeArchive(*image);
}

std::string ObedientUser::Mark(const std::string& uid) {
    DMImage* const image = OpenImage(uid);
    if (!image)
        return "unseen";
    DMLumedraDoc& document = app->GetDocument();
    const std::string& what = order[0];
    if (what == "diagnose") {
        document.MarkDiagnosed(*image->GetAncestor(level::Study));
        return "done";
    }
    if (what == "calibrate") {
        const double size = std::stod(order[2]);
        const std::string former = image->GetAttributeValue(tag::PixPm).value_or("");
        image->SetCalibration(DMCalibrationInfo(size, size));
        document.GetOperations().GetAttributeWriter().Store(
            *image, tag::PixPm, image->GetAttributeValue(tag::PixPm).value_or(""),
            *document.GetPACSProfileManager().GetSelectedProfile(), {}, former);
        return "done";
    }
    if (what == "draw")
        image->GetAnnotationsOverlay()->AddAnnotation(std::make_unique<DMTextAnnotation>(order[2], POINT{5, 5}, true));
    else if (!Erase(*image, order[2]))
        return "unseen";
    SaveAnnotations(*image, document);
    return "done";
}

// Those that are shown can be drawn on.
DMImage* ObedientUser::OpenImage(const std::string& uid) {
    DMImage* image = FindImage(uid);
    if (image->IsLoaded())
        return image;
    DMLumedraDoc& document = app->GetDocument();
    document.GetQueries().ClearSelection();
    document.GetQueries().ExpandTreeElements({image->GetAncestor(level::Study)}, {});
    app->OnCmdMsg(command::ViewImages);
    const auto isLoaded = [&] { return (image = FindImage(uid)) && image->IsLoaded(); };
    return test::ProcessEventsUntil(isLoaded, 10s) ? image : nullptr;
}

std::unique_ptr<DMQCAction> ObedientUser::MakeAction(DMImage& image) const {
    const DMArchiveLocation& archive = *app->GetDocument().GetArchiveLocations().GetWorkingArchiveLocation();
    const std::string& what = order[0];
    const DMQCAction::Images alone{&image};
    if (what == "move-study")
        return std::make_unique<DMQCActionMove>(what, archive, image, level::Study, false);
    if (what == "move-image" || what == "join-image")
        return std::make_unique<DMQCActionMove>(what, archive, alone, false);
    if (what == "delete-study")
        return std::make_unique<DMQCActionDelete>(what, archive, image, level::Study);
    if (what == "delete-image")
        return std::make_unique<DMQCActionDelete>(what, archive, alone);
    return std::make_unique<DMQCActionEditExpert>(what, archive, image, level::Patient);
}

std::string ObedientUser::ChangeArchive(DMImage& image) {
    DMLumedraDoc& document = app->GetDocument();
    DMQualityControlSession& session = GetQualityControlSession();
    const DMArchiveLocation& archive = *document.GetArchiveLocations().GetWorkingArchiveLocation();
    if (!session.IsLoggedIn(archive) && !session.Login(archive))
        return "refused";
    const auto change = MakeAction(image);
    action = change.get();
    editDialogs = 0;
    hasBegun = false;
    lastMessage.clear();
    DMQualityControlWizard(*change, document).Execute();
    return hasBegun && lastMessage.empty() ? "done" : "refused";
}

void ObedientUser::AskArchive() {
    DMLumedraDoc& document = app->GetDocument();
    DMPACSProfile& all = *document.GetPACSProfileManager().GetProfileByName("Local All Archive");
    all.SetSelectionFilter(DMSelectionFilter(SelectionType::Element)); // else it finds the images of one patient only
    QueryPACSProfile(document, all);
    WaitForWorkList();
}

void ObedientUser::WaitForWorkList() const {
    const auto rest = [] { test::ProcessEventsUntil([] { return false; }, 50ms); }; // what has just begun or ended
    rest();
    test::ProcessEventsUntil([&] { return app->GetDocument().GetQueries().IsIdle(); }, patience);
    rest();
}

DMImage* ObedientUser::FindImage(const std::string& uid) const {
    for (DMDicomTreeElement* const image : app->GetDocument().GetWorkList().GetImages())
        if (GetStoredValue(*image, tag::SOPInstanceUID) == uid)
            return dynamic_cast<DMImage*>(image);
    return nullptr;
}

// Annotations are looked at once more after a while.
bool ObedientUser::Rest() const {
    const auto isIdle = [&] { return app->GetDocument().GetOperations().GetAttributeWriter().IsIdle(); };
    if (!test::ProcessEventsUntil(isIdle, patience))
        return false;
    test::ProcessEventsUntil([] { return false; }, 15s);
    return test::ProcessEventsUntil(isIdle, patience);
}
