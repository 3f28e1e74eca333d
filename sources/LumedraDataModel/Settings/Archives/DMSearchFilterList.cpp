#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/LoadResourceString.h"
#include "LumedraDataModel/Queries/FindPACSProfiles.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

namespace {

constexpr const char* registryKey = "SearchFilters";

std::string GetAttributeName(int index) {
    return "DicomAttribute" + std::to_string(index + 1);
}

void ExchangeAttribute(DMRegistryRecord& record, DMDicomAttribute& attribute) {
    DWORD tag = attribute.GetTag();
    std::string value = attribute.GetValue();
    record.Exchange("DicomTag", tag);
    record.Exchange("DataValue", value);
    attribute = DMDicomAttribute(tag, value);
}

void Save(DMRegistryRecord& record, const DMSearchFilter& filter) {
    bool isReadOnly = filter.IsReadOnly();
    record.Exchange("readOnly", isReadOnly);
    auto attributes = filter.GetAttributes();
    const auto save = [&](DMRegistryRecord& element, int index) {
        ExchangeAttribute(element, attributes[static_cast<std::size_t>(index)]);
    };
    record.ExchangeList("NumberOfDicomAttributes", static_cast<int>(attributes.size()), save, GetAttributeName);
}

std::unique_ptr<DMSearchFilter> Load(DMRegistryRecord& record, const std::string& name) {
    bool isReadOnly = false;
    record.Exchange("readOnly", isReadOnly);
    std::vector<DMDicomAttribute> attributes;
    const auto load = [&](DMRegistryRecord& element, int) {
        ExchangeAttribute(element, attributes.emplace_back(0));
        if (attributes.back().GetTag() == 0)
            attributes.pop_back();
    };
    record.ExchangeList("NumberOfDicomAttributes", 0, load, GetAttributeName);
    auto filter = std::make_unique<DMSearchFilter>(name, std::move(attributes));
    filter->SetReadOnly(isReadOnly);
    return filter;
}

std::string Describe(const DMSearchFilter& filter) {
    if (filter.GetAttributes().empty())
        return LoadResourceString(text::NoDicomAttributes);
    std::string text;
    for (const auto& attribute : filter.GetAttributes())
        text += " - " + DMPACSMetaModel::GetInstance().GetTagName(attribute.GetTag()).value_or("") + " : " +
                attribute.GetDisplayValue() + "\r\n";
    return text;
}

} // namespace

bool DMSearchFilterList::LoadSearchFilters() {
    DMRegistryRecord::Load(registryKey, true, [this](DMRegistryRecord& record) {
        record.LoadNamedKeys([this](DMRegistryRecord& element, const std::string& name) { Add(Load(element, name)); });
    });
    return GetCount() > 0;
}

void DMSearchFilterList::SaveSearchFilters() {
    const auto save = [this](DMRegistryRecord& record) {
        for (const auto& filter : *this)
            record.SaveNamedKey(filter->GetName(), [&](DMRegistryRecord& element) { Save(element, *filter); });
    };
    RequireSaved(DMRegistryRecord::Save(registryKey, true, save) == platform::ERROR_SUCCESS,
                 "Could not save the search filters.\n");
}

void DMSearchFilterList::CreateDefaultSearchFilters() {
    const auto add = [this](unsigned nameId, const char* studyDate) {
        const DMDicomAttribute attribute(tag::StudyDate, studyDate);
        auto& filter =
            *(*this)[Add(std::make_unique<DMSearchFilter>(platform::LoadString(nameId), std::vector{attribute}))];
        filter.SetReadOnly(true);
    };
    add(text::AllArchive, "18000101-21000101");
    add(text::Today, "TODAY");
}

void DMSearchFilterList::UpdateSearchFilter(const DMSearchFilter& filter, const DMSearchFilter& values) {
    Update(filter, values);
    SortByNames();
    SaveSearchFilters();
}

void DMSearchFilterList::RemoveSearchFilter(const DMSearchFilter* filter) {
    if (!filter)
        return;
    if (filter->IsReadOnly())
        platform::ShowMessageBox(platform::FormatString(text::CannotRemoveSearchFilter, {filter->GetName()}));
    else
        Remove(filter);
}

bool DMSearchFilterList::MayDeleteSearchFilter(std::string_view name) const {
    const auto* filter = FindSearchFilter(name);
    if (!filter)
        return false;
    if (filter->IsReadOnly()) {
        platform::ShowMessageBox(platform::FormatString(text::CannotDeleteSearchFilter, {name}));
        return false;
    }
    const auto users =
        FindPACSProfiles(profiles, [=](const auto& profile) { return profile.GetSearchFilter() == filter; });
    const auto question = platform::FormatString(text::SearchFilterUsers, {name}) + ListNames(users) +
                          platform::LoadString(text::SearchFilterInUseQuestion);
    return users.empty() || platform::ShowMessageBox({.text = question,
                                                      .buttons = platform::MessageBoxButtons::YesNo,
                                                      .defaultIsNo = true}) == platform::IDYES;
}

void DMSearchFilterList::DeleteSearchFilter(std::string_view name) {
    const auto* filter = FindSearchFilter(name);
    if (!filter || filter->IsReadOnly())
        return;
    auto users = FindPACSProfiles(profiles, [=](const auto& profile) { return profile.GetSearchFilter() == filter; });
    users.push_back(profiles.GetDefaultProfile());
    for (auto* profile : users)
        if (profile->GetSearchFilter() == filter)
            profile->SetSearchFilter(nullptr);
    RemoveSearchFilter(filter);
}

std::vector<std::string> DMSearchFilterList::DescribeSearchFilters() const {
    std::vector<std::string> texts;
    std::ranges::transform(*this, std::back_inserter(texts), [](const auto& filter) { return Describe(*filter); });
    return texts;
}
