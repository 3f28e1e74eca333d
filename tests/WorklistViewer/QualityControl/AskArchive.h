#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "Support/PracticeArchive.h"
#include "Support/Sandbox.h"

#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

// What the archive holds now, asked by another maker's program: the values of each answer in a line, sorted.
inline std::vector<std::string> AskArchive(const test::PracticeArchive& archive, const std::string& queryLevel,
                                           const std::vector<std::uint32_t>& keys) {
    const auto folder = test::SandboxFolder() / "answers";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    std::vector<std::string> command{
        "findscu", "-S", "-X", "-od", folder, "-aec", "ARCHIVE", "-k", "QueryRetrieveLevel=" + queryLevel};
    for (const auto key : keys) {
        char text[16];
        std::snprintf(text, sizeof text, "%04x,%04x", key >> 16, key & 0xFFFF);
        command.insert(command.end(), {"-k", text});
    }
    command.insert(command.end(), {"127.0.0.1", std::to_string(archive.Port())});
    EXPECT_EQ(test::ServerProcess(command).WaitForEnd(), 0);
    std::vector<std::string> answers;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        const DMDataset answer(file.path().string());
        std::string line, value;
        for (const auto key : keys) {
            answer.GetValueString(key, value);
            line += (line.empty() ? "" : " ") + value;
        }
        answers.push_back(line);
    }
    std::ranges::sort(answers);
    return answers;
}
