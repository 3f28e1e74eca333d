// The list of orthopaedic templates. The id of each must survive as text.
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateListReader.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

struct IdChecker : DMOrthoTemplateDataVisitor {
    void Visit(const DMOrthoTemplateData& data) override {
        if (DMOrthoTemplateDataId::FromString(data.GetId().ToString()) != data.GetId())
            std::abort();
    }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const std::string file = "/dev/shm/lumedra-template-list-" + std::to_string(getpid());
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(data), std::streamsize(size));
    DMOrthoTemplateManager manager;
    DMOrthoTemplateListReader(file, manager).Read();
    IdChecker checker;
    manager.Accept(checker);
    std::filesystem::remove(file);
    return 0;
}
