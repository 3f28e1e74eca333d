// A DICOM file, as a disc may hold it, read and written again.
#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <sys/mman.h>
#include <unistd.h>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const int file = memfd_create("file.dcm", 0);
    if (write(file, data, size) != static_cast<ssize_t>(size))
        std::abort();
    try {
        DMDataset(std::string("/proc/self/fd/") + std::to_string(file)).SaveToFile("/dev/null");
    } catch (const DMException&) {
    }
    close(file);
    return 0;
}
