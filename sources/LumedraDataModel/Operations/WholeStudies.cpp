#include "LumedraDataModel/Operations/WholeStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <set>

namespace {

std::string GetUid(const DMDicomTreeElement& study) {
    return study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
}

bool IsWhollySelected(const DMDicomTreeElement& element) {
    return element.IsSelected() &&
           std::ranges::all_of(element.GetChildren(), [](const auto& child) { return IsWhollySelected(*child); });
}

// Where the user has chosen among series or images, or an information system has, no others join them.
bool IsWantedWhole(const DMDicomTreeElement& study) {
    const auto* const workList = dynamic_cast<const DMWorkList*>(study.GetAncestor(level::WorkList));
    return workList && !workList->IsFromOrder() && IsWhollySelected(study);
}

} // namespace

void WholeStudies::Add(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile) {
    std::set<const DMDicomTreeElement*> found;
    for (const auto* const image : images)
        if (const auto* const study = image->GetAncestor(level::Study);
            study && found.insert(study).second && (IsWantedWhole(*study) || Has(GetUid(*study))))
            Add(*study, profile);
}

void WholeStudies::Add(const DMDicomTreeElement& study, const DMPACSProfile& profile) {
    if (const auto* const archive = profile.GetArchiveLocation())
        studies.insert_or_assign(GetUid(study), Study{DescribeStudy(study), ListedStudy(study), *archive});
}

std::string WholeStudies::DescribeLaterImages() const {
    std::string text;
    for (const auto& [uid, study] : studies)
        if (const auto count = AskForNews(study.listed, &study.archive).newImages.size(); count > 0)
            text += std::to_string(count) + (count == 1 ? " image of " : " images of ") + study.description + "\n";
    return text;
}
