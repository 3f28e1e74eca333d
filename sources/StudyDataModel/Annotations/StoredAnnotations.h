#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The annotations of an image as its archive keeps them, with the changes that readers have made to them, perhaps at
// the same time.
//
// Every change has a name: "3f9a.12" is the twelfth one of a reader since he has opened the image, and has his earlier
// ones in it. A text tells which change has brought each annotation, and at its end the last change of each reader that
// went into it:
//
//   L 10 20 30 40
//   ~ =77b2.5
//   ~ 3f9a.12 77b2.6
//
// An annotation that has been changed since also tells its identity, when it was changed, and which change of somebody
// else the reader had seen there. The cup and the stem of a prosthesis, or what a knee gets, are one annotation, but
// each has a last change of its own; both are told, with a comma, where they differ. At the end stands the size of a
// pixel that their places were told for. Who reads them for another size puts them where they belong:
//
//   Y 120 80 45.000000 'X200,c,l,a,cup52' 100 300 0.000000 'X200,s,l,a,stem11' 0
//   ~ =77b2.7,3f9a.12 =9e107d9d372b =1798680000000,0 =3f9a.11, =0.139
//
// Other programs, and older versions, tell no changes. Workstations that do not know these lines keep them.

struct AnnotationChange {
    auto operator<=>(const AnnotationChange&) const = default;

    std::int64_t time = 0; // in milliseconds; 0: it has brought the annotation
    std::string name;      // empty when nobody tells
    std::string base;      // the last change of somebody else whom the reader has seen before
    std::string size;      // of a pixel; empty: that which the image has

    bool IsForOtherSize(const std::string& present) const { return !present.empty() && size != present; }
};

struct StoredAnnotation {
    auto operator<=>(const StoredAnnotation&) const = default;

    std::string record;
    std::array<AnnotationChange, 2> changes; // of each component of a prosthesis; of all else they are the same
    std::string id;                          // the same in all texts, whatever readers have made of it

    // What a reader has made of it. Where the record is still the former one, of all or of a component, he has left it
    // alone; then it may have to be told for another size.
    StoredAnnotation Change(const std::string& formerRecord, const std::string& newRecord,
                            const AnnotationChange& change) const;
};

// What a record tells of each component of a prosthesis. Empty for any other annotation.
std::vector<std::string> SplitComponents(const std::string& record);
// The record, with these components instead of its own.
std::string ReplaceComponents(const std::string& record, const std::vector<std::string>& components);

// The last change of each reader, the newest at the end.
class ChangeNames {
public:
    void Add(std::string_view change);
    void Add(const ChangeNames& others);

    bool Hold(std::string_view change) const; // or a later one of the same reader
    bool HoldAll(const StoredAnnotation& annotation) const;
    const std::vector<std::string>& Get() const { return names; }
    bool operator==(const ChangeNames&) const = default;

    static bool AreOfSameReader(std::string_view change, std::string_view other);

private:
    std::vector<std::string> names;
};

struct StoredAnnotations {
    StoredAnnotations() = default;
    explicit StoredAnnotations(std::string_view text);
    std::string Write() const;

    void Add(StoredAnnotation annotation); // one without identity gets its own
    const StoredAnnotation* Find(const StoredAnnotation& sought) const;
    bool IsNamed(const StoredAnnotation& annotation) const; // whether it can be told who has seen it

    std::vector<StoredAnnotation> annotations;
    ChangeNames names;
};
