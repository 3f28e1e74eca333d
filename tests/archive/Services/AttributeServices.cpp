#include "archive/Archive.h"
#include "archive/Objects/AttributeChange.h"
#include "archive/Objects/QueryLevels.h"
#include "archive/Services/Exchange.h"

namespace archive {

namespace {

bool ChangeAll(Archive& archive, const std::vector<std::string>& objects, const Record& changes) {
    return archive.objects.ChangeObjects(objects, [&](DcmDataset& data) { return Apply(changes, data); });
}

// What a request tells of the patient and of where he is.
Record ReadPatient(const Record& request) {
    Record patient;
    for (const auto& [tag, value] : request.values)
        if ((tag.getGroup() == 0x0010 || tag.getGroup() == 0x0038) && tag != DCM_RETIRED_OtherPatientIDs)
            patient.values[tag] = value;
    return patient;
}

// Two requests make a patient another: the first tells the data that the patient of an ID has, the second that the
// studies of an old ID belong to the new one from now on.
void ChangePatient(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.Attributes();
    const auto id = request.Value(DCM_PatientID);
    const auto oldId = request.Value(DCM_RETIRED_OtherPatientIDs);
    if (id.empty() || id != exchange.GetRequest().instance)
        return exchange.Answer(STATUS_N_InvalidArgumentValue);

    auto objects = archive.objects.FindAll(DCM_PatientID, id);
    auto changes = ReadPatient(request);
    if (oldId.empty()) {
        archive.patients.Add(id, changes);
    } else {
        auto known =
            objects.empty() ? archive.patients.Find(id) : PatientPart(archive.objects.Find(objects[0])->attributes);
        changes.values.merge(known.values);
        objects = archive.objects.FindAll(DCM_PatientID, oldId);
        if (objects.empty())
            return exchange.Answer(STATUS_N_NoSuchSOPInstance);
    }
    exchange.Answer(ChangeAll(archive, objects, changes) ? STATUS_N_Success : STATUS_N_ProcessingFailure);
}

} // namespace

// The request names one entity by its level and key. The key of a patient comes with the level of a study.
void SetAttributes(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.Attributes();
    const auto levelName = request.Value(DCM_QueryRetrieveLevel);
    if (levelName == "PAT_IS")
        return ChangePatient(archive, exchange);
    const auto* level = FindQueryLevel(levelName);
    if (!level)
        return exchange.Answer(STATUS_N_InvalidArgumentValue);
    const bool isPatient = levelName == "STUDY" && !request.values.contains(DCM_StudyInstanceUID);
    const auto key = isPatient ? DCM_PatientID : level->key;
    const auto value = request.Value(key);
    const auto objects = archive.objects.FindAll(key, value);
    if (value.empty() || value != exchange.GetRequest().instance || objects.empty())
        return exchange.Answer(STATUS_N_NoSuchSOPInstance);

    auto changes = ChangesIn(request);
    changes.values.erase(key);
    if (changes.values.empty())
        return exchange.Answer(STATUS_N_MissingAttribute);
    exchange.Answer(ChangeAll(archive, objects, changes) ? STATUS_N_Success : STATUS_N_ProcessingFailure);
}

void DeleteImage(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.Attributes();
    const auto uid = request.Value(DCM_SOPInstanceUID);
    const auto object = archive.objects.Find(uid);
    // The series and study are told to make sure that the right image goes.
    const auto agrees = [&](const DcmTagKey& tag) {
        return request.Value(tag).empty() || request.Value(tag) == object->attributes.Value(tag);
    };
    if (!object || uid != exchange.GetRequest().instance || !agrees(DCM_SeriesInstanceUID) ||
        !agrees(DCM_StudyInstanceUID))
        return exchange.Answer(STATUS_N_NoSuchSOPInstance);
    exchange.Answer(archive.objects.Delete(uid) ? STATUS_N_Success : STATUS_N_ProcessingFailure);
}

} // namespace archive
