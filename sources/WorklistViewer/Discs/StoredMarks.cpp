#include "WorklistViewer/Discs/StoredMarks.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"
#include "StudyDataModel/Workflows/QueryCriteria.h"
#include "WorklistViewer/Discs/DiscContent.h"
#include "WorklistViewer/Discs/DiscDialogs.h"

#include <set>

using namespace std::chrono_literals;

namespace {

using Images = std::vector<const DMDicomTreeElement*>;

constexpr std::uint32_t marks[] = {tag::GraphAttribute, tag::PixPm, tag::Transforms};

Images GetOpen(const std::vector<DMDicomTreeElement*>& elements) {
    Images open;
    for (const DMDicomTreeElement* const element : elements)
        if (const auto* const image = dynamic_cast<const DMImage*>(element); image && image->GetDataset())
            open.push_back(image);
    return open;
}

// The user may have measured a moment ago, or the archive has no time.
bool LetStore(const Images& images, const AttributeWriter& writer) {
    const auto isStoring = [&](const auto* image) {
        return std::ranges::any_of(marks, [&](const auto tag) { return writer.IsStoring(*image, tag); });
    };
    Images waiting;
    std::ranges::copy_if(images, std::back_inserter(waiting), isStoring);
    return platform::LetUserWait({.isOver = [&] { return std::ranges::none_of(waiting, isStoring); },
                                  .getText = [] { return "Storing in the archive what was measured..."; }}) ||
           Ask("The archive has not got yet what was measured, drawn or turned last in these images.\n"
               "Copy them without it?",
               true);
}

struct Series {
    std::string study, uid;

    auto operator<=>(const Series&) const = default;
};

StoredMarks AskArchive(const std::set<Series>& wanted, const DMArchiveLocation& location) {
    StoredMarks found;
    platform::RunInBackground("Looking for changes of other readers...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        for (const auto& [study, series] : wanted) {
            DMDataset question;
            question.SetValue(tag::QueryRetrieveLevel, "IMAGE");
            question.SetValue(tag::StudyInstanceUID, study);
            question.SetValue(tag::SeriesInstanceUID, series);
            question.SetValue(tag::SOPInstanceUID, "");
            for (const auto tag : marks)
                question.SetValue(tag, "");
            ConnectToArchive(archive, location, DicomCommandKind::Query);
            archive.LimitSilence(5s);
            for (const auto& answer : archive.Query(question))
                for (const auto tag : marks) // an archive that does not keep them may tell empty ones
                    if (const auto value = ReadAnswer(*answer, tag).value_or(""); !value.empty())
                        found[JoinUids(study, ReadAnswer(*answer, tag::SOPInstanceUID).value_or(""))].SetAttributeValue(
                            tag, value);
        }
    });
    return found;
}

} // namespace

std::optional<StoredMarks> FindStoredMarks(const std::vector<DMDicomTreeElement*>& images,
                                           const DMArchiveLocation& archive, DMLumedraDoc& document) {
    if (archive.GetLocationType() != ArchiveLocationType::Archive)
        return StoredMarks();
    const Images open = GetOpen(images);
    std::set<Series> series;
    for (const auto* const image : open)
        series.insert({image->GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value_or(""),
                       image->GetAttributeValue(tag::SeriesInstanceUID, Relatives::Ancestors).value_or("")});
    if (!LetStore(open, document.GetOperations().GetAttributeWriter()))
        return std::nullopt;
    try {
        return AskArchive(series, archive);
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        const bool isWanted = exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED &&
                              Ask("The archive does not tell what has been measured in these images since they were "
                                  "opened.\nCopy them as they were?",
                                  true);
        return isWanted ? std::optional<StoredMarks>(std::in_place) : std::nullopt;
    }
}
