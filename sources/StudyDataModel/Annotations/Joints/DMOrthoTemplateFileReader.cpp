#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFileReader.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/System/NativePath.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateErrorCode.h"

#include <QFile>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>

// Template files are enciphered with DES, which the library calls outdated.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/des.h>

namespace {

constexpr std::string_view lineEnd = "\r\n";

// Eight bytes of the cipher: a text of 16 hexadecimal digits in the settings of the machine.
void ReadCipherSetting(Setting setting, DES_cblock& bytes) {
    const std::string digits = ReadText(setting);
    std::uint64_t number = 0;
    const auto end = digits.data() + digits.size();
    if (digits.size() != 16 || std::from_chars(digits.data(), end, number, 16).ptr != end)
        LogTrace(LogLevel::Error,
                 std::string("The setting ") + GetDefinition(setting).name + " is not 16 hexadecimal digits.\n");
    for (int index = 0; index < 8; ++index)
        bytes[index] = static_cast<BYTE>(number >> (56 - 8 * index));
}

// Walks through the plain text of a template file, whose lines end in CR LF:
//
//     Name
//     polygons=2
//     rot.x=10      the point of rotation, unless both are 0
//     rot.y=20
//     0.x=0         the points of the first polygon, numbered from 0
//     0.y=5
//     [point1]      the next polygon
//     0.x=7
//     ...
class TemplateText {
public:
    TemplateText(std::string content, const std::string& filePath) : text(std::move(content)), path(filePath) {}

    DMOrthoTemplateOutline ReadOutline() {
        DMOrthoTemplateOutline outline;
        outline.templateName = ReadLine();
        const int count = ReadNumberAfter("polygons=");
        Require(count >= 0);
        const POINT rotationPoint{TakeRotationCoordinate("rot.x="), TakeRotationCoordinate("rot.y=")};
        if (rotationPoint != POINT() && IsInRange(rotationPoint.x) && IsInRange(rotationPoint.y))
            outline.rotationPoint = rotationPoint;
        for (int number = 0; number < count; ++number) {
            if (number > 0)
                ReadHeader(number);
            outline.polygons.push_back(ReadPolygon());
        }
        return outline;
    }

private:
    static bool IsInRange(int coordinate) {
        constexpr int greatest = 1'000'000; // ten metres
        return coordinate >= -greatest && coordinate <= greatest;
    }

    void Require(bool isValid) const {
        if (!isValid)
            throw DMException(DMOrthoTemplateErrorCode::INVALID_FILE, path);
    }

    void MoveBehind(std::string_view mark) {
        const auto found = text.find(mark, position);
        Require(found != text.npos);
        position = found + mark.size();
    }

    std::string ReadLine() {
        const auto end = std::min(text.find(lineEnd, position), text.size());
        std::string line = text.substr(position, end - position);
        position = std::min(end + lineEnd.size(), text.size());
        return line;
    }

    int ReadNumberAfter(std::string_view mark) {
        MoveBehind(mark);
        return LeadingInteger(ReadLine());
    }

    // Wherever its line stands, it is taken out so that nobody takes it for a point.
    int TakeRotationCoordinate(std::string_view mark) {
        const auto positionBefore = std::exchange(position, text.find(mark, position));
        Require(position != text.npos);
        const auto begin = position;
        const int coordinate = ReadNumberAfter(mark);
        text.erase(begin, position - begin);
        position = positionBefore;
        return coordinate;
    }

    void ReadHeader(int number) {
        MoveBehind("[point");
        Require(LeadingInteger(std::string_view(text).substr(position)) == number);
        MoveBehind("]\r\n");
    }

    DMOrthoPolygonData ReadPolygon() {
        const auto nextHeader = text.find("[point", position);
        DMOrthoPolygonData polygon;
        do {
            const std::string number = std::to_string(polygon.size());
            polygon.push_back({ReadCoordinate(number + ".x="), ReadCoordinate(number + ".y=")});
            Require(polygon.size() == 1 || position <= nextHeader); // else a number is missing here
        } while (text.find(".x=", position) < nextHeader);
        return polygon;
    }

    int ReadCoordinate(const std::string& mark) {
        constexpr int missing = -1;
        do
            MoveBehind(mark);
        while (std::isdigit(static_cast<unsigned char>(text[position - mark.size() - 1]))); // "12.x=" is not "2.x="
        const int coordinate = LeadingInteger(ReadLine());
        Require(coordinate != missing && IsInRange(coordinate));
        return coordinate;
    }

    std::string text;
    const std::string& path;
    std::size_t position = 0;
};

void MoveToOrigin(DMOrthoTemplateOutline& outline) {
    auto& polygons = outline.polygons;
    if (polygons.empty())
        return;
    POINT least = polygons.front().front();
    for (const auto& polygon : polygons)
        for (const POINT& point : polygon)
            least = {std::min(least.x, point.x), std::min(least.y, point.y)};
    for (auto& polygon : polygons)
        for (POINT& point : polygon)
            point = {point.x - least.x, point.y - least.y};
    if (auto& point = outline.rotationPoint)
        point = POINT{point->x - least.x, point->y - least.y};
}

} // namespace

const std::string& GetTemplateDirectory() {
    static const std::string directory = ReadText(Setting::TemplateFolder);
    return directory;
}

DMOrthoTemplateFileReader::DMOrthoTemplateFileReader(const std::string& fileName)
    : path(platform::NativePath(GetTemplateDirectory() + "\\" + fileName)) {}

DMOrthoTemplateOutline DMOrthoTemplateFileReader::Read() const {
    std::string content = ReadFile();
    if (!IsEnciphered(content))
        return ReadTemplateFile(std::move(content));
    try {
        return ReadTemplateFile(Decipher(std::move(content)));
    } catch (const DMException& exception) {
        throw DMException(
            exception.GetErrorCode(),
            exception.GetDescription() +
                "\n\nIt is enciphered, perhaps with another key than this workstation has. An administrator "
                "can enter that with lumedra-settings, as \"Ortho/Template Key\" and \"Ortho/Template "
                "Vector\".");
    }
}

std::string DMOrthoTemplateFileReader::ReadFile() const {
    QFile file(QString::fromStdString(path));
    if (!file.open(QFile::ReadOnly))
        throw DMException(DMOrthoTemplateErrorCode::FILE_NOT_FOUND, path);
    const QByteArray content = file.readAll();
    if (file.error() != QFile::NoError)
        throw DMException(DMOrthoTemplateErrorCode::FILE_UNREADABLE, path);
    return content.toStdString();
}

std::string DMOrthoTemplateFileReader::Decipher(std::string content) {
    DES_cblock key, vector;
    ReadCipherSetting(Setting::TemplateCipherKey, key);
    ReadCipherSetting(Setting::TemplateCipherVector, vector);
    DES_key_schedule schedule;
    DES_set_key_unchecked(&key, &schedule);

    const std::size_t length = content.size();
    content.resize((length + 7) / 8 * 8, ' '); // whole blocks
    const auto bytes = reinterpret_cast<BYTE*>(content.data());
    DES_ncbc_encrypt(bytes, bytes, std::ssize(content), &schedule, &vector, DES_DECRYPT);
    content.resize(length);
    return content;
}

DMOrthoTemplateOutline DMOrthoTemplateFileReader::ReadTemplateFile(std::string text) const {
    DMOrthoTemplateOutline outline = TemplateText(std::move(text), path).ReadOutline();
    MoveToOrigin(outline);
    return outline;
}
