#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>

class DMAnnotation;

// A stored annotation: a letter that names the kind, then numbers and perhaps a quoted text, parted by blanks, as in
// "L 10 20 30 40" or "T 3 4 'Nodule'". Every class that is stored has a static ReadRecord of the form RecordReader.
class AnnotationRecord {
public:
    explicit AnnotationRecord(std::string_view text, const RecordCoordinates& coordinates = RecordCoordinates());

    char GetLetter() const { return record.empty() ? '\0' : record.front(); }
    std::string_view GetFields() const { return fields; } // all that follows the letter
    const RecordCoordinates& GetCoordinates() const { return coordinates; }

    // The first numbers of the record. Where it holds too few, they begin again with its first one. A number that no
    // image has room for throws DMException.
    template <std::size_t count>
    std::array<int, count> ReadIntegers() const {
        return Read<int, count>();
    }
    template <std::size_t count>
    std::array<double, count> ReadReals() const {
        return Read<double, count>();
    }
    template <std::size_t count>
    std::array<POINT, count> ReadPoints() const {
        return Read<POINT, count>();
    }
    std::string ReadText(int numbersBefore) const; // without its quotes

    // Appends CR LF, the letter and the points.
    static void Append(std::string& text, char letter, std::span<const POINT> points,
                       const RecordCoordinates& coordinates);
    static void AppendPoint(std::string& text, char letter, POINT point, const RecordCoordinates& coordinates);

private:
    template <class Value, std::size_t count>
    std::array<Value, count> Read() const {
        std::array<Value, count> values;
        Fill(values);
        return values;
    }
    void Fill(std::span<double> numbers) const;
    void Fill(std::span<int> numbers) const;
    void Fill(std::span<POINT> points) const;

    std::string_view record;
    std::string_view fields;
    RecordCoordinates coordinates;
};

// Makes the annotation of a record. Null means that there is nothing to show and the record may go; a record that
// cannot be read throws DMException and is kept.
using RecordReader = std::unique_ptr<DMAnnotation> (*)(const AnnotationRecord&);
