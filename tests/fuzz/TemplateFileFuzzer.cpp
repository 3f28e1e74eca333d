// The outline of an orthopaedic template, in plain text.
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFileReader.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    try {
        DMOrthoTemplateFileReader("template").ReadTemplateFile({reinterpret_cast<const char*>(data), size});
    } catch (const DMException&) {
    }
    return 0;
}
