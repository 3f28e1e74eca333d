#include "StudyDataModel/Annotations/AnnotationRecord.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"

#include <cmath>

namespace {

// Far beyond any image, yet small enough to add and subtract coordinates without a thought.
constexpr double greatestNumber = 100'000'000;

// The text up to the next blank, which is taken off the fields.
std::string_view TakeField(std::string_view& fields) {
    fields.remove_prefix(std::min(fields.find_first_not_of(' '), fields.size()));
    const auto length = std::min(fields.find(' '), fields.size());
    const std::string_view field = fields.substr(0, length);
    fields.remove_prefix(length);
    return field;
}

double ReadNumber(std::string_view field) {
    const double number = LeadingNumber(field);
    if (!(std::abs(number) <= greatestNumber))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid number in an annotation record.\n");
    return number;
}

} // namespace

AnnotationRecord::AnnotationRecord(std::string_view text, const RecordCoordinates& coordinates)
    : record(text), fields(text), coordinates(coordinates) {
    const auto blank = text.find(' ');
    fields.remove_prefix(blank == text.npos ? 0 : blank + 1);
}

void AnnotationRecord::Fill(std::span<double> numbers) const {
    std::string_view rest;
    for (double& number : numbers) {
        if (rest.find_first_not_of(' ') == rest.npos)
            rest = fields;
        number = ReadNumber(TakeField(rest));
    }
}

void AnnotationRecord::Fill(std::span<int> numbers) const {
    std::vector<double> reals(numbers.size());
    Fill(reals);
    std::ranges::transform(reals, numbers.begin(), [](double real) { return static_cast<int>(real); });
}

void AnnotationRecord::Fill(std::span<POINT> points) const {
    std::vector<double> numbers(2 * points.size());
    Fill(numbers);
    for (std::size_t index = 0; index < points.size(); ++index)
        points[index] = coordinates.ToOverlay(GetLetter(), {numbers[2 * index], numbers[2 * index + 1]});
}

std::string AnnotationRecord::ReadText(int numbersBefore) const {
    std::string_view text = fields;
    for (int number = 0; number < numbersBefore; ++number)
        TakeField(text);
    if (!text.starts_with(" '"))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "The annotation record holds no text.\n");
    text.remove_prefix(2);
    if (text.ends_with('\''))
        text.remove_suffix(1);
    return std::string(text);
}

void AnnotationRecord::Append(std::string& text, char letter, std::span<const POINT> points,
                              const RecordCoordinates& coordinates) {
    text.append("\r\n").push_back(letter);
    for (const POINT& point : points)
        AppendPoint(text, letter, point, coordinates);
}

void AnnotationRecord::AppendPoint(std::string& text, char letter, POINT point, const RecordCoordinates& coordinates) {
    const auto [x, y] = coordinates.ToRecord(letter, point);
    text.append(" ").append(FormatExactly(x)).append(" ").append(FormatExactly(y));
}
