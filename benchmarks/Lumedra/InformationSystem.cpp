#include "InformationSystem.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Integration/Dictation/DictationRecorder.h"
#include "Integration/Dictation/Speech.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "RunProgram.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/SessionBus.h"
#include "User.h"
#include "samples/SampleStudies.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QScopeGuard>
#include <QTest>
#include <dcmtk/dcmdata/dctk.h>

#include <future>
#include <iostream>
#include <set>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr int patientCount = 250, studiesOfPatient = 4, studyCount = patientCount * studiesOfPatient;

// Numbers and patient IDs that begin like those of others: A1, A10, A100.
struct Study {
    int index; // from 0, the oldest one of a patient first

    std::string GetNumber() const { return "A" + std::to_string(index + 1); }
    std::string GetPatientId() const { return "P" + std::to_string(index / studiesOfPatient + 1); }
    bool HasPrior() const { return index % studiesOfPatient > 0; }
};

void Identify(DcmDataset& image, const Study& study) {
    const std::string id = study.GetPatientId();
    for (const auto& tag : {DCM_StudyInstanceUID, DCM_SeriesInstanceUID, DCM_SOPInstanceUID}) {
        OFString uid;
        image.findAndGetOFString(tag, uid);
        image.putAndInsertOFStringArray(tag, uid + "." + std::to_string(study.index).c_str());
    }
    for (const auto& [tag, value] : {std::pair(DCM_PatientID, id),
                                     {DCM_PatientName, "Patient^" + id},
                                     {DCM_AccessionNumber, study.GetNumber()},
                                     {DCM_StudyDate, "2024010" + std::to_string(study.index % studiesOfPatient + 1)}})
        image.putAndInsertString(tag, value.c_str());
}

std::filesystem::path SaveStudies() {
    const auto folder = test::SandboxFolder() / "department";
    std::filesystem::create_directory(folder);
    int file = 0, kind = 0;
    for (const auto make : {samples::CrThorax, samples::DxThorax, samples::CtThorax}) {
        for (const auto& makeImage : make({.matrix = 64, .images = 5})) {
            const auto image = makeImage();
            for (Study study{0}; study.index < studyCount; ++study.index) {
                if (study.index / studiesOfPatient % 3 != kind)
                    continue;
                DcmDataset copy(*image);
                Identify(copy, study);
                samples::Save(copy, folder / std::to_string(++file));
            }
        }
        ++kind;
    }
    return folder;
}

struct Screen {
    std::set<std::string> numbers, patients; // of the images that are seen
    std::string title;
};

Screen LookAtScreen(DMLumedraApp& app) {
    Screen screen{.title = app.GetViewerManager().GetMainWorklistViewer()->windowTitle().toStdString()};
    for (const DMFrameView* const view : FindVisibleViews()) {
        const DMImage& image = *view->GetCurrentImage();
        screen.numbers.insert(image.GetAttributeValue(tag::AccessionNumber, Relatives::Ancestors).value_or(""));
        screen.patients.insert(image.GetAttributeValue(tag::PatientID, Relatives::Ancestors).value_or(""));
    }
    return screen;
}

// As a scanner types it
void Scan(QWidget& window, const std::string& code) {
    for (const char character : " \b" + code + " \b")
        QTest::keyClick(&window, character == '\b' ? Qt::Key_Backspace : Qt::Key(std::toupper(character)));
}

// Has a thread of its own, as it is another program.
class InformationSystem {
public:
    InformationSystem(DMLumedraApp& app, test::PracticeArchive& archive, DictationRecorder& recorder)
        : app(app), archive(archive), recorder(recorder) {}

    bool Work() {
        std::vector<Holdings> rounds;
        std::cout << "studies      MB  threads  files  widgets   longest answer   until images\n" << std::fixed;
        for (Study study{0}; study.index < studyCount; ++study.index) {
            Disturb(study);
            ReadAndDictate(study);
            if ((study.index + 1) % 100 > 0)
                continue;
            InProgram([&] { rounds.push_back(GetHoldings()); });
            std::cout << std::setprecision(0) << std::setw(7) << study.index + 1 << rounds.back() << std::setw(14)
                      << longestAnswer.count() << " ms" << std::setw(12) << longestLoading.count() << " ms"
                      << std::endl;
            longestAnswer = longestLoading = {};
        }
        std::cout << faults << " faults\n";
        Holdings early = rounds.at(1);
        early.megabytes += 64; // for pictures of the texts on the images, which are kept for the next time
        return faults == 0 && AreLevel(early, rounds.back());
    }

private:
    void ReadAndDictate(const Study& study) {
        const std::string number = study.GetNumber();
        recorder.TakeCalls();
        Expect(100, "-a" + number + " -v -t", study);
        const std::vector<std::string> calls = recorder.TakeCalls();
        const std::string start = "test 7 '" + number + "' 'Patient^" + study.GetPatientId() + "'";
        Check(calls == std::vector<std::string>{"new test", start}, study, "the dictation is of something else");
        AwaitImages(study);
        CheckShown(study);

        archive.Order("forget");
        Call("DictationFinished", {QString::fromStdString(number), 0});
        WaitFor(study, "the end of the dictation", [] { return !SpeechGetDictationPatient(); });
        Check(GetDiagnosedStudy() == studyUid, study, "another study was marked diagnosed");
        Expect(100, "-i", study);
        CheckEmpty(study);
    }

    // What happens between two studies
    void Disturb(const Study& study) {
        const Study other{(study.index + studyCount / 2) % studyCount};
        switch (study.index % 10) {
        case 1:
            Expect(6, "-aA -v", study); // with which all begin
            Check(CheckEmpty(study).title.find("Patient, ") == std::string::npos, study, "somebody is in the title");
            break;
        case 3:
            Expect(8, "-a" + study.GetNumber() + " -p" + other.GetPatientId() + " -v -t", study);
            CheckEmpty(study);
            break;
        case 5:
            CallTwice(study, other);
            break;
        case 7:
            CallDuringDialog(study, other);
            break;
        case 9:
            ScanDuringCall(study, other);
            break;
        }
    }

    void CallTwice(const Study& study, const Study& other) {
        archive.Order("fault find delay 100 times 1");
        auto second = std::async(std::launch::async, [&] {
            std::this_thread::sleep_for(50ms);
            return Command("-a" + other.GetNumber());
        });
        Expect(100, "-a" + study.GetNumber() + " -v", study);
        Check(second.get() == 30, study, "a second command was carried out during the first");
        AwaitImages(study);
        CheckShown(study);
    }

    void CallDuringDialog(const Study& study, const Study& other) {
        Expect(100, "-a" + study.GetNumber() + " -v", study);
        AwaitImages(study);
        QDialog* dialog = nullptr;
        platform::PostToUserInterfaceThread([&dialog] {
            QDialog own;
            QTimer::singleShot(0, &own, [&] { dialog = &own; });
            own.exec();
        });
        WaitFor(study, "a dialog", [&] { return dialog != nullptr; });
        Expect(30, "-a" + other.GetNumber(), study);
        CheckShown(study);
        InProgram([&] { dialog->reject(); });
    }

    // The scanned study comes as soon as it can, and the user is told when it cannot.
    void ScanDuringCall(const Study& study, const Study& other) {
        archive.Order("fault find delay 100 times 1");
        const auto scanning = std::async(std::launch::async, [&] {
            std::this_thread::sleep_for(50ms);
            InProgram([&] { Scan(*app.GetViewerManager().GetMainWorklistViewer(), other.GetNumber()); });
        });
        Expect(100, "-a" + study.GetNumber() + " -v", study);
        scanning.wait();
        AwaitImages(study);
        CheckShown(study);
    }

    void AwaitImages(const Study& study) {
        const auto start = Clock::now();
        int result = 0;
        while ((result = Command("-b")) == 62 && Clock::now() - start < 30s)
            std::this_thread::sleep_for(20ms);
        longestLoading = std::max<Milliseconds>(longestLoading, Clock::now() - start);
        Check(result == 100, study, "its images have not come: " + std::to_string(result));
    }

    // Its images and those of the one before, and nobody else's.
    void CheckShown(const Study& study) {
        Screen screen;
        InProgram([&] {
            screen = LookAtScreen(app);
            for (const auto* const selected : app.GetDocument().GetWorkList().GetSelectedStudies())
                if (selected->GetAttributeValue(tag::AccessionNumber) == study.GetNumber())
                    studyUid = selected->GetAttributeValue(tag::StudyInstanceUID).value_or("");
        });
        std::set<std::string> expected{study.GetNumber()};
        if (study.HasPrior())
            expected.insert(Study{study.index - 1}.GetNumber());
        std::string seen;
        for (const auto& number : screen.numbers)
            seen += " " + number;
        Check(screen.numbers == expected, study, "the images are of" + seen);
        Check(screen.patients == std::set{study.GetPatientId()}, study, "the images are of somebody else");
        Check(screen.title.find("Patient, " + study.GetPatientId() + " ") != screen.title.npos, study,
              "the title is " + screen.title);
    }

    Screen CheckEmpty(const Study& study) {
        Screen screen;
        InProgram([&] { screen = LookAtScreen(app); });
        Check(screen.numbers.empty(), study, "there are still images");
        return screen;
    }

    std::string GetDiagnosedStudy() {
        for (const auto end = Clock::now() + 10s; Clock::now() < end; std::this_thread::sleep_for(5ms))
            for (const auto& request : archive.Seen("request"))
                if (request["2E151061"] == "Y")
                    return request["0020000D"];
        return {};
    }

    void Expect(int result, const std::string& command, const Study& study) {
        const int answer = Command(command);
        Check(answer == result, study, command + " was answered with " + std::to_string(answer));
    }

    int Command(const std::string& command) {
        const auto start = Clock::now();
        const QVariantList answer = Call("PCACommand", {QString::fromStdString(command)});
        longestAnswer = std::max<Milliseconds>(longestAnswer, Clock::now() - start);
        return answer.front().toInt();
    }

    static QVariantList Call(const char* method, const QVariantList& arguments) {
        auto bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "information system");
        auto call = QDBusMessage::createMethodCall("org.lumedra.Workstation", "/org/lumedra/Workstation",
                                                   "org.lumedra.Workstation", method);
        call.setArguments(arguments);
        const QDBusMessage answer = bus.call(call);
        if (answer.type() == QDBusMessage::ErrorMessage)
            throw std::runtime_error(answer.errorMessage().toStdString());
        return answer.arguments();
    }

    static void InProgram(const std::function<void()>& work) { platform::RunOnUserInterfaceThread(work); }

    void WaitFor(const Study& study, const std::string& what, const std::function<bool()>& condition) {
        bool isTrue = false;
        for (const auto end = Clock::now() + 10s; !isTrue && Clock::now() < end; std::this_thread::sleep_for(5ms))
            InProgram([&] { isTrue = condition(); });
        Check(isTrue, study, "there is no " + what);
    }

    void Check(bool isRight, const Study& study, const std::string& fault) {
        if (!isRight && ++faults <= 30)
            std::cout << study.GetNumber() << ": " << fault << std::endl;
    }

    DMLumedraApp& app;
    test::PracticeArchive& archive;
    DictationRecorder& recorder;
    std::string studyUid;
    Milliseconds longestAnswer{}, longestLoading{};
    int faults = 0;
};

void ConfigureMachine() {
    DMEasyPersist::WriteString("SPEECH", "TYPE", "TEST", false);
    DMEasyPersist::WriteDWORD("RelevantStudy\\Criteria1\\DicomAttribute1", "Tag", tag::Modality, false);
    DMBarcodeReaderConfiguration scanner{.showWorkListViewer = false, .startupSpeech = false};
    std::ignore = DMBarcodeReaderSetting(scanner).Save();
}

} // namespace

bool WorkThroughWorkList(platform::Application& application) {
    const test::SessionBus bus;
    test::PracticeArchive archive({.objects = {SaveStudies()}, .orders = {"peer XQZAE 127.0.0.1:3000"}});
    DictationRecorder recorder(DictationRecorder::Classes{{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}});
    ConfigureMachine();
    std::optional<User> user(std::in_place);
    std::future<bool> isAllWell;
    const int exitCode = RunProgram(application, {archive.AeTitle(), archive.Port()}, [&](DMLumedraApp& app) {
        platform::SetExceptionReporter({}); // nothing may fail: it ends the program
        user.reset();                       // who closes each dialog
        isAllWell = std::async(std::launch::async, [&] {
            const auto end = qScopeGuard(
                [&] { platform::PostToUserInterfaceThread([&] { app.OnCmdMsg(command::ExitWithoutQuestion); }); });
            return InformationSystem(app, archive, recorder).Work();
        });
    });
    return exitCode == 0 && isAllWell.get();
}
