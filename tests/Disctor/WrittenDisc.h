#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "Platform/Settings/RegistryStore.h"
#include "Support/ServerProcess.h"

#include <gtest/gtest.h>
#include <map>

// Discs are written there: a file after "stdio:", which takes the place of a recorder. Empty: there is none.
inline void UseRecorder(const std::string& address) {
    auto& store = platform::RegistryStore::Of(platform::RegistryRoot::CurrentUser);
    const std::string key = R"(Software\Velto Hamel Lumedra\Velto Hamel Lumedra\Disctor)";
    store.CreateKey(key);
    store.Write(key, "Recorder", {.data = address});
}

// The patients of a disc with the number of their images. The folder gets its files; they are read as from any medium.
inline std::map<std::string, int> ReadDisc(const std::filesystem::path& image, const std::filesystem::path& folder) {
    std::filesystem::remove_all(folder);
    test::ServerProcess reader({"xorriso", "-osirrox", "on", "-indev", "stdio:" + image.string(), //
                                "-chmod_r", "u+w", "/", "--", "-extract", "/", folder.string(), "-rollback_end"});
    EXPECT_EQ(reader.WaitForEnd(), 0) << reader.Output();
    DMDicomDirFile medium(folder.string() + "\\", DicomService::DicomDir, "");
    medium.Connect();
    std::map<std::string, int> patients;
    std::string patient;
    for (const auto& record : medium.GetDicomDir()->GetRecords()) {
        if (record.level == level::Patient)
            patient = record.key;
        if (record.level == level::Image && std::filesystem::exists(medium.FindFile(record.fileId)))
            ++patients[patient];
    }
    return patients;
}
