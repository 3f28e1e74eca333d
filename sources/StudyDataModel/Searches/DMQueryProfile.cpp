#include "StudyDataModel/Searches/DMQueryProfile.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Searches/WorklistTags.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// A work-list server takes the values of these keys as they are.
bool IsMatchedExactly(const DMDicomAttribute& worklistKey) {
    constexpr std::uint32_t tags[] = {
        tag::PatientID,
        tag::AccessionNumber,
        tag::Modality,
        tag::ScheduledStationAETitle,
        tag::ScheduledProcedureStepStartDate,
        tag::ScheduledProcedureStepStartTime,
        tag::ScheduledProcedureStepDescription,
    };
    return std::ranges::find(tags, worklistKey.GetTag()) != std::end(tags);
}

std::string WithWildcardAtEnd(const std::string& value) {
    return value.ends_with('*') ? value : value + '*';
}

// Blanks around a value get there when it is copied from elsewhere. Lists show "Doe, John M" for "Doe^John^M", and so
// it is typed. Several modalities are typed as "CR, DX" or "CT/MR": only letters and digits belong to their names.
std::string ToStoredValue(const DMDicomAttribute& key) {
    static const QRegularExpression comma(" *, *"), betweenModalities("[^\\w*?]+");
    QString value = QString::fromStdString(key.GetValue()).trimmed();
    if (DMDicomDictionary::FindValueRepresentation(key.GetTag()) == DMValueRepresentation::PN)
        value.replace(comma, "^");
    else if (key.HasTag(tag::Modality) || key.HasTag(tag::ModalitiesInStudy))
        value = value.split(betweenModalities, Qt::SkipEmptyParts).join('\\');
    return value.toStdString();
}

// People have several names, and archives differ in what stands between them.
std::string WithWildcardsBetweenNames(std::string name) {
    std::ranges::replace(name, ' ', '*');
    return WithWildcardAtEnd(name);
}

} // namespace

DMQueryProfile::DMQueryProfile(const DMArchiveLocation* location, const DMSearchFilter* searchFilter,
                               const DMSelectionFilter& selectionFilter, bool showQueryResultsOnly)
    : location(location ? std::make_unique<DMArchiveLocation>(*location) : nullptr),
      searchFilter(searchFilter ? std::make_unique<DMSearchFilter>(*searchFilter) : nullptr),
      selectionFilter(selectionFilter),
      showQueryResultsOnly(showQueryResultsOnly) {
    if (!searchFilter)
        return;
    if (location && location->GetLocationType() == ArchiveLocationType::WorklistServer)
        ConvertToWorklistKeys();
    ConvertTypedValues();
    if (this->searchFilter->UsesWildcards())
        ApplyWildcards();
}

void DMQueryProfile::ConvertToWorklistKeys() {
    std::vector<DMDicomAttribute> keys;
    for (const auto& key : searchFilter->GetAttributes())
        keys.emplace_back(ToWorklistTag(key.GetTag()), key.GetValue());
    searchFilter->Reset();
    searchFilter->SetUseWildcards(std::ranges::none_of(keys, IsMatchedExactly));
    searchFilter->SetAttributes(std::move(keys));
}

void DMQueryProfile::ConvertTypedValues() {
    auto keys = searchFilter->GetAttributes();
    for (auto& key : keys)
        key.SetValue(ToStoredValue(key));
    searchFilter->SetAttributes(std::move(keys));
}

void DMQueryProfile::ApplyWildcards() {
    auto keys = searchFilter->GetAttributes();
    for (auto& key : keys)
        if (key.HasTag(tag::PatientName))
            key.SetValue(WithWildcardsBetweenNames(key.GetValue()));
        else if (key.HasTag(tag::PatientID) || key.HasTag(tag::AccessionNumber))
            key.SetValue(WithWildcardAtEnd(key.GetValue()));
    searchFilter->SetAttributes(std::move(keys));
}

std::vector<DMDicomAttribute> DMQueryProfile::GetSearchAttributes(bool force) const {
    if (searchFilter && (force || showQueryResultsOnly))
        return searchFilter->GetAttributes();
    return {};
}
