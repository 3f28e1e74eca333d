#include "Disctor/DirectoryRecords.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/Person.h"

#include <dcmtk/dcmdata/dctk.h>

#include <cstdlib>
#include <map>

namespace {

DcmTagKey KeyTag(E_DirRecType type) {
    switch (type) {
    case ERT_Patient:
        return DCM_PatientID;
    case ERT_Study:
        return DCM_StudyInstanceUID;
    case ERT_Series:
        return DCM_SeriesInstanceUID;
    default:
        return DCM_SOPInstanceUID;
    }
}

// Devices write one name in different character sets.
std::string ReadPatientName(DcmItem& item) {
    return DecodeText(ValueOf(item, DCM_PatientName), ValueOf(item, DCM_SpecificCharacterSet));
}

void CopyValue(DcmItem& file, const DcmTagKey& tag, DcmItem& record) {
    if (file.findAndInsertCopyOfElement(tag, &record).bad())
        record.insertEmptyElement(tag);
}

void CopyIfPresent(DcmItem& file, const DcmTagKey& tag, DcmItem& record) {
    if (file.tagExists(tag))
        CopyValue(file, tag, record);
}

// The first of them that the file has. A directory needs a date, and an old examination must not pass for one of today.
void CopyDate(DcmItem& file, DcmItem& record) {
    for (const DcmTagKey& tag : {DCM_StudyDate, DCM_SeriesDate, DCM_AcquisitionDate, DCM_ContentDate})
        if (HasValue(file, tag)) {
            record.putAndInsertString(DCM_StudyDate, ValueOf(file, tag).c_str());
            return;
        }
    record.putAndInsertString(DCM_StudyDate, "19000101");
}

void CopyTime(DcmItem& file, DcmItem& record) {
    for (const DcmTagKey& tag : {DCM_StudyTime, DCM_SeriesTime, DCM_AcquisitionTime, DCM_ContentTime})
        if (HasValue(file, tag)) {
            record.putAndInsertString(DCM_StudyTime, ValueOf(file, tag).c_str());
            return;
        }
    record.putAndInsertString(DCM_StudyTime, "000000");
}

void CopyVerification(DcmItem& file, DcmItem& record) {
    DcmItem* observer = nullptr;
    if (ValueOf(file, DCM_VerificationFlag) == "VERIFIED" &&
        file.findAndGetSequenceItem(DCM_VerifyingObserverSequence, observer, -1).good()) // the last one
        CopyValue(*observer, DCM_VerificationDateTime, record);
}

void CopyConceptModifiers(DcmItem& file, DcmItem& record) {
    DcmSequenceOfItems* content = nullptr;
    if (file.findAndGetSequence(DCM_ContentSequence, content).bad())
        return;
    for (auto* object = content->nextInContainer(nullptr); object; object = content->nextInContainer(object)) {
        auto& item = dynamic_cast<DcmItem&>(*object);
        if (ValueOf(item, DCM_RelationshipType) == "HAS CONCEPT MOD")
            record.insertSequenceItem(DCM_ContentSequence, new DcmItem(item));
    }
}

void FillRecord(DcmItem& record, E_DirRecType type, DcmItem& file, const RecordKind& kind) {
    CopyIfPresent(file, DCM_SpecificCharacterSet, record);
    switch (type) {
    case ERT_Patient:
        CopyValue(file, DCM_PatientID, record);
        CopyValue(file, DCM_PatientName, record);
        CopyIfPresent(file, DCM_PatientBirthDate, record); // tells apart who shares an ID
        break;
    case ERT_Study:
        CopyDate(file, record);
        CopyTime(file, record);
        for (const DcmTagKey& tag : {DCM_StudyDescription, DCM_StudyInstanceUID, DCM_StudyID, DCM_AccessionNumber})
            CopyValue(file, tag, record);
        break;
    case ERT_Series:
        for (const DcmTagKey& tag : {DCM_Modality, DCM_SeriesInstanceUID, DCM_SeriesNumber})
            CopyValue(file, tag, record);
        CopyIfPresent(file, DCM_SeriesDescription, record);
        break;
    default:
        for (const DcmTagKey& tag : kind.values)
            CopyValue(file, tag, record);
        for (const DcmTagKey& tag : kind.valuesIfPresent)
            CopyIfPresent(file, tag, record);
    }
    if (type == ERT_SRDocument)
        CopyVerification(file, record);
    if (type == ERT_SRDocument || type == ERT_KeyObjectDoc)
        CopyConceptModifiers(file, record);
}

// Patients and studies stay in the order of their first files.
long ReadOrder(DcmItem& file, E_DirRecType type, const RecordKind& kind) {
    if (type == ERT_Patient || type == ERT_Study)
        return 0;
    return std::strtol(ValueOf(file, type == ERT_Series ? DCM_SeriesNumber : kind.number).c_str(), nullptr, 10);
}

void Invent(DcmItem& record, const DcmTagKey& tag, const std::string& value, unsigned long& counter) {
    if (HasValue(record, tag))
        return;
    record.putAndInsertString(tag, value.c_str());
    ++counter;
}

} // namespace

bool DirectoryRecords::AppendFileRecord(DicomFile& file) {
    Node* record = &root;
    for (const E_DirRecType type : {ERT_Patient, ERT_Study, ERT_Series, file.kind->type})
        if (record)
            record = IncludeRecord(*record, type, file);
    return record;
}

DirectoryRecords::Node* DirectoryRecords::FindRecord(const Node& parent, E_DirRecType type, DcmItem& dataset,
                                                     const std::string& key) {
    const auto isIt = [&](const std::unique_ptr<Node>& node) {
        if (node->type != type)
            return false;
        return type == ERT_Patient ? IsPatientOf(*node, dataset) : !key.empty() && node->key == key;
    };
    const auto found = std::ranges::find_if(parent.children, isIt);
    return found == parent.children.end() ? nullptr : found->get();
}

// Whoever reads the disc takes the name from here: a study with another one gets a record of its own, though it may be
// the same person's. Without an ID only the study tells whose the file is.
bool DirectoryRecords::IsPatientOf(const Node& patient, DcmItem& file) {
    const bool hasName = ReadPatientName(*patient.record) == ReadPatientName(file);
    const bool hasBirthDate = ValueOf(*patient.record, DCM_PatientBirthDate) == ValueOf(file, DCM_PatientBirthDate);
    const bool hasStudy = FindRecord(patient, ERT_Study, file, ValueOf(file, DCM_StudyInstanceUID));
    const auto identify = [](DcmItem& item) {
        return Person(ValueOf(item, DCM_PatientID), ReadPatientName(item), ValueOf(item, DCM_PatientBirthDate));
    };
    if (!HasValue(file, DCM_PatientID))
        return hasStudy && hasName;
    return identify(*patient.record).IsSameAs(identify(file)) && (hasStudy || (hasName && hasBirthDate));
}

DirectoryRecords::Node* DirectoryRecords::IncludeRecord(Node& parent, E_DirRecType type, DicomFile& file) {
    DcmItem& dataset = *file.content.getDataset();
    const std::string key = ValueOf(dataset, KeyTag(type));
    if (Node* const known = FindRecord(parent, type, dataset, key))
        return known;

    const char* const fileId = type == file.kind->type ? file.id.c_str() : nullptr;
    auto record = std::make_unique<DcmDirectoryRecord>(type, fileId, file.path.c_str(), &file.content);
    if (record->error().bad())
        return nullptr;
    FillRecord(*record, type, dataset, *file.kind);

    const long order = ReadOrder(dataset, type, *file.kind);
    const auto place = std::ranges::find_if(parent.children, [&](const auto& node) { return node->order > order; });
    const auto index = static_cast<unsigned long>(place - parent.children.begin());
    const bool isLast = place == parent.children.end();
    if (parent.record->insertSub(record.get(), isLast ? DCM_EndOfListIndex : index, !isLast).bad())
        return nullptr;
    auto node = std::make_unique<Node>(Node{record.release(), type, key, order, file.kind});
    return parent.children.insert(place, std::move(node))->get();
}

void DirectoryRecords::FillMissingPatientIds() {
    static unsigned long counter = 0; // goes on from disc to disc
    for (const auto& patient : root.children) {
        Invent(*patient->record, DCM_PatientID, ComposeInventedId("DCMTKPAT", counter), counter);
        FillMissingStudyIds(*patient);
    }
}

void DirectoryRecords::FillMissingStudyIds(const Node& patient) {
    static unsigned long counter = 0;
    for (const auto& study : patient.children) {
        Invent(*study->record, DCM_StudyID, ComposeInventedId("VELTO", counter), counter);
        FillMissingSeriesNumbers(*study);
    }
}

void DirectoryRecords::FillMissingSeriesNumbers(const Node& study) {
    unsigned long counter = 0;
    for (const auto& series : study.children) {
        Invent(*series->record, DCM_SeriesNumber, std::to_string(counter), counter);
        FillMissingLeafNumbers(*series);
    }
}

void DirectoryRecords::FillMissingLeafNumbers(const Node& series) {
    std::map<E_DirRecType, unsigned long> counters;
    for (const auto& leaf : series.children) {
        if (!leaf->kind->isNumberInvented)
            continue;
        // Both kinds of look-up tables are counted together.
        const E_DirRecType counted = leaf->type == ERT_VoiLut ? ERT_ModalityLut : leaf->type;
        unsigned long& counter = counters.try_emplace(counted, 1).first->second;
        Invent(*leaf->record, leaf->kind->number, std::to_string(counter), counter);
    }
}

std::string ToDicomFileId(const std::string& path) {
    std::string id;
    for (const char letter : path) {
        if (letter >= 'a' && letter <= 'z')
            id += static_cast<char>(letter - 'a' + 'A');
        else if ((letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') || letter == '_' ||
                 letter == '\\')
            id += letter;
    }
    return id;
}

std::string ComposeInventedId(const std::string& prefix, unsigned long counter) {
    const std::string digits = std::to_string(counter);
    return prefix.substr(0, 10) + std::string(digits.size() < 6 ? 6 - digits.size() : 0, '0') + digits;
}
