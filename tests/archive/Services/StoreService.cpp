#include "archive/Archive.h"
#include "archive/Objects/AttributeChange.h"
#include "archive/Services/Exchange.h"

namespace archive {

namespace {

std::string ValueOf(DcmDataset& data, const DcmTagKey& tag) {
    OFString text;
    data.findAndGetOFString(tag, text);
    return text.c_str();
}

// The data set must be what the command says that it is, and belong to a study and a series.
Uint16 Check(DcmDataset* data, const Request& request) {
    if (!data)
        return STATUS_STORE_Error_CannotUnderstand;
    const auto value = [&](const DcmTagKey& tag) { return ValueOf(*data, tag); };
    if (value(DCM_SOPClassUID) != request.sopClass || value(DCM_SOPInstanceUID) != request.instance)
        return STATUS_STORE_Error_DataSetDoesNotMatchSOPClass;
    if (value(DCM_StudyInstanceUID).empty() || value(DCM_SeriesInstanceUID).empty())
        return STATUS_STORE_Error_CannotUnderstand;
    return STATUS_STORE_Success;
}

// An emergency may have got his ID while his images are still coming: without one they belong to him all the same.
void CompletePatientId(DcmDataset& image, const ObjectStore& objects) {
    if (!ValueOf(image, DCM_PatientID).empty())
        return;
    for (const auto& uid : objects.FindAll(DCM_StudyInstanceUID, ValueOf(image, DCM_StudyInstanceUID)))
        if (const auto known = objects.Find(uid); known && !known->attributes.Value(DCM_PatientID).empty()) {
            Apply({.values = {{DCM_PatientID, known->attributes.Value(DCM_PatientID)}}}, image);
            return;
        }
}

} // namespace

void StoreObject(Archive& archive, Exchange& exchange) {
    auto data = exchange.TakeData();
    auto status = Check(data.get(), exchange.GetRequest());
    if (status == STATUS_STORE_Success)
        CompletePatientId(*data, archive.objects);
    if (status == STATUS_STORE_Success && !archive.objects.Store(std::move(data)))
        status = STATUS_STORE_Refused_OutOfResources;
    exchange.Answer(status);
}

} // namespace archive
