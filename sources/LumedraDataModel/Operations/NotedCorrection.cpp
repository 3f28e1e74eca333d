#include "LumedraDataModel/Operations/NotedCorrection.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraDataModel/Operations/NotedStudy.h"
#include "StudyDataModel/Workflows/ImageChanges.h"

namespace {

const std::string formerPatient = "Former Patient"; // as the device names him

} // namespace

DiskNote::Fields NoteNewPatient(const DMDicomTreeElement& study, const DMPACSProfile& profile,
                                const DMDicomAttributesContainer& newValues) {
    auto fields = NoteOwner(study, profile);
    fields[formerPatient] = FormatOwner(fields);
    for (const auto tag : {tag::PatientName, tag::PatientID})
        if (const auto* const corrected = newValues.FindAttribute(tag))
            fields[XmlTagName(tag)] = corrected->GetValue();
    return fields;
}

DiskNote::Fields NoteCorrected(const DMDicomTreeElement& element, const DMPACSProfile& profile,
                               const DMDicomAttributesContainer& newValues) {
    const auto& study = element.GetLevel() == level::Study ? element : *element.GetAncestor(level::Study);
    auto fields = NoteOwner(study, profile);
    const auto fieldsOfOwner = fields.size();
    NoteCorrections(fields, element, newValues);
    if (fields.size() == fieldsOfOwner)
        return {};
    fields[formerPatient] = FormatOwner(fields);
    return fields;
}

void AddEarlierCorrection(DiskNote::Fields& fields, const DiskNote& earlier) {
    auto known = earlier.GetFields();
    fields[formerPatient] = known[formerPatient];
    fields.merge(known);
}

bool IsCorrection(const DiskNote& note) {
    return note.GetFields().contains(formerPatient);
}

std::string FormatOwner(const DiskNote::Fields& study) {
    return FormatPatient(study.at(XmlTagName(tag::PatientName)), study.at(XmlTagName(tag::PatientID)));
}

std::string DescribeLostCorrections(const DiskNote& note, const ImageChanges& changes) {
    std::string lost;
    if (changes.patient && changes.patient->present == note.Get(formerPatient))
        lost += "\nYou gave it to " + changes.patient->former;
    for (const std::string& correction : changes.corrections)
        lost += "\n" + correction;
    return lost;
}
