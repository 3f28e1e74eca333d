#include "Integration/Volumes/DMVoxar.h"

#include "Integration/Volumes/FindProgram.h"
#include "Integration/Volumes/LentFolder.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/NativePath.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

std::vector<std::string> GetFileNames(std::size_t count) {
    std::vector<std::string> names;
    while (names.size() < count)
        names.push_back(DMLumedraWorkflow::GetFileName(names.size()));
    return names;
}

} // namespace

void DMVoxar::ShowImages(const std::vector<DMImage*>& images) {
    if (images.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "No images to 3D-view.\n");
    ReadSettings();
    LentFolder folder(platform::NativePath(configuration.temporaryDirectory), GetFileNames(images.size()));
    if (!DMLumedraWorkflow::CopyImagesToDirectory({images.begin(), images.end()}, folder.GetPath()))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The images could not be copied to the configured temp dir.\n"
                          "Please check the available diskspace and \nthe write permissions.\n");
    if (!folder.LendTo(configuration.executable, {"/var=" + folder.GetPath().string(), "/autovolume"}))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The Voxar application could not be started.\n");
}

void DMVoxar::ReadSettings() {
    DMVoxarSetting(configuration).Load();
    if (configuration.executable.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The Voxar executable is not found.\nPlease configure its location.\n");
    if (configuration.temporaryDirectory.empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "No temporary directory is not configured.\nPlease configure the temporary directory.\n");
    const auto program = FindProgram(configuration.executable);
    if (!program)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The Voxar application is not found where it is configured to be.\n");
    configuration.executable = *program;
}
