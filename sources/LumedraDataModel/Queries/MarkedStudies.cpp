#include "LumedraDataModel/Queries/MarkedStudies.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

namespace {

std::string GetUid(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
}

} // namespace

void MarkedStudies::Add(const DMDicomTreeElement& study, const DMArchiveLocation& archive,
                        std::set<std::string> knownImages) {
    std::size_t count = knownImages.size();
    for (const auto& series : study.GetChildren())
        count += series->GetChildren().size();
    studies.insert_or_assign(GetUid(study),
                             Study{ListedStudy(study), archive, DescribeStudy(study), std::move(knownImages), count});
}

void MarkedStudies::Forget(const DMDicomTreeElement& study) {
    studies.erase(GetUid(study));
}

void MarkedStudies::Look() {
    if (studies.empty() || std::exchange(isAsking, true))
        return;
    asking = std::jthread([asked = studies, marked = platform::WeakPointer(this)](const std::stop_token& stop) mutable {
        try {
            AskFor(asked, stop);
        } catch (const DMException& exception) {
            LogException(LogLevel::Warn, exception);
        }
        platform::PostToUserInterfaceThread([asked = std::move(asked), marked] {
            if (auto* const present = marked.Get())
                present->Take(asked);
        });
    });
}

// One question for all studies of an archive. Those whose number has changed are looked into.
void MarkedStudies::AskFor(Studies& studies, const std::stop_token& stop) {
    std::map<std::string, std::pair<const DMArchiveLocation*, std::string>> archives; // with the UIDs
    for (const auto& [uid, study] : studies) {
        auto& [archive, uids] = archives[study.archive.GetConnectionString()];
        archive = &study.archive;
        uids += (uids.empty() ? "" : "\\") + uid;
    }
    for (const auto& [address, question] : archives) {
        DMDataset keys;
        keys.SetValue(tag::QueryRetrieveLevel, "STUDY");
        keys.SetValue(tag::StudyInstanceUID, question.second);
        keys.SetValue(tag::NumberOfStudyRelatedInstances, "");
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        ConnectToArchive(facade, *question.first, DicomCommandKind::Query);
        for (const auto& answer : facade.Query(keys)) {
            const auto study = studies.find(answer->FindValue(tag::StudyInstanceUID).value_or(""));
            const auto count = LeadingInteger(answer->FindValue(tag::NumberOfStudyRelatedInstances).value_or(""));
            if (study == studies.end() || count <= 0 || study->second.count == static_cast<std::size_t>(count))
                continue;
            study->second.count = static_cast<std::size_t>(count);
            auto newImages = AskForNews(study->second.listed, question.first).newImages;
            std::erase_if(newImages, [&](const auto& image) { return study->second.knownImages.contains(image); });
            study->second.newImages = newImages.size();
        }
    }
}

void MarkedStudies::Take(const Studies& asked) {
    isAsking = false;
    const std::string former = Describe();
    for (auto& [uid, study] : studies)
        if (const auto found = asked.find(uid); found != asked.end()) {
            study.count = found->second.count;
            study.newImages = found->second.newImages;
        }
    if (Describe() != former)
        onNews();
}

std::string MarkedStudies::Describe() const {
    std::string text;
    for (const auto& [uid, study] : studies)
        if (study.newImages > 0)
            text += (text.empty() ? "" : " ") + std::to_string(study.newImages) +
                    (study.newImages == 1 ? " image has" : " images have") + " come since you marked " +
                    study.description + ".";
    return text;
}
