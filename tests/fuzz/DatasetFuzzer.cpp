// A data set from the network: the first byte chooses the transfer syntax. Whatever can be read is used as the program
// uses it.
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomInput.h"
#include "DicomDataModel/Network/ReceivedData.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

void Use(DMDataset& dataset) {
    std::uint32_t tag = 0;
    for (std::size_t index = 0; dataset.GetTagAt(index, tag) == DMBasicErrorCode::SUCCESS; ++index) {
        std::string text;
        double number = 0;
        std::span<const std::uint16_t> words;
        dataset.FindString(tag, text);
        dataset.FindFloat64(tag, number);
        if (dataset.FindWordArray(tag, words) == DMBasicErrorCode::SUCCESS && !words.empty())
            text += static_cast<char>(words.front() + words.back());
        DMDataset item;
        for (std::size_t i = 0; dataset.GetSequenceItem(tag, i, item) == DMBasicErrorCode::SUCCESS; ++i)
            Use(item);
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr E_TransferSyntax transferSyntaxes[] = {EXS_LittleEndianImplicit, EXS_LittleEndianExplicit,
                                                     EXS_BigEndianExplicit, EXS_DeflatedLittleEndianExplicit,
                                                     EXS_JPEG2000LosslessOnly};
    if (size == 0)
        return 0;
    auto received = std::make_unique<DcmDataset>();
    ReceivedData bytes(std::as_bytes(std::span(data + 1, size - 1)));
    if (ReadDicomDataset(bytes, transferSyntaxes[data[0] % 5], *received).bad())
        return 0;
    DMDataset dataset(std::move(received));
    Use(dataset);
    try {
        dataset.SetValue(tag::PatientComments, "Διονυσιος"); // rewrites all texts
    } catch (const DMException&) {
    }
    return 0;
}
