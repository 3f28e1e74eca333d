#include "DicomDataModel/DMDicomDirFind.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomDirFile.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"

namespace {

std::vector<std::uint32_t> GetTags(const DMDataset& request) {
    std::vector<std::uint32_t> tags;
    std::uint32_t tag = 0;
    for (std::size_t index = 0; request.GetTagAt(index, tag) == DMBasicErrorCode::SUCCESS; ++index)
        if (tag != 0)
            tags.push_back(tag);
    return tags;
}

// The attribute that says what the wanted records lie below.
std::uint32_t KeyTag(int recordLevel) {
    switch (recordLevel) {
    case level::Study:
        return tag::PatientID;
    case level::Series:
        return tag::StudyInstanceUID;
    default:
        return tag::SeriesInstanceUID;
    }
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
    const std::uint32_t keyTag = KeyTag(level);
    std::string key;
    request.FindString(keyTag, key);
    for (const DicomDirectory::Record& record : directory.GetRecords()) {
        const DicomDirectory::Record* parent = directory.GetParent(record);
        const bool isBelowKey = !key.empty() && parent && parent->key == key;
        const bool isWanted = isBelowKey || (level == level::Study && key.empty());
        if (record.level != level || !isWanted)
            continue;
        auto response = std::make_unique<DMDataset>();
        if (level != level::Study)
            response->SetValue(keyTag, key);
        if (level == level::Image && request.ContainsTag(tag::SOPInstanceUID) == DMBasicErrorCode::SUCCESS)
            response->SetValue(tag::SOPInstanceUID, record.key);
        directory.CopyValues(record, tags, *response);
        if (level == level::Study && parent)
            directory.CopyValues(*parent, tags, *response);
        responses.push_back(std::move(response));
    }
    return responses;
}
