#include "Support/Sandbox.h"
#include "samples/CharacterSet.h"
#include "samples/Header.h"
#include "samples/PracticeSet.h"

#include <cstdio>
#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using samples::Encoding;

constexpr std::chrono::year_month_day today = 2024y / 3 / 11;

std::string OutputOf(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen((command + " 2>&1").c_str(), "r"), pclose);
    std::string output(1 << 20, '\0');
    output.resize(fread(output.data(), 1, output.size(), pipe.get()));
    return output;
}

std::vector<samples::PracticeStudy> SmallPracticeSet() {
    auto studies = samples::PracticeSet(today);
    for (auto& study : studies) {
        study.examination.matrix = 64;
        study.examination.images = 3;
    }
    return studies;
}

std::vector<std::uint8_t> PixelsOf(DcmDataset& dataset) {
    DcmElement* element = nullptr;
    samples::Check(dataset.findAndGetElement(DCM_PixelData, element));
    std::vector<std::uint8_t> pixels(element->getLength());
    samples::Check(element->getPartialValue(pixels.data(), 0, static_cast<Uint32>(pixels.size())));
    return pixels;
}

} // namespace

TEST(SampleStudies, PassTheValidators) {
    int number = 0;
    std::string files;
    for (const auto& study : SmallPracticeSet())
        for (const auto& make : study.make(study.examination)) {
            const std::string file = (test::SandboxFolder() / std::to_string(++number)).string();
            samples::Save(*make(), file);
            files += " " + file;
            EXPECT_THAT(OutputOf("dciodvfy " + file), Not(testing::HasSubstr("Error"))) << study.examination.patient.id;
        }
    EXPECT_THAT(OutputOf("dcentvfy" + files), Not(testing::HasSubstr("Error")));
}

TEST(SampleStudies, EncodeNamesAsTheCharacterSetAsks) {
    struct Case {
        const char* name;
        const char* characterSet;
        const char* bytes;
    };
    for (const auto& [name, characterSet, bytes] : {
             Case{"Müller^Jürgen", "ISO_IR 100", "M\xfcller^J\xfcrgen"},
             Case{"Иван", "ISO_IR 144", "\xb8\xd2\xd0\xdd"},
             Case{"خوري", "ISO_IR 192", "خوري"},
             Case{"Yamada^Tarou=山田^太郎", "\\ISO 2022 IR 87", "Yamada^Tarou=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B"},
             Case{"Hong^Gildong=洪^吉洞", "\\ISO 2022 IR 149", "Hong^Gildong=\x1b$)C\xfb\xf3^\x1b$)C\xd1\xce\xd4\xd7"},
         })
        EXPECT_EQ(samples::EncodedName(name, characterSet), bytes) << name;
    EXPECT_THROW(samples::EncodedName("Иван", "ISO_IR 100"), std::invalid_argument);
}

TEST(SampleStudies, KeepTheirPixelsWhenCompressedWithoutLoss) {
    const auto file = test::SandboxFolder() / "compressed";
    const auto back = test::SandboxFolder() / "decompressed";
    for (const auto& study : SmallPracticeSet()) {
        const auto dataset = study.make(study.examination).back()();
        const auto pixels = PixelsOf(*dataset);
        samples::Save(*dataset, file, Encoding::Jpeg2000Lossless);
        ASSERT_EQ(OutputOf("gdcmconv --raw " + file.string() + " " + back.string()), "");
        DcmFileFormat decompressed;
        samples::Check(decompressed.loadFile(back.c_str()));
        EXPECT_EQ(PixelsOf(*decompressed.getDataset()), pixels) << study.examination.patient.id;
    }
}
