#include "LumedraInfrastructure/Settings/DMEasyPersist.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <numbers>
#include <vector>

// Template files are enciphered with DES, which the library calls outdated.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/des.h>

namespace {

// In millimetres, x to the outer side of a left leg or, from the side, to the front; y downwards
struct Place {
    double x, y;
};
using Outline = std::vector<Place>;

Outline Arc(Place centre, double radius, double fromDegrees, double toDegrees) {
    Outline arc;
    constexpr int steps = 40;
    for (int step = 0; step <= steps; ++step) {
        const double angle = (fromDegrees + (toDegrees - fromDegrees) * step / steps) * std::numbers::pi / 180;
        arc.push_back({centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)});
    }
    return arc;
}

Outline Closed(Outline outline) {
    outline.push_back(outline.front());
    return outline;
}

// The same line with its corners cut off, again and again
Outline Rounded(Outline corners) {
    for (int pass = 0; pass < 4; ++pass) {
        Outline cut{corners.front()};
        for (std::size_t index = 1; index < corners.size(); ++index) {
            const Place a = corners[index - 1], b = corners[index];
            cut.push_back({0.75 * a.x + 0.25 * b.x, 0.75 * a.y + 0.25 * b.y});
            cut.push_back({0.25 * a.x + 0.75 * b.x, 0.25 * a.y + 0.75 * b.y});
        }
        cut.push_back(corners.back());
        corners = std::move(cut);
    }
    return corners;
}

constexpr double ballRadius = 14;

std::vector<Outline> DrawBall() {
    return {Arc({0, 0}, ballRadius, 0, 360), {{-4, 0}, {4, 0}}, {{0, -4}, {0, 4}}};
}

// The size is the outer diameter.
std::vector<Outline> DrawCup(double size, bool fromSide) {
    const double opening = fromSide ? -20 : -45;
    auto outlines = DrawBall();
    outlines.push_back(Closed(Arc({0, 0}, size / 2, opening, opening - 180)));
    return outlines;
}

// The size is the width of the lower half. The neck begins at the ball; from the side all is straight below it.
std::vector<Outline> DrawStem(double size, bool fromSide) {
    const double half = size / 2, length = 84 + 4 * size;
    const double axis = fromSide ? 0 : 39 + half;
    const double inner = axis - half, outer = axis + half;
    const Outline shaft{
        {outer, length - 30}, {outer, length}, {axis, length + 2}, {inner, length}, {inner, length - 30}};
    Outline stem = fromSide ? Outline{{5, 13}, {5, 24}, {outer + 1, 34}, {outer + 1, 60}}
                            : Outline{{12.7, 5.7}, {33, 26}, {outer + 2, 28}, {outer + 2, 48}};
    stem.insert(stem.end(), shaft.begin(), shaft.end());
    const Outline inside = fromSide ? Outline{{inner - 1, 60}, {inner - 1, 34}, {-5, 24}, {-5, 13}}
                                    : Outline{{inner - 3, 66}, {inner - 9, 40}, {5.7, 12.7}};
    stem.insert(stem.end(), inside.begin(), inside.end());
    auto outlines = DrawBall();
    outlines.push_back(Rounded(stem));
    return outlines;
}

// From the front both condyles with the notch between them, from the side the bend that the tibia glides on.
std::vector<Outline> DrawFemur(double size, bool fromSide) {
    const double width = 52 + 4 * size, depth = 48 + 3.5 * size;
    if (fromSide)
        return {Rounded({{depth / 2 - 4, -31},
                         {depth / 2, -48},
                         {depth / 2 + 4, -20},
                         {depth / 2, 2},
                         {depth / 6, 8},
                         {-depth / 3, 8},
                         {-depth / 2 - 3, -6},
                         {-depth / 2, -28},
                         {-depth / 2 + 8, -28},
                         {-depth / 2 + 9, -12},
                         {-depth / 4, -2},
                         {depth / 4, -2},
                         {depth / 2 - 8, -14},
                         {depth / 2 - 4, -31}})};
    return {Rounded({{0, -40},
                     {width / 4, -40},
                     {width / 2, -18},
                     {width / 2, 6},
                     {width / 4, 10},
                     {width / 9, 4},
                     {width / 12, -12},
                     {-width / 12, -12},
                     {-width / 9, 4},
                     {-width / 4, 10},
                     {-width / 2, 6},
                     {-width / 2, -18},
                     {-width / 4, -40},
                     {0, -40}})};
}

std::vector<Outline> DrawTibia(double size, bool fromSide) {
    const double half = (fromSide ? 38 + 2.5 * size : 56 + 4 * size) / 2, keel = fromSide ? -3 : 0;
    return {Closed({{-half, 0}, {half, 0}, {half, 4}, {-half, 4}}),
            Closed({{keel - 8, 4}, {keel + 8, 4}, {keel + 6, 40}, {keel, 46}, {keel - 6, 40}})};
}

struct Component {
    const char* type; // as the list has it, like the next three
    const char* device;
    const char* part;
    const char* description;
    std::vector<int> sizes;
    std::vector<Outline> (*draw)(double size, bool fromSide);
};

const std::vector<Component> components{
    {"1 - Hip", "Sample Hip", "cup", "Pressfit cup", {46, 48, 50, 52, 54, 56, 58, 60}, DrawCup},
    {"1 - Hip", "Sample Hip", "stem", "Straight stem", {10, 11, 12, 13, 14, 15}, DrawStem},
    {"2 - Knee", "Sample Knee", "cup", "Femoral component", {1, 2, 3, 4, 5, 6}, DrawFemur},
    {"2 - Knee", "Sample Knee", "stem", "Tibial tray", {1, 2, 3, 4, 5, 6}, DrawTibia},
};

std::string WriteOutlines(const std::string& name, const std::vector<Outline>& outlines, bool isMirrored) {
    constexpr double origin = 200; // no coordinate may be negative
    std::string text = name + "\r\npolygons=" + std::to_string(outlines.size()) + "\r\nrot.x=20000\r\nrot.y=20000\r\n";
    for (std::size_t polygon = 0; polygon < outlines.size(); ++polygon) {
        if (polygon > 0)
            text += "[point" + std::to_string(polygon) + "]\r\n";
        for (std::size_t index = 0; index < outlines[polygon].size(); ++index) {
            const auto [x, y] = outlines[polygon][index];
            const auto add = [&](const char* axis, double value) {
                text += std::to_string(index) + axis + std::to_string(std::lround(100 * (origin + value))) + "\r\n";
            };
            add(".x=", isMirrored ? -x : x);
            add(".y=", y);
        }
    }
    return text;
}

constexpr const char *keyDigits = "5072616374696365", *vectorDigits = "54656d706c617465";

std::string Encipher(std::string text) {
    const auto toBytes = [](const std::string& digits, DES_cblock& bytes) {
        for (std::size_t index = 0; index < sizeof bytes; ++index)
            bytes[index] = static_cast<unsigned char>(std::stoi(digits.substr(2 * index, 2), nullptr, 16));
    };
    DES_cblock key, vector;
    toBytes(keyDigits, key);
    toBytes(vectorDigits, vector);
    DES_key_schedule schedule;
    DES_set_key_unchecked(&key, &schedule);
    text.resize((text.size() + 7) / 8 * 8, ' '); // whole blocks
    auto* const bytes = reinterpret_cast<unsigned char*>(text.data());
    DES_ncbc_encrypt(bytes, bytes, static_cast<long>(text.size()), &schedule, &vector, DES_ENCRYPT);
    return text;
}

void WriteTemplates(const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    std::ofstream list(folder / "Template.ini");
    list << "Version=1.0\n";
    for (const auto& [type, device, part, description, sizes, draw] : components)
        for (const int size : sizes)
            for (const char* const side : {"left", "right"})
                for (const char* const view : {"ap", "lateral"}) {
                    const std::string name =
                        std::string(device) + " " + part + " " + std::to_string(size) + " " + side + " " + view;
                    list << type << '/' << description << "/cementless/" << device << '/' << side << '/' << view << '/'
                         << part << ':' << description << ':' << size << ':' << name << '\n';
                    const bool isRight = side == std::string("right"), isFromSide = view == std::string("lateral");
                    std::ofstream(folder / name, std::ios::binary)
                        << Encipher(WriteOutlines(name, draw(size, isFromSide), isRight));
                }
}

} // namespace

// Draws prostheses of hips and knees in several sizes, and tells the workstation where they are.
int main(int argc, char** argv) {
    if (argc != 2 || *argv[1] == '-') { // "--help" is no folder
        std::cerr << "practice-templates FOLDER\n";
        return 2;
    }
    WriteTemplates(argv[1]);
    constexpr bool perUser = false;
    const bool isTold = DMEasyPersist::WriteString("Ortho", "Template Directory", argv[1], perUser) &&
                        DMEasyPersist::WriteString("Ortho", "Template Key", keyDigits, perUser) &&
                        DMEasyPersist::WriteString("Ortho", "Template Vector", vectorDigits, perUser);
    if (!isTold)
        std::cerr << "The settings cannot be written\n";
    return isTold ? 0 : 1;
}
