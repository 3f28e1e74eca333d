#include "archive/Archive.h"
#include "archive/Objects/AttributeChange.h"
#include "archive/Objects/PrivateAttributes.h"
#include "archive/Services/Exchange.h"
#include "archive/Transcoding/Transcoding.h"

namespace archive {

// The answer carries the whole object. The workstation may name the file that it learnt from a query; it must be the
// image's.
void GetImage(Archive& archive, Exchange& exchange) {
    const auto object = archive.objects.Find(exchange.GetRequest().instance);
    const auto fileName = exchange.Attributes().Value(attribute::FileName);
    if (!object || (!fileName.empty() && fileName != object->attributes.Value(attribute::FileName)))
        return exchange.Answer(STATUS_N_NoSuchSOPInstance);
    if (object->disk != 0) {
        // A failure with a data set says that the image exists, but not in the drive.
        const Record offline{
            .values = {{DCM_SOPInstanceUID, object->Uid()}, {attribute::DiskNumber, std::to_string(object->disk)}}};
        return exchange.Answer(STATUS_N_ProcessingFailure, MakeDataset(offline).get());
    }
    const auto file = archive.objects.Load(*object);
    if (!file || !Transcode(*file->getDataset(), exchange.TransferSyntax()))
        return exchange.Answer(STATUS_N_ProcessingFailure);
    exchange.Answer(STATUS_N_Success, file->getDataset());
}

// Annotations, spatial transformations and the calibration of one image; nothing else is kept this way.
void SetImageAttributes(Archive& archive, Exchange& exchange) {
    const auto& uid = exchange.GetRequest().instance;
    const auto changes = ChangesIn(exchange.Attributes());
    if (uid != exchange.Attributes().Value(DCM_SOPInstanceUID) || !archive.objects.Find(uid))
        return exchange.Answer(STATUS_N_NoSuchSOPInstance);
    const auto isKept = [](const auto& change) {
        return change.first == attribute::Annotations || change.first == attribute::Transformations ||
               change.first == attribute::Calibration;
    };
    if (changes.values.empty() || !std::ranges::all_of(changes.values, isKept))
        return exchange.Answer(STATUS_N_NoSuchAttribute);
    const bool changed = archive.objects.ChangeObjects({uid}, [&](DcmDataset& data) { return Apply(changes, data); });
    exchange.Answer(changed ? STATUS_N_Success : STATUS_N_ProcessingFailure);
}

} // namespace archive
