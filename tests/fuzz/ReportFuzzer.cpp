// A structured report, made a page of. Whatever it says must be text there, and bring no picture along.
#include "DicomDataModel/Network/DicomInput.h"
#include "DicomDataModel/Network/ReceivedData.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Reporting/DMDicomStructuredReport.h"
#include "Reporting/MammoTechReport.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (const auto report = MammoTechReport::Parse({reinterpret_cast<const char*>(data), size}))
        report->Compose();
    auto received = std::make_unique<DcmDataset>();
    ReceivedData bytes(std::as_bytes(std::span(data, size)));
    if (ReadDicomDataset(bytes, EXS_LittleEndianExplicit, *received).bad())
        return 0;
    try {
        const std::string page = DMDicomStructuredReport(DMDataset(std::move(received))).RenderHtml();
        if (page.find("<img") != page.npos)
            std::abort();
    } catch (const DMException&) {
    }
    return 0;
}
