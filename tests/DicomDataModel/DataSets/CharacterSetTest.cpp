#include "DicomDataModel/DataSets/CharacterSet.h"

#include <gtest/gtest.h>

namespace {

struct Name {
    const char* characterSet;
    std::string bytes;
    std::string utf8;
};

// Names as the standard and real archives write them.
const Name names[] = {
    {"", "Adams^John", "Adams^John"},
    {"ISO_IR 100", "Buc^J\xe9r\xf4me", "Buc^Jérôme"},
    {"ISO_IR 101", "Wa\xb3\xeasa", "Wałęsa"},
    {"ISO_IR 144",
     "\xbb\xee\xda"
     "ce\xdc\xd1yp\xd3",
     "Люкceмбypг"},
    {"ISO_IR 127", "\xe2\xc8\xc7\xe6\xea^\xe4\xe6\xd2\xc7\xd1", "قباني^لنزار"},
    {"ISO_IR 126", "\xc4\xe9\xef\xed\xf5\xf3\xe9\xef\xf2", "Διονυσιος"},
    {"ISO_IR 138", "\xf9\xf8\xe5\xef^\xe3\xe1\xe5\xf8\xe4", "שרון^דבורה"},
    {"ISO_IR 148",
     "\xc7"
     "avu\xfeo\xf0lu",
     "Çavuşoğlu"},
    {"ISO_IR 166", "\xca\xc1\xaa\xd2\xc2", "สมชาย"},
    {"ISO_IR 13", "\xd4\xcf\xc0\xde^\xc0\xdb\xb3", "ﾔﾏﾀﾞ^ﾀﾛｳ"},
    {"ISO_IR 192", "Wang^XiaoDong=王^小東", "Wang^XiaoDong=王^小東"},
    {"GB18030", "Wang^XiaoDong=\xcd\xf5^\xd0\xa1\xb6\xab", "Wang^XiaoDong=王^小东"},
    {"GB18030", "\x81\x5c\\A", "乗\\A"}, // the second byte of the letter looks like a separator
    {"\\ISO 2022 IR 87", "Yamada^Tarou=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B", "Yamada^Tarou=山田^太郎"},
    {"ISO 2022 IR 13\\ISO 2022 IR 87", "\xd4\xcf\xc0\xde^\xc0\xdb\xb3=\x1b$B;3ED\x1b(J^\x1b$BB@O:\x1b(J",
     "ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎"},
    {"\\ISO 2022 IR 149",
     "Hong^Gildong=\x1b$)C\xfb\xf3^\x1b$)C\xd1\xce\xd4\xd7=\x1b$)C\xc8\xab^\x1b$)C\xb1\xe6\xb5\xbf",
     "Hong^Gildong=洪^吉洞=홍^길동"},
    {"\\ISO 2022 IR 58", "Zhang^XiaoDong=\x1b$)A\xd5\xc5^\x1b$)A\xd0\xa1\xb6\xab", "Zhang^XiaoDong=张^小东"},
    // Behind a delimiter the first set is in force again.
    {"ISO 2022 IR 100\\ISO 2022 IR 126", "M\xfcller^\x1b-F\xc4\xe9^J\xfcrgen", "Müller^Δι^Jürgen"},
};

// Declarations that lie about the text, or are missing.
const Name mislabelled[] = {
    {"", "M\xfcller", "Müller"},
    {"", "Müller", "Müller"},
    {"ISO_IR 100", "Müller", "Müller"},
    {"ISO_IR 192", "M\xfcller", "Müller"},
    {"ISO_IR100", "M\xfcller", "Müller"},
    {"Latin alphabet", "M\xfcller", "Müller"},
    {"\\ISO 2022 IR 87", "M\xfcller", "Müller"},
};

} // namespace

TEST(CharacterSet, DecodesNamesInEverySet) {
    for (const auto& [characterSet, bytes, utf8] : names)
        EXPECT_EQ(DecodeText(bytes, characterSet), utf8) << characterSet;
}

TEST(CharacterSet, ReadsMislabelledTextAsUtf8OrLatin1) {
    for (const auto& [characterSet, bytes, utf8] : mislabelled)
        EXPECT_EQ(DecodeText(bytes, characterSet), utf8) << characterSet;
}

TEST(CharacterSet, WritesWhatItCanReadBackOrRefuses) {
    for (const auto& set : names)
        for (const auto& text : names) {
            const auto bytes = EncodeText(text.utf8, set.characterSet);
            EXPECT_TRUE(!bytes || DecodeText(*bytes, set.characterSet) == text.utf8) << set.characterSet << text.utf8;
        }

    EXPECT_EQ(EncodeText("Buc^Jérôme", "ISO_IR 100"), "Buc^J\xe9r\xf4me");
    EXPECT_EQ(EncodeText("Διονυσιος", "ISO_IR 100"), std::nullopt);
    EXPECT_EQ(EncodeText("Jérôme", ""), std::nullopt);
    EXPECT_EQ(EncodeText("J\xe9r\xf4me", "ISO_IR 192"), std::nullopt); // no UTF-8 at all
}
