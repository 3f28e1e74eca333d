#include "LumedraDataModel/Operations/WholeStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/PresentStudies.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Workflows/ImageChanges.h"

#include <set>

using namespace std::chrono_literals;

namespace {

std::unique_ptr<DMDicomTreeElement> CopyElement(const DMDicomTreeElement& element) {
    auto copy = std::make_unique<DMDicomTreeElement>(element.GetLevel());
    for (const auto& [tag, attribute] : element.GetAttributes())
        copy->SetAttribute(attribute);
    copy->SetOtherPatients(element.GetOtherPatients());
    return copy;
}

std::unique_ptr<DMDicomTreeElement> CopyTree(const DMDicomTreeElement& element) {
    auto copy = CopyElement(element);
    for (const auto& child : element.GetChildren())
        copy->AddChild(CopyTree(*child));
    return copy;
}

std::string GetUid(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
}

std::string DescribeLater(std::size_t count, const std::string& what, const DMDicomTreeElement& study) {
    return count == 0
               ? ""
               : std::to_string(count) + " " + what + (count == 1 ? "" : "s") + " of " + DescribeStudy(study) + "\n";
}

} // namespace

WholeStudies::WholeStudies() = default;
WholeStudies::WholeStudies(WholeStudies&&) noexcept = default;
WholeStudies::~WholeStudies() = default;

void WholeStudies::Add(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile) {
    std::set<const DMDicomTreeElement*> found;
    for (const auto* const image : images)
        if (const auto* const study = image->GetAncestor(level::Study);
            study && found.insert(study).second && (IsWantedWhole(*study) || Has(GetUid(*study))))
            Add(*study, profile);
}

void WholeStudies::Add(const DMDicomTreeElement& study, const DMPACSProfile& profile) {
    const auto* const archive = profile.GetArchiveLocation();
    if (!archive || archive->GetLocationType() != ArchiveLocationType::Archive)
        return;
    auto patient = CopyElement(*study.GetParent());
    patient->AddChild(CopyTree(study));
    studies[GetUid(study)] = {std::move(patient), std::make_shared<const DMQueryProfile>(
                                                      archive, &profile.GetQueryFilter(), profile.GetSelectionFilter(),
                                                      profile.ShowsQueryResultsOnly())};
}

std::string WholeStudies::DescribeLaterImages() const {
    std::string text;
    for (const auto& [uid, known] : studies) {
        const DMDicomTreeElement& study = *known.patient->GetChildren().front();
        try {
            const ImageChanges changes = FindImageChanges(study, *known.profile, 5s);
            text += DescribeLater(changes.added.size(), "image", study) +
                    DescribeLater(changes.addedReports, "report or comment", study);
        } catch (const DMException& exception) {
            if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
                throw;
            LogException(LogLevel::Warn, exception);
        }
    }
    return text;
}
