#include "LumedraDataModel/Operations/NotedStudy.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraDataModel/Operations/NotedArchive.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/Workflows/ImageChanges.h"

namespace {

// The names of the fields. Those that end with a blank are followed by an ID or a tag.
namespace field {
constexpr const char* characterSet = "Character Set";
constexpr const char* otherPatient = "Other Patient ";
constexpr const char* series = "Series ";
constexpr const char* known = "Corrected "; // by the user himself, or as he has read it
} // namespace field

const std::string wantedSeries = "Wanted " + XmlTagName(tag::SeriesInstanceUID);

constexpr std::uint32_t studyTags[] = {tag::PatientID, tag::PatientName, tag::StudyInstanceUID};

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

std::string ListImages(const DMDicomTreeElement& series, const std::set<std::string>& except = {}) {
    std::string text = GetValue(series, tag::Modality);
    for (const auto& image : series.GetChildren())
        if (const std::string uid = GetValue(*image, tag::SOPInstanceUID); !except.contains(uid))
            text += '\\' + uid;
    return text;
}

std::unique_ptr<DMDicomTreeElement> ReadSeries(const std::string& uid, const std::string& modalityAndImages) {
    auto series = std::make_unique<DMDicomTreeElement>(level::Series);
    series->SetAttributeValue(tag::SeriesInstanceUID, uid);
    const auto values = SplitString(modalityAndImages, '\\');
    series->SetAttributeValue(tag::Modality, values.front());
    for (auto value = values.begin() + 1; value != values.end(); ++value) {
        auto image = std::make_unique<DMDicomTreeElement>(level::Image);
        image->SetAttributeValue(tag::SOPInstanceUID, *value);
        series->AddChild(std::move(image));
    }
    return series;
}

DiskNote::Fields NoteWithoutImages(const DMDicomTreeElement& study, const DMPACSProfile& profile) {
    DiskNote::Fields fields = NoteArchive(*profile.GetArchiveLocation());
    for (const auto tag : studyTags)
        fields[XmlTagName(tag)] = GetValue(study, tag, Relatives::Ancestors);
    fields[field::characterSet] = study.FindMissingCharacterSet();
    for (const auto& [id, name] : study.GetOtherPatients())
        fields[field::otherPatient + id] = name;
    return fields;
}

std::string GetUid(const DMDicomTreeElement& element) {
    return GetValue(element, DMPACSMetaModel::GetUniqueKeyTag(element.GetLevel()));
}

std::string NameKnownValue(const DMDicomTreeElement& element, std::uint32_t tag) {
    return field::known + XmlTagName(tag) + GetUid(element);
}

// The element itself, or one below it
DMDicomTreeElement* Find(DMDicomTreeElement& element, const std::string& uid) {
    if (GetUid(element) == uid)
        return &element;
    for (const auto& child : element.GetChildren())
        if (auto* const found = Find(*child, uid))
            return found;
    return nullptr;
}

// Gives each the rest of its name and its value.
template <class Use>
void ForEachField(const DiskNote& note, std::string_view beginning, const Use& use) {
    for (const auto& [name, value] : note.GetFields())
        if (name.starts_with(beginning))
            use(name.substr(beginning.size()), value);
}

} // namespace

DiskNote::Fields NoteStudy(const DMDicomTreeElement& study, const DMPACSProfile& profile) {
    DiskNote::Fields fields = NoteWithoutImages(study, profile);
    for (const auto& series : study.GetChildren())
        fields[field::series + GetValue(*series, tag::SeriesInstanceUID)] = ListImages(*series);
    return fields;
}

void NoteKnownValues(DiskNote::Fields& notedStudy, const DMDicomTreeElement& element) {
    for (const auto& [tag, value] : GetCorrectableValues(element))
        notedStudy[NameKnownValue(element, tag)] = value;
    for (const auto& child : element.GetChildren())
        NoteKnownValues(notedStudy, *child);
}

DiskNote::Fields NoteFormerStudy(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile,
                                 const std::optional<DiskNote>& earlier) {
    std::map<std::string, std::set<std::string>> leaving; // by their series
    if (earlier)
        for (const std::string& uid : ReadWantedSeries(*earlier))
            leaving[uid];
    for (const auto* const image : images)
        leaving[GetValue(*image, tag::SeriesInstanceUID, Relatives::Ancestors)].insert(
            GetValue(*image, tag::SOPInstanceUID));
    const DMDicomTreeElement& study = *images.front()->GetAncestor(level::Study);
    DiskNote::Fields fields = NoteWithoutImages(study, profile);
    bool staysAny = false;
    for (const auto& series : study.GetChildren()) {
        const std::string uid = GetValue(*series, tag::SeriesInstanceUID);
        const auto found = leaving.find(uid);
        const bool stays = found == leaving.end() || found->second.size() < series->GetChildren().size();
        if (stays && found != leaving.end())
            fields[field::series + uid] = ListImages(*series, found->second);
        staysAny |= stays;
    }
    if (staysAny)
        for (auto& wanted = fields[wantedSeries]; const auto& series : leaving)
            wanted += (wanted.empty() ? "" : "\\") + series.first;
    return fields;
}

DiskNote::Fields NoteNewPlace(const DiskNote& study, const NewPlace& place) {
    DiskNote::Fields fields = study.GetFields();
    std::erase_if(fields, [](const auto& each) {
        const std::string& name = each.first;
        return name.starts_with(field::series) || name.starts_with(field::known) ||
               name.starts_with(field::otherPatient);
    });
    fields[XmlTagName(tag::StudyInstanceUID)] = place.study;
    fields[XmlTagName(tag::PatientID)] = place.patientId;
    fields[XmlTagName(tag::PatientName)] = place.patientName;
    for (const auto& [uid, series] : place.series) {
        std::string& text = fields[field::series + uid] = series.modality;
        for (const std::string& image : series.images)
            text += '\\' + image;
    }
    return fields;
}

DiskNote::Fields NoteOwner(const DMDicomTreeElement& study, const DMPACSProfile& profile) {
    DiskNote::Fields fields = NoteWithoutImages(study, profile);
    fields[wantedSeries] = "none";
    return fields;
}

void NoteCorrections(DiskNote::Fields& ownedStudy, const DMDicomTreeElement& element,
                     const DMDicomAttributesContainer& newValues) {
    for (const auto tag :
         GetCorrectableTags(element.GetLevel(), GetValue(element, tag::Modality, Relatives::Ancestors)))
        if (const auto* const value = newValues.FindAttribute(tag)) {
            ownedStudy[NameKnownValue(element, tag)] = value->GetValue();
            if (element.GetLevel() == level::Study)
                continue;
            const auto& series = element.GetLevel() == level::Series ? element : *element.GetParent();
            ownedStudy[field::series + GetValue(series, tag::SeriesInstanceUID)] = ListImages(series);
        }
}

bool StaysAny(const DiskNote::Fields& formerStudy) {
    return formerStudy.contains(wantedSeries);
}

std::set<std::string> ReadNotedImages(const DiskNote& note) {
    std::set<std::string> images;
    ForEachField(note, field::series, [&](const auto&, const auto& modalityAndImages) {
        const auto values = SplitString(modalityAndImages, '\\');
        images.insert(values.begin() + 1, values.end());
    });
    return images;
}

std::unique_ptr<DMDicomTreeElement> ReadNotedStudy(const DiskNote& note) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    study->SetCharacterSet("");
    study->ReadTextsAnew(note.Get(field::characterSet)); // there are none yet: these are right
    for (const auto tag : studyTags)
        study->SetAttributeValue(tag, note.Get(XmlTagName(tag)));
    DMDicomTreeElement::PatientNames others;
    ForEachField(note, field::otherPatient, [&](const auto& id, const auto& name) { others[id] = name; });
    study->SetOtherPatients(std::move(others));
    ForEachField(note, field::series,
                 [&](const auto& uid, const auto& value) { study->AddChild(ReadSeries(uid, value)); });
    constexpr std::size_t tagLength = 8;
    ForEachField(note, field::known, [&](const std::string& tagAndUid, const auto& value) {
        if (auto* const element = Find(*study, tagAndUid.substr(tagLength)))
            element->SetAttributeValue(ParseHexTag(tagAndUid.substr(0, tagLength)), value);
    });
    auto patient = std::make_unique<DMDicomTreeElement>(level::Patient);
    patient->AddChild(std::move(study));
    return patient;
}

std::set<std::string> ReadWantedSeries(const DiskNote& note) {
    const auto wanted = note.GetFields().find(wantedSeries);
    if (wanted == note.GetFields().end())
        return {};
    const auto uids = SplitString(wanted->second, '\\');
    return {uids.begin(), uids.end()};
}
