// The DICOMDIR of a disc, searched from its studies down to its images, which are opened too.
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Discs/DMDicomDirFind.h"
#include "DicomDataModel/Discs/DMDicomDirGet.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <fstream>

namespace {

struct Level {
    const char* name;
    std::uint32_t uid;
};
constexpr Level levels[] = {
    {"STUDY", tag::StudyInstanceUID}, {"SERIES", tag::SeriesInstanceUID}, {"IMAGE", tag::SOPInstanceUID}};

// The first few of each level, each with what lies below it.
void Search(DMDicomDirFile& medium, std::size_t depth, const std::string& above) {
    if (depth == std::size(levels)) {
        try {
            DMDicomDirGet(medium, DicomCommandKind::GetImage).NAction(above, nullptr);
        } catch (const DMException&) {
        }
        return;
    }
    DMDataset request;
    request.SetValue(tag::QueryRetrieveLevel, levels[depth].name);
    request.SetValue(tag::PatientName, "");
    request.SetValue(levels[depth].uid, "");
    if (depth > 0)
        request.SetValue(levels[depth - 1].uid, above);
    auto found = DMDicomDirFind(medium, DicomCommandKind::Query).Query(request);
    found.resize(std::min<std::size_t>(found.size(), 4));
    for (const auto& response : found) {
        std::string uid;
        response->FindString(levels[depth].uid, uid);
        Search(medium, depth + 1, uid);
    }
}

} // namespace

// The toolkit forgets what it was reading when it stumbles over the type of a record.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdcmdata";
}
extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    SetLogThreshold(LogLevel::Audit);
    const auto folder = std::filesystem::temp_directory_path() / ("disc-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "DICOMDIR", std::ios::binary)
        .write(reinterpret_cast<const char*>(data), std::streamsize(size));
    try {
        DMDicomDirFile medium(folder.string() + "\\", DicomService::DicomDir, "");
        medium.Connect();
        Search(medium, 0, "");
    } catch (const DMException&) {
    }
    return 0;
}
