#include "archive/Archive.h"
#include "archive/Exchange.h"

namespace archive {

namespace {

// The data set must be what the command says that it is, and belong to a study and a series.
Uint16 Check(DcmDataset* data, const Request& request) {
    if (!data)
        return STATUS_STORE_Error_CannotUnderstand;
    const auto value = [&](const DcmTagKey& tag) {
        OFString text;
        data->findAndGetOFString(tag, text);
        return std::string(text.c_str());
    };
    if (value(DCM_SOPClassUID) != request.sopClass || value(DCM_SOPInstanceUID) != request.instance)
        return STATUS_STORE_Error_DataSetDoesNotMatchSOPClass;
    if (value(DCM_StudyInstanceUID).empty() || value(DCM_SeriesInstanceUID).empty())
        return STATUS_STORE_Error_CannotUnderstand;
    return STATUS_STORE_Success;
}

} // namespace

void StoreObject(Archive& archive, Exchange& exchange) {
    auto data = exchange.TakeData();
    auto status = Check(data.get(), exchange.GetRequest());
    if (status == STATUS_STORE_Success && !archive.objects.Store(std::move(data)))
        status = STATUS_STORE_Refused_OutOfResources;
    exchange.Answer(status);
}

} // namespace archive
