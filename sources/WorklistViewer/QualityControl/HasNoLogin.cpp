#include "WorklistViewer/QualityControl/HasNoLogin.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

#include <QThreadPool>

#include <chrono>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

struct Question {
    std::optional<Clock::time_point> asked;
    std::optional<bool> isUnknownService; // none: the archive has not answered
};

std::optional<bool> Ask(const DMArchiveLocation& archive) {
    try {
        DMDicomCommandFacade facade;
        ConnectToArchive(facade, archive, DicomCommandKind::ActionWithParameters);
        return false;
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT)
            return true;
        return std::nullopt;
    }
}

} // namespace

bool HasNoLogin(const DMArchiveLocation& archive) {
    static std::map<std::string, Question> questions;
    Question& question = questions[archive.GetConnectionString() + '\n' + archive.GetAETitle()];
    const auto now = Clock::now();
    if (!question.isUnknownService && (!question.asked || now - *question.asked > 1min)) {
        question.asked = now;
        QThreadPool::globalInstance()->start([archive, &question] {
            platform::PostToUserInterfaceThread(
                [answer = Ask(archive), &question] { question.isUnknownService = answer; });
        });
    }
    return question.isUnknownService.value_or(false);
}
