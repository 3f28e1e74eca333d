#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/StoredAnnotations.h"

#include <array>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <ranges>
#include <set>

TEST(AnnotationsMerge, TwoReadersKeepTheirMarks) {
    const struct {
        const char *what, *former, *written, *present, *merged;
    } cases[] = {
        {"nobody else has stored", "N\r\nL 1\r\nQ 1", "N\r\nL 1\r\nL 2\r\nQ 1", "N\r\nL 1\r\nQ 1",
         "N\r\nL 1\r\nL 2\r\n~ =me.7\r\nQ 1\r\n~ me.7"},
        {"both have added", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N\r\nL 1\r\nL 3\r\n~ =she.3\r\n~ she.3",
         "N\r\nL 1\r\nL 2\r\n~ =me.7\r\nL 3\r\n~ =she.3\r\n~ she.3 me.7"},
        {"one has deleted, the other added", "N\r\nL 1", "", "N\r\nL 1\r\nL 3", "N\r\nL 3\r\n~ me.7"},
        {"the last one is deleted", "N\r\nL 1\r\n~ =me.6\r\n~ me.6", "", "N\r\nL 1\r\n~ =me.6\r\n~ me.6",
         "N\r\n~ me.7"},
        {"the other has deleted it", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N\r\nL 3", "N\r\nL 2\r\n~ =me.7\r\nL 3\r\n~ me.7"},
        {"the other has never seen it", "N\r\nL 1\r\n~ =he.2\r\n~ he.2", "N\r\nL 1\r\nL 2", "N\r\n~ she.3",
         "N\r\nL 1\r\n~ =he.2\r\nL 2\r\n~ =me.7\r\n~ he.2 she.3 me.7"},
        {"the other has drawn it anew", "N\r\n~ she.3", "N\r\nL 2", "N\r\nL 1\r\n~ =she.4\r\n~ she.4",
         "N\r\nL 2\r\n~ =me.7\r\nL 1\r\n~ =she.4\r\n~ she.4 me.7"},
        {"the archive has it all", "N\r\nL 1", "N\r\nL 1\r\nL 2", "N\r\nL 2\r\n~ =me.7\r\nL 1\r\n~ me.7 she.3",
         nullptr},
        {"nobody has ever drawn anything", "", "", "", nullptr},
        {"another program has changed its record", "N\r\nQ 1", "N\r\nL 1\r\nQ 1", "N\r\nQ 2",
         "N\r\nL 1\r\n~ =me.7\r\nQ 2\r\n~ me.7"},
        {"on two frames of a movie", "", "N\r\nL 1\r\n# 6 L 1", "N\r\nL 1\r\n# 5 L 1",
         "N\r\nL 1\r\n# 6 L 1\r\n~ =me.7\r\nL 1\r\n# 5 L 1\r\n~ me.7"},
    };
    for (const auto& [what, former, written, present, merged] : cases) {
        const AnnotationsMerge merge{AnnotationsMerge::NameChange(written, former, "me.7"), former};
        EXPECT_EQ(merge(present), merged ? std::optional<std::string>(merged) : std::nullopt) << what;
    }
}

namespace {

using Marks = std::set<std::string>;

Marks Split(std::string_view text) {
    const auto records = DMAnnotationsOverlayParser::SplitAnnotations(text);
    return {records.begin(), records.end()};
}

// Asks the archive, stores what has to be stored, and asks again. In between anything may happen.
class Reader {
public:
    explicit Reader(std::string name, std::string& archive)
        : name(std::move(name)), archive(archive), known(archive), text(archive) {}

    Marks GetMarks() const { return Split(text.Write()); }
    void Draw(const std::string& mark) {
        const AnnotationChange change = MakeChange();
        text.Add({mark, {change, change}, {}});
        Write();
    }
    void Delete(const std::string& mark) {
        std::erase_if(text.annotations, [&](const auto& annotation) { return annotation.record == mark; });
        MakeChange();
        Write();
    }
    void Move(const std::string& mark, const std::string& moved, int time) {
        auto& annotation = *std::ranges::find(text.annotations, mark, &StoredAnnotation::record);
        annotation = annotation.Change(mark, moved, MakeChange(time));
        Write();
    }
    void TakeStep() {
        if (isStored)
            return;
        if (!asked) {
            asked = archive;
            sent = written;
            merged = AnnotationsMerge{sent, known}(*asked);
            return;
        }
        if (merged)
            archive = *merged;
        else if (sent == written)
            Follow(*asked);
        asked.reset();
    }
    void LookAgain() { isStored = isStored && written.empty(); }
    void Finish() {
        LookAgain();
        while (!isStored)
            TakeStep();
    }

private:
    AnnotationChange MakeChange(int time = 0) {
        const std::string change = name + "." + std::to_string(++count);
        text.names.Add(change);
        return {time, change, {}, {}};
    }
    void Write() {
        written = text.Write();
        known += "\r\n" + written;
        isStored = false;
    }
    void Follow(const std::string& stored) {
        text = StoredAnnotations(stored);
        known += "\r\n" + stored;
        isStored = true;
    }

    const std::string name;
    std::string& archive;
    std::string written, known;
    std::string sent; // what he has written, perhaps without his last change
    StoredAnnotations text;
    std::optional<std::string> asked, merged;
    int count = 0;
    bool isStored = true;
};

} // namespace

// The archive takes whatever comes last, however old the text is that it was made from.
TEST(AnnotationsMerge, InWhateverOrderReadersAskAndStoreNoMarkIsLostAndNoneComesBack) {
    for (unsigned seed = 1; seed <= 300; ++seed) {
        std::mt19937 random(seed);
        std::string archive = seed % 2 == 0 ? "" : "N\r\nL 1\r\nL 2\r\nL 3";
        std::array readers{Reader("a", archive), Reader("b", archive), Reader("c", archive)};
        Marks expected = Split(archive);
        for (int step = 0; step < 80; ++step) {
            Reader& reader = readers[random() % readers.size()];
            const Marks marks = reader.GetMarks();
            const auto choice = random() % 8;
            if (choice == 0) {
                const std::string mark = "L " + std::to_string(100 + step);
                reader.Draw(mark);
                expected.insert(mark);
            } else if (choice == 1 && !marks.empty()) {
                const std::string mark = *std::next(marks.begin(), static_cast<int>(random() % marks.size()));
                reader.Delete(mark);
                expected.erase(mark);
            } else if (choice == 2) {
                reader.LookAgain();
            } else {
                reader.TakeStep();
            }
        }
        for (int round = 0; round < 3; ++round)
            for (Reader& reader : readers)
                reader.Finish();
        ASSERT_EQ(Split(archive), expected) << "seed " << seed;
    }
}

// A line, or one component of a prosthesis
static std::string MoveMark(const std::string& mark, bool isStem, int place) {
    auto words = SplitString(mark, ' ');
    words.at(mark.front() == 'L' ? 2 : isStem ? 5 : 1) = std::to_string(place);
    std::string moved = words.front();
    for (const auto& word : words | std::views::drop(1))
        moved += ' ' + word;
    return moved;
}

TEST(AnnotationsMerge, OfAMarkThatSeveralReadersMoveOnlyTheLastPlaceStays) {
    for (unsigned seed = 1; seed <= 300; ++seed) {
        std::mt19937 random(seed);
        std::string archive = "N\r\nL 1 0\r\nL 2 0\r\nY 0 0 0 'cup' 0 0 0 'stem' 0";
        std::array readers{Reader("a", archive), Reader("b", archive), Reader("c", archive)};
        const auto getName = [](const auto& mark) { return mark.substr(0, mark.front() == 'L' ? 3 : 1); };
        std::map<std::string, std::string> expected;
        for (const auto& mark : Split(archive))
            expected[getName(mark)] = mark;
        for (int step = 1; step <= 80; ++step) {
            Reader& reader = readers[random() % readers.size()];
            const Marks marks = reader.GetMarks();
            const auto choice = random() % 8;
            if (choice == 0) {
                const std::string mark = *std::next(marks.begin(), static_cast<int>(random() % marks.size()));
                const bool isStem = random() % 2 == 0;
                reader.Move(mark, MoveMark(mark, isStem, step), step);
                std::string& last = expected[getName(mark)];
                last = MoveMark(last, isStem, step);
            } else if (choice == 1) {
                reader.LookAgain();
            } else {
                reader.TakeStep();
            }
        }
        for (int round = 0; round < 3; ++round)
            for (Reader& reader : readers)
                reader.Finish();
        const auto places = std::views::values(expected);
        ASSERT_EQ(Split(archive), Marks(places.begin(), places.end())) << "seed " << seed;
    }
}
