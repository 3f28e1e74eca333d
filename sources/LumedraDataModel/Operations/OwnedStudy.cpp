#include "LumedraDataModel/Operations/OwnedStudy.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <algorithm>
#include <iterator>

namespace {

bool IsNameKnown(const std::string& name) {
    return !name.empty() && !HasLostItsLetters(name);
}

std::vector<OwnedStudy> FindStudies(DMDicomCommandFacade& archive, const StudyKey& key) {
    DMDataset question;
    question.SetValue(tag::QueryRetrieveLevel, "STUDY");
    for (const auto tag : {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::StudyInstanceUID})
        question.SetValue(tag, "");
    question.SetValue(key.first, key.second);
    std::vector<OwnedStudy> studies;
    for (const auto& study : archive.Query(question)) {
        const auto find = [&](std::uint32_t tag) { return study->FindValue(tag).value_or(""); };
        if (find(key.first) == key.second) // an ID may have a "*" in it
            studies.emplace_back(find);
    }
    return studies;
}

void AddStudiesOfImages(DMDicomCommandFacade& archive, const std::string& uids, StudiesOfImages& studies) {
    DMDataset question;
    question.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    question.SetValue(tag::StudyInstanceUID, "");
    question.SetValue(tag::SOPInstanceUID, uids);
    for (const auto& answer : archive.Query(question)) { // one for each patient of the study
        const StudiesOfImages::value_type image(answer->FindValue(tag::SOPInstanceUID).value_or(""),
                                                answer->FindValue(tag::StudyInstanceUID).value_or(""));
        if (!IsInStudy(studies, image))
            studies.insert(image);
    }
}

void Ask(const DMArchiveLocation& archive, std::chrono::seconds longestSilence,
         const std::function<void(DMDicomCommandFacade&)>& askQuestions) {
    platform::RunInBackground("Asking " + archive.GetName() + "...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        facade.Connect(archive.GetConnectionString(), DicomConnectionType::Archive, DicomCommandKind::Query,
                       archive.GetAETitle(), 0);
        facade.LimitSilence(longestSilence);
        askQuestions(facade);
    });
}

// By a status or by the end of the connection
bool IsRefused(const DMException& exception) {
    const DMErrorCode code = exception.GetErrorCode();
    return code == DMDicomErrorCode::COMMAND_FAILED || code == DMDicomErrorCode::ARCHIVE_NOT_FOUND;
}

std::string Join(const std::set<std::string>& owners) {
    std::string text;
    for (const auto& owner : owners)
        text += (text.empty() ? "" : "; ") + owner;
    return text;
}

} // namespace

OwnedStudy::OwnedStudy(const std::function<std::string(std::uint32_t)>& find)
    : uid(find(tag::StudyInstanceUID)),
      patient{find(tag::PatientID), find(tag::PatientName), find(tag::PatientBirthDate)} {}

bool OwnedStudy::Patient::IsSameAs(const Patient& other) const {
    const bool areBirthDatesKnown = !birthDate.empty() && !other.birthDate.empty();
    if (areBirthDatesKnown && birthDate != other.birthDate)
        return false;
    if (!IsNameKnown(name) || !IsNameKnown(other.name))
        return areBirthDatesKnown || *this == other;
    return DoNamesAgree(name, other.name) ||
           Person(id, name, birthDate).IsSameAs({other.id, other.name, other.birthDate});
}

std::string OwnedStudy::Patient::Describe() const {
    return (IsNameKnown(name) ? FormatPersonName(name) : "(name unknown)") +
           (birthDate.empty() ? "" : ", born " + FormatDicomDate(birthDate)) +
           (id.empty() ? ", without ID" : ", ID " + id);
}

std::vector<OwnedStudy> FindOwnedStudies(const std::set<StudyKey>& keys, const DMArchiveLocation& archive,
                                         std::chrono::seconds longestSilence) {
    std::vector<OwnedStudy> found;
    Ask(archive, longestSilence, [&](DMDicomCommandFacade& facade) {
        for (const auto& key : keys)
            if (!key.second.empty()) // which to the archive means any
                std::ranges::move(FindStudies(facade, key), std::back_inserter(found));
    });
    return found;
}

StudiesOfImages ReadStudiesOfImages(const std::vector<DMDicomTreeElement*>& images) {
    StudiesOfImages studies;
    for (const auto* const image : images)
        studies.emplace(image->GetAttributeValue(tag::SOPInstanceUID).value_or(""),
                        image->GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value_or(""));
    return studies;
}

bool IsInStudy(const StudiesOfImages& images, const StudiesOfImages::value_type& image) {
    const auto [first, last] = images.equal_range(image.first);
    return std::find(first, last, image) != last;
}

StudiesOfImages FindStudiesOfImages(const StudiesOfImages& images, const DMArchiveLocation& archive,
                                    std::chrono::seconds longestSilence) {
    constexpr std::size_t longestList = 8000;
    StudiesOfImages found;
    try {
        Ask(archive, longestSilence, [&](DMDicomCommandFacade& facade) {
            std::string uids;
            for (auto image = images.begin(); image != images.end();) {
                uids += (uids.empty() ? "" : "\\") + image->first;
                image = images.upper_bound(image->first);
                if (uids.size() > longestList || image == images.end())
                    AddStudiesOfImages(facade, std::exchange(uids, {}), found);
            }
        });
    } catch (const DMException& exception) {
        if (!IsRefused(exception))
            throw;
        LogException(LogLevel::Warn, exception); // many archives look in one series only
    }
    return found;
}

std::string DescribeOwners(const StudiesOfImages& images, const StudiesOfImages& present,
                           const DMArchiveLocation& archive, std::chrono::seconds longestSilence) {
    std::set<StudyKey> keys;
    for (const auto& [image, study] : present)
        if (images.contains(image))
            keys.emplace(tag::StudyInstanceUID, study);
    std::set<std::string> owners;
    if (!keys.empty())
        for (const OwnedStudy& study : FindOwnedStudies(keys, archive, longestSilence))
            owners.insert(study.patient.Describe());
    return Join(owners);
}
