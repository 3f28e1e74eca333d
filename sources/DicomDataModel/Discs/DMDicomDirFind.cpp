#include "DicomDataModel/Discs/DMDicomDirFind.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/QueryMatching.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "LumedraInfrastructure/Errors/DMException.h"

namespace {

std::vector<std::uint32_t> GetTags(const DMDataset& request) {
    std::vector<std::uint32_t> tags;
    std::uint32_t tag = 0;
    for (std::size_t index = 0; request.GetTagAt(index, tag) == DMBasicErrorCode::SUCCESS; ++index)
        if (tag != 0)
            tags.push_back(tag);
    return tags;
}

// What a medium does not tell speaks against nothing on it.
bool MeetsConditions(const DMDataset& response, const DMDataset& request, const std::vector<std::uint32_t>& tags) {
    return std::ranges::all_of(tags, [&](std::uint32_t tag) {
        const auto value = response.FindValue(tag);
        return !value || MeetsCondition(*value, DMDicomAttribute(tag, request.FindValue(tag).value_or("")));
    });
}

} // namespace

DMDicomCommand::Datasets DMDicomDirFind::Query(DMDataset& request) {
    try {
        return Search(request);
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::ARCHIVE_NOT_FOUND)
            throw;
        connection.Reconnect();
        return Search(request);
    } catch (const std::exception&) {
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "");
    }
}

DMDicomCommand::Datasets DMDicomDirFind::Search(const DMDataset& request) {
    DMDicomDirFile& medium = DMDicomDirFile::From(connection);
    const int level = request.GetLevelFromText(tag::QueryRetrieveLevel);
    std::string study;
    const bool isNewSearch = request.FindString(tag::StudyInstanceUID, study) != DMBasicErrorCode::SUCCESS;
    if (level == level::Study && isNewSearch)
        medium.Connect(); // another disc may have been put in
    return FindRecords(level, request, *medium.GetDicomDir());
}

DMDicomCommand::Datasets DMDicomDirFind::FindRecords(int level, const DMDataset& request,
                                                     const DicomDirectory& directory) {
    Datasets responses;
    if (level < level::Image || level > level::Study)
        return responses;
    const std::vector<std::uint32_t> tags = GetTags(request);
    const std::uint32_t keyTag = level == level::Series ? tag::StudyInstanceUID : tag::SeriesInstanceUID;
    const std::string key = request.FindValue(keyTag).value_or("");
    const std::string study = request.FindValue(tag::StudyInstanceUID).value_or("");
    const auto isWanted = [&](const DicomDirectory::Record& record) {
        return level == level::Study || (!key.empty() && directory.IsBelow(record, level + 1, key) &&
                                         directory.IsBelow(record, level::Study, study));
    };
    for (const DicomDirectory::Record& record : directory.GetRecords()) {
        if (record.level != level || !isWanted(record))
            continue;
        auto response = std::make_unique<DMDataset>();
        if (level != level::Study)
            response->SetValue(keyTag, key);
        if (const auto* const patient = directory.FindAncestor(record, level::Patient);
            patient && request.FindValue(tag::PatientID)) // nobody else's, also when it is empty
            response->SetValue(tag::PatientID, patient->key);
        if (level == level::Image && request.FindValue(tag::SOPInstanceUID))
            response->SetValue(tag::SOPInstanceUID, record.key);
        bool hasCharacterSet = directory.CopyValues(record, tags, *response);
        if (const auto* const parent = directory.GetParent(record); level == level::Study && parent)
            hasCharacterSet |= directory.CopyValues(*parent, tags, *response);
        if (!hasCharacterSet) // the images may know it
            response->RemoveTag(tag::SpecificCharacterSet);
        if (MeetsConditions(*response, request, tags))
            responses.push_back(std::move(response));
    }
    return responses;
}
