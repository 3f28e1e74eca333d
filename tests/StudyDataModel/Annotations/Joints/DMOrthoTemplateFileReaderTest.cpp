#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFileReader.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateErrorCode.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// A file with this beginning and these lines.
std::string Content(const std::string& points, const std::string& polygons = "1") {
    std::string text = "Cup 52\npolygons=" + polygons + "\nrot.x=10\nrot.y=-20\n" + points + "* points\n";
    for (std::size_t end = 0; (end = text.find('\n', end)) != text.npos; end += 2)
        text.insert(end, 1, '\r');
    return text;
}

std::vector<DMOrthoPolygonData> ReadPolygons(const std::string& content) {
    return DMOrthoTemplateFileReader("cup52").ReadTemplateFile(content).polygons;
}

} // namespace

TEST(DMOrthoTemplateFileReader, ReadsNameRotationPointAndPolygons) {
    const TemplateFolder folder;
    folder.Write("Cup52", Content("0.x=120\n0.y=0\n1.x=220\n1.y=30\n[point1]\n0.x=150\n0.y=7\n", "2"));
    DMOrthoTemplateData data({"cup52", "X200", OrthoComponentType::Cup, OrthoSide::Left, OrthoImageOrientation::AP});
    data.Load();
    EXPECT_EQ(data.GetOutline().templateName, "Cup 52");
    EXPECT_EQ(data.GetOutline().rotationPoint, (POINT{10 - 120, -20})) << "moved with the polygons";
    EXPECT_THAT(data.GetOutline().polygons,
                ElementsAre(DMOrthoPolygonData{{0, 0}, {100, 30}}, DMOrthoPolygonData{{30, 7}}));
}

// Made by another program with the key and vector below.
TEST(DMOrthoTemplateFileReader, DeciphersWithTheKeyOfTheSettings) {
    constexpr const char* enciphered = "4e743d77cf11dff387b96366a0c41ebda278b4d167e18045f57448e1623228edc3764a6e4af10d9"
                                       "6d72678dc4c494022fb7b0f77462aec2c";
    DMEasyPersist::WriteString("Ortho", "Template Key", "0123456789ABCDEF", false);
    DMEasyPersist::WriteString("Ortho", "Template Vector", "fedcba9876543210", false);
    std::string content;
    for (std::string_view digits = enciphered; !digits.empty(); digits.remove_prefix(2))
        content += static_cast<char>(std::stoi(std::string(digits.substr(0, 2)), nullptr, 16));

    const TemplateFolder folder;
    folder.Write("cup52", content);
    const DMOrthoTemplateOutline outline = DMOrthoTemplateFileReader("cup52").Read();
    EXPECT_EQ(outline.templateName, "Cup 52");
    EXPECT_EQ(outline.rotationPoint, (POINT{1 - 3, 2 - 4}));
    EXPECT_EQ(DMOrthoTemplateFileReader::Decipher(content.substr(0, 13)).substr(0, 8), "Cup 52\r\n");
    EXPECT_EQ(DMOrthoTemplateFileReader::Decipher(content.substr(0, 13)).size(), 13U);

    DMEasyPersist::WriteString("Ortho", "Template Key", "", false);
    try {
        DMOrthoTemplateFileReader("cup52").Read();
        ADD_FAILURE();
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMOrthoTemplateErrorCode::INVALID_FILE);
        EXPECT_THAT(exception.GetDescription(), HasSubstr("\"Ortho/Template Key\""));
    }
}

TEST(DMOrthoTemplateFileReader, UnusualFilesAreReadAsTheyAlwaysWere) {
    EXPECT_THAT(ReadPolygons(Content("", "0")), ElementsAre());
    EXPECT_THAT(ReadPolygons(Content("[point0]\n0.x=1\n0.y=1\n1.x=9\n1.y=9\n")),
                ElementsAre(DMOrthoPolygonData{{0, 0}}));
    std::string manyPoints;
    for (int point = 0; point < 13; ++point)
        manyPoints += std::to_string(point) + ".x=" + std::to_string(point) + "\n" + std::to_string(point) + ".y=0\n";
    EXPECT_EQ(ReadPolygons(Content(manyPoints)).front().size(), 13U);
}

TEST(DMOrthoTemplateFileReader, MalformedOutlinesAreRefused) {
    const std::string point = "0.x=1\n0.y=1\n";
    const std::string cases[] = {
        "",
        "Cup 52\r\n",
        "Cup 52\r\npolygons=1\r\nrot.x=1\r\n0.x=1\r\n0.y=1\r\n",
        Content(point, "-1"),
        Content(point, "2000000000"),
        Content(""),
        Content("0.x=-1\n0.y=1\n"),
        Content("0.x=1\n1.y=1\n"),
        Content(point + "1.x=1\n1.y=1\n3.x=1\n3.y=1\n"),
        Content(point + "2.x=1\n2.y=1\n[point1]\n" + point + "1.x=1\n1.y=1\n", "2"), // the missing point is the other's
        Content(point + "[point2]\n" + point, "2"),
        Content(point + "[point1]", "2"),
        Content("0.x=2000000000\n0.y=1\n1.x=-2000000000\n1.y=1\n"),
    };
    for (const std::string& content : cases)
        try {
            ReadPolygons(content);
            ADD_FAILURE() << content;
        } catch (const DMException& exception) {
            EXPECT_EQ(exception.GetErrorCode(), DMOrthoTemplateErrorCode::INVALID_FILE) << content;
            EXPECT_THAT(exception.GetDescription(), HasSubstr("cup52"));
        }
}

TEST(DMOrthoTemplateFileReader, UnreadableFilesAreReported) {
    const TemplateFolder folder;
    try {
        DMOrthoTemplateFileReader("missing").Read();
        ADD_FAILURE();
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode().GetText(), "Could not find template file");
        EXPECT_THAT(exception.GetDescription(), testing::EndsWith("/templates/missing"));
    }
}
