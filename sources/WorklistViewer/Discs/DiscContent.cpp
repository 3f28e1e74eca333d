#include "WorklistViewer/Discs/DiscContent.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "DicomDataModel/DataSets/Person.h"
#include "Disctor/DiscSession.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"

#include <QByteArray>

#include <fstream>

namespace {

namespace fs = std::filesystem;

DiscPatient ReadPatient(const std::function<std::string(std::uint32_t tag)>& find) {
    const std::string name = find(tag::PatientName), id = find(tag::PatientID);
    const bool isKnown = Person(id, name, find(tag::PatientBirthDate)).IsKnown();
    return {FormatPersonName(name), id, isKnown ? "" : find(tag::StudyInstanceUID)};
}

// Archives write a name in different ways, or without the letters that they lack. Two hospitals may have given one ID.
bool IsSame(const DiscPatient& patient, const DiscPatient& archived) {
    if (patient.id.empty())
        return patient == archived;
    return patient.id == archived.id && (archived.name.empty() || DoNamesAgree(patient.name, archived.name));
}

// The child of the parent to which the image belongs, made when it is the first one.
DMDicomTreeElement& Provide(DMDicomTreeElement& parent, const DMDataset& image, std::uint32_t uidTag) {
    const std::string uid = image.FindValue(uidTag).value_or("");
    for (const auto& child : parent.GetChildren())
        if (child->GetAttributeValue(uidTag) == uid)
            return *child;
    parent.AddChild(CreateTreeElement(image, parent.GetLevel() - 1));
    parent.GetChildren().back()->SetAttributeValue(uidTag, uid);
    return *parent.GetChildren().back();
}

// Each with a patient of its own: two hospitals may have given one ID.
DMDicomTreeElement& ProvideStudy(DMWorkList& workList, const DMDataset& image) {
    const std::string uid = image.FindValue(tag::StudyInstanceUID).value_or("");
    for (auto* const study : workList.GetStudies())
        if (study->GetAttributeValue(tag::StudyInstanceUID) == uid)
            return *study;
    workList.AddChild(CreateTreeElement(image, level::Patient));
    return Provide(*workList.GetChildren().back(), image, tag::StudyInstanceUID);
}

} // namespace

std::string JoinUids(const std::string& study, const std::string& image) {
    return study + "/" + image;
}

std::string GetUids(const DMDicomTreeElement& image) {
    return JoinUids(image.GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value_or(""),
                    image.GetAttributeValue(tag::SOPInstanceUID).value_or(""));
}

std::string GetStudyUid(const std::string& uids) {
    return uids.substr(0, uids.find('/'));
}

DiscPatients FindPatients(const std::vector<DMDicomTreeElement*>& images) {
    DiscPatients patients;
    for (const DMDicomTreeElement* const image : images)
        patients.insert(ReadPatient([&](std::uint32_t tag) {
            return image->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
        }));
    return patients;
}

std::string GetNames(const DiscPatients& patients) {
    const auto describe = [&](const DiscPatient& patient) {
        if (patient.name.empty())
            return "ID " + patient.id;
        const bool hasNamesake = std::ranges::count(patients, patient.name, &DiscPatient::name) > 1;
        return patient.name + (hasNamesake && !patient.id.empty() ? " (" + patient.id + ")" : "");
    };
    std::string names;
    for (const DiscPatient& patient : patients)
        names += (names.empty() ? "" : "; ") + describe(patient);
    return names;
}

// A line for each: UIDs, "whole" or "part", the archive, and what it listed as "00080030 093425", with blanks and the
// like as "%20"
WantedImages ReadWantedImages(const DiscSession& disc) {
    WantedImages images;
    std::ifstream file(disc.GetNote());
    for (std::string line; std::getline(file, line);) {
        const auto fields = SplitString(line, '\t');
        if (fields.size() < 3)
            continue;
        ImageSource& source = images[fields[0]] = {fields[2], fields[1] == "whole"};
        for (auto field = fields.begin() + 3; field != fields.end(); ++field)
            source.listed[ParseHexTag(field->substr(0, field->find(' ')))] =
                QByteArray::fromPercentEncoding(field->substr(field->find(' ') + 1).c_str()).toStdString();
    }
    return images;
}

void NoteWantedImages(const DiscSession& disc, const WantedImages& images) {
    std::ofstream file(disc.GetNote());
    for (const auto& [uids, source] : images) {
        file << uids << '\t' << (source.isOfWholeStudy ? "whole" : "part") << '\t' << source.archive;
        for (const auto& [tag, value] : source.listed)
            file << '\t' << XmlTagName(tag) << ' '
                 << QByteArray::fromStdString(value).toPercentEncoding().toStdString();
        file << '\n';
    }
}

DiscContent::DiscContent(const DiscSession& disc, const std::stop_token& stop) : wanted(ReadWantedImages(disc)) {
    for (const fs::path& file : disc.GetDicomFiles())
        if (!stop.stop_requested())
            Add(file);
}

void DiscContent::Add(const fs::path& file) {
    std::string uid = file.string(), study;
    DiscPatient patient;
    try {
        const DMDataset image(file);
        image.GetValueString(tag::SOPInstanceUID, uid);
        image.GetValueString(tag::StudyInstanceUID, study);
        patient = ReadPatient([&](std::uint32_t tag) { return image.FindValue(tag).value_or(""); });
        auto& series = Provide(ProvideStudy(*workList, image), image, tag::SeriesInstanceUID);
        auto listed = std::make_unique<DMDicomTreeElement>(level::Image);
        listed->SetAttributeValue(tag::SOPInstanceUID, uid);
        for (const auto tag : GetCorrectableTags(level::Image, image.FindValue(tag::Modality).value_or("")))
            listed->SetAttributeValue(tag, image.FindValue(tag).value_or(""));
        series.AddChild(std::move(listed));
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
    }
    files[JoinUids(study, uid)] = file;
    patientsByStudy[study].insert(patient);
}

void DiscContent::ExpectAnew(const std::vector<DMDicomTreeElement*>& images) {
    std::set<std::string> expected;
    for (const DMDicomTreeElement* const image : images)
        expected.insert(GetUids(*image));
    for (auto* const series : workList->GetDescendants(level::Series))
        series->RemoveChildren([&](const auto& image) { return expected.contains(GetUids(image)); });
    std::set<const DMDicomTreeElement*> patients; // who each have one study
    for (auto* const study : workList->GetStudies())
        if (study->GetDescendants(level::Image).empty())
            patients.insert(study->GetParent());
    workList->RemoveChildren([&](const auto& patient) { return patients.contains(&patient); });
}

DiscPatients DiscContent::GetPatients() const {
    DiscPatients all;
    for (const auto& [study, patients] : patientsByStudy)
        all.insert(patients.begin(), patients.end());
    return all;
}

DiscPatients DiscContent::FindMixedPatients() const {
    DiscPatients mixed;
    for (const auto& [study, patients] : patientsByStudy)
        if (std::ranges::any_of(patients, [&](const auto& other) { return !IsSame(other, *patients.begin()); }))
            mixed.insert(patients.begin(), patients.end());
    return mixed;
}

ImageSource DiscContent::GetSource(const DMDicomTreeElement& study) const {
    const std::string uid = study.GetAttributeValue(tag::StudyInstanceUID).value_or("");
    const auto first = wanted.lower_bound(JoinUids(uid, ""));
    return first != wanted.end() && GetStudyUid(first->first) == uid ? first->second : ImageSource();
}

void DiscContent::TakeListedValues(DMDicomTreeElement& study) const {
    const auto take = [&](DMDicomTreeElement& element) {
        const auto images = element.GetDescendants(level::Image);
        const auto source = images.empty() ? wanted.end() : wanted.find(GetUids(*images.front()));
        if (source == wanted.end() || source->second.listed.empty())
            return;
        for (const auto tag : GetCorrectableTags(element.GetLevel(), ""))
            if (const auto value = source->second.listed.find(tag); value != source->second.listed.end())
                element.SetAttributeValue(tag, value->second);
            else
                element.RemoveAttribute(tag);
    };
    take(study);
    for (const auto& series : study.GetChildren())
        take(*series);
}

bool DiscContent::HasAnyOf(const std::string& study) const {
    const auto first = files.lower_bound(JoinUids(study, ""));
    return first != files.end() && GetStudyUid(first->first) == study;
}

WantedImages DiscContent::LeaveToNextDisc(const std::string& studyThatGoesOn) {
    WantedImages next;
    for (const auto& [image, source] : wanted)
        if (const std::string study = GetStudyUid(image); study == studyThatGoesOn || !HasAnyOf(study))
            next[image] = source;
    std::erase_if(wanted, [&](const auto& image) { return !HasAnyOf(GetStudyUid(image.first)); });
    return next;
}

bool DiscContent::HasAll(const DiscPatients& others) const {
    const DiscPatients patients = GetPatients();
    return std::ranges::all_of(others, [&](const auto& other) {
        return std::ranges::any_of(patients, [&](const auto& patient) { return IsSame(patient, other); });
    });
}

std::size_t DiscContent::CountMissing() const {
    return std::ranges::count_if(wanted, [&](const auto& image) { return !files.contains(image.first); });
}

std::string DiscContent::Describe() const {
    const auto missing = CountMissing(), all = files.size() + missing;
    if (all == 0)
        return "A CD with the viewer alone";
    return "A CD with " + (missing > 0 ? "only " + std::to_string(files.size()) + " of " : "") + std::to_string(all) +
           (all == 1 ? " image of " : " images of ") + GetNames(GetPatients());
}
