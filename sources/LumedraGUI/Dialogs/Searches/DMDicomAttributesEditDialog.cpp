#include "LumedraGUI/Dialogs/Searches/DMDicomAttributesEditDialog.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterDateSubDialog.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterEditSubDialog.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterTimeSubDialog.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <algorithm>

namespace {

enum class ValueKind { Text, List, Date, Time };

ValueKind GetValueKind(std::uint32_t tag) {
    constexpr std::uint32_t lists[] = {tag::Modality, tag::ModalitiesInStudy, tag::StationName, tag::BodyPartExamined,
                                       tag::PatientSex};
    switch (DMPACSMetaModel::GetInstance().GetTagValueRepresentation(tag)) {
    case DMValueRepresentation::DA:
        return ValueKind::Date;
    case DMValueRepresentation::TM:
        return ValueKind::Time;
    default:
        return std::ranges::find(lists, tag) == std::end(lists) ? ValueKind::Text : ValueKind::List;
    }
}

// A stored value holds the texts of a list, or both ends of a range.
char GetSeparator(std::uint32_t tag) {
    return GetValueKind(tag) == ValueKind::List ? '\\' : '-';
}

std::vector<std::string> SplitValue(std::uint32_t tag, const std::string& value) {
    if (value.empty())
        return {};
    return GetValueKind(tag) == ValueKind::Text ? std::vector{value} : SplitString(value, GetSeparator(tag));
}

std::string JoinValues(std::uint32_t tag, const std::vector<std::string>& values) {
    std::string joined;
    for (const std::string& value : values)
        joined += (joined.empty() ? "" : std::string(1, GetSeparator(tag))) + value;
    return joined;
}

} // namespace

DMDicomAttributesEditDialog::DMDicomAttributesEditDialog(const std::string& caption,
                                                         DMDicomAttributesCollection collection, QWidget* parent)
    : AttributeChoiceDialog(caption, parent), collection(std::move(collection)) {
    SetContent(Row({NewLists(), NewValuePlace()}));
}

DMDicomAttributesEditDialog::DMDicomAttributesEditDialog(DMDicomAttributesCollection collection, QWidget* parent)
    : AttributeChoiceDialog("", parent), collection(std::move(collection)) {}

bool DMDicomAttributesEditDialog::OnInitDialog() {
    ListValues();
    return !StartTyping();
}

void DMDicomAttributesEditDialog::ListValues() {
    const auto getValues = [this](std::uint32_t tag) -> std::optional<Values> {
        const auto found = std::ranges::find(collection.GetAttributes(), tag, &DMDicomAttribute::GetTag);
        if (found == collection.GetAttributes().end())
            return std::nullopt;
        return SplitValue(tag, found->GetValue());
    };
    ListAttributes(DMPACSMetaModel::GetInstance().GetTagDefinitionsByKind(level::WorkList, 0), getValues);
}

void DMDicomAttributesEditDialog::OnOK() {
    if (!CheckValues())
        return;
    std::vector<DMDicomAttribute> attributes;
    for (const std::uint32_t tag : GetChosenTags())
        attributes.emplace_back(tag, JoinValues(tag, GetValues(tag)));
    collection.SetAttributes(std::move(attributes));
    EndDialog(platform::IDOK);
}

DMSearchFilterSubDialog* DMDicomAttributesEditDialog::NewForm(std::uint32_t tag, QWidget& place) {
    using Dates = DMSearchFilterDateSubDialog;
    switch (GetValueKind(tag)) {
    case ValueKind::List:
        return new DMSearchFilterListSubDialog(place);
    case ValueKind::Date:
        return new Dates(place, tag == tag::PatientBirthDate ? Dates::Kind::BirthDate : Dates::Kind::AnyDate);
    case ValueKind::Time:
        return new DMSearchFilterTimeSubDialog(place);
    default:
        return new DMSearchFilterEditSubDialog(place);
    }
}
