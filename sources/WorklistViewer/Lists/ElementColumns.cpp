#include "WorklistViewer/Lists/ElementColumns.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Texts/CutText.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"

#include <algorithm>
#include <bit>

namespace {

constexpr std::size_t longestText = 256; // with the byte at its end
constexpr const char* more = "..";

// Where it has several values, the last one that fits is whole.
std::string Shorten(std::string text) {
    constexpr std::size_t room = longestText - 3;
    if (text.size() <= longestText)
        return text;
    const auto comma = text.rfind(',', room - 2);
    text.resize(comma == text.npos ? platform::CutText(text, room).size() : comma + 1);
    return text + more;
}

// Sixteen digits, whose order as texts is that of the numbers.
std::string ToSortableText(double number) {
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    auto bits = std::bit_cast<std::uint64_t>(number + 0.0); // -0 is 0
    bits = bits & sign ? ~bits : bits | sign;
    std::string digits(16, '0');
    for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit, bits >>= 4)
        *digit = "0123456789abcdef"[bits & 15];
    return digits;
}

// In the strip of pictures that the lists have.
int GetImage(const DMDicomAttribute& attribute, const std::string& text) {
    enum { Low = 1, Medium, High, Diagnosed, NotDiagnosed };
    switch (attribute.GetTag()) {
    case tag::StudyPriorityID:
        return text == "HIGH" ? High : text == "MED" || text == "MEDIUM" ? Medium : Low;
    case tag::Diagnosed:
        return text == "Y" ? Diagnosed : NotDiagnosed;
    default:
        return -1;
    }
}

// "CT, MR": at most nine values, and no more once the text is long.
void Merge(TextStoringRvItem& cell, TextStoringRvItem value, bool isEachValueNamedOnce) {
    constexpr int mostMergedValues = 8;
    constexpr std::size_t longText = 80;
    if (!cell.text || cell.text->empty()) {
        cell = std::move(value);
        cell.image = -1; // it stands for one value
        return;
    }
    if (cell.mergedValues > mostMergedValues || value.text->empty() ||
        (isEachValueNamedOnce && cell.text->find(*value.text) != std::string::npos))
        return;
    const bool isFull = cell.mergedValues == mostMergedValues || cell.text->size() >= longText;
    cell.mergedValues = isFull ? mostMergedValues + 1 : cell.mergedValues + 1;
    cell.text = Shorten(*cell.text + (isFull ? std::string(",") + more : ", " + *value.text));
}

} // namespace

ElementColumns::ElementColumns(std::vector<std::uint32_t> columnTags) : tags(std::move(columnTags)) {
    for (int index = 0; const auto tag : tags)
        columns.insert_or_assign(tag, Column{index++, DMPACSMetaModel::GetInstance().GetTagValueRepresentation(tag)});
}

int ElementColumns::Find(std::uint32_t tag) const {
    const auto found = columns.find(tag);
    return found == columns.end() ? -1 : found->second.index;
}

TextStoringRvItem ElementColumns::FormatCell(const DMDicomAttribute& attribute,
                                             DMValueRepresentation representation) const {
    TextStoringRvItem cell;
    if (representation == DMValueRepresentation::DA) {
        cell.text = FormatDicomDate(WithoutTrailingSpaces(attribute.GetValue()));
        cell.sortText = attribute.GetValue();
    } else {
        cell.text = Shorten(attribute.GetDisplayValue());
        if (IsNumericRepresentation(representation))
            if (const auto number = ParseNumber(*cell.text))
                cell.sortText = ToSortableText(*number);
    }
    cell.image = GetImage(attribute, *cell.text);
    return cell;
}

ElementColumns::Row ElementColumns::MakeRow(const DMDicomTreeElement& element) const {
    Row row(tags.size());
    std::vector<bool> isTaken(tags.size());
    for (const auto* source = &element; source; source = source->GetParent()) {
        for (const auto& [tag, attribute] : source->GetAttributes()) {
            const auto column = columns.find(tag);
            if (column == columns.end() || isTaken[column->second.index])
                continue;
            isTaken[column->second.index] = true;
            row[column->second.index] = FormatCell(attribute, column->second.representation);
        }
    }
    if (const int dates = Find(tag::StudyDate); dates >= 0 && row[dates].sortText) // several may be of one day
        *row[dates].sortText +=
            element.GetAttributeValue(tag::StudyTime, Relatives::Ancestors, ValueForm::Stored).value_or("");
    MergeDescendants(element, isTaken, row);
    if (const int names = Find(tag::PatientName); names >= 0 && element.GetLevel() == level::Patient)
        row[names].text = Shorten(GetPatientNames(element, NamedBy::AllStudies));
    return row;
}

void ElementColumns::MergeDescendants(const DMDicomTreeElement& element, const std::vector<bool>& isTaken,
                                      Row& row) const {
    for (const auto& child : element.GetChildren()) {
        for (const auto& [tag, attribute] : child->GetAttributes()) {
            const auto column = columns.find(tag);
            if (column != columns.end() && !isTaken[column->second.index])
                Merge(row[column->second.index], FormatCell(attribute, column->second.representation),
                      tag == tag::Modality);
        }
        MergeDescendants(*child, isTaken, row);
    }
}
