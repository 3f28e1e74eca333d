#include "StudyDataModel/Searches/DMQueryProfile.h"

#include "DicomDataModel/DataSets/DicomTags.h"

#include <gtest/gtest.h>

namespace {

using Keys = std::vector<DMDicomAttribute>;

// The keys as they go to the server, as "tag=value" in the order of the query.
std::string SentKeys(Keys keys, ArchiveLocationType type, bool useWildcards = true) {
    const DMArchiveLocation location("MAIN", "10.0.0.5", "PACS", 104, type, "", false, 0);
    const DMSearchFilter filter("Filter", std::move(keys), useWildcards);
    const DMQueryProfile profile(&location, &filter, DMSelectionFilter());
    std::string text;
    for (const auto& key : profile.GetSearchAttributes(true)) {
        std::array<char, 16> tag;
        std::snprintf(tag.data(), tag.size(), " %08X=", key.GetTag());
        text += tag.data() + key.GetValue();
    }
    return text;
}

} // namespace

TEST(DMQueryProfile, NamesAndNumbersAreFoundByTheirBeginning) {
    const Keys keys{DMDicomAttribute(tag::PatientName, "AB CD"), DMDicomAttribute(tag::PatientID, "123*"),
                    DMDicomAttribute(tag::AccessionNumber), DMDicomAttribute(tag::Modality, "CT")};
    EXPECT_EQ(SentKeys(keys, ArchiveLocationType::Archive), " 00100010=AB*CD* 00100020=123* 00080050=* 00080060=CT");
    EXPECT_EQ(SentKeys(keys, ArchiveLocationType::Archive, false),
              " 00100010=AB CD 00100020=123* 00080050= 00080060=CT");
    EXPECT_EQ(SentKeys({DMDicomAttribute(tag::StudyDescription, "Thorax"), DMDicomAttribute(tag::InstitutionName)},
                       ArchiveLocationType::Archive),
              " 00081030=Thorax 00080080=");
}

TEST(DMQueryProfile, NamesAreTypedAsTheListsShowThem) {
    const std::pair<const char*, const char*> names[] = {{"müller, jörg", "müller^jörg*"},
                                                         {"müller,j*", "müller^j*"},
                                                         {"Schmidt Anna ", "Schmidt*Anna*"},
                                                         {"van der Berg", "van*der*Berg*"},
                                                         {"Berg, Jan Piet", "Berg^Jan*Piet*"}};
    for (const auto& [typed, sent] : names)
        EXPECT_EQ(SentKeys({DMDicomAttribute(tag::PatientName, typed)}, ArchiveLocationType::Archive),
                  std::string(" 00100010=") + sent);
    EXPECT_EQ(SentKeys({DMDicomAttribute(tag::ReferringPhysicianName, "Roe, Jane")}, ArchiveLocationType::Archive),
              " 00080090=Roe^Jane");
}

TEST(DMQueryProfile, SeveralModalitiesAreTypedAsPeopleWriteThem) {
    for (const char* const typed : {"CR\\DX", "CR, DX", "CR DX ", "CR/DX", "CR;DX,"})
        for (const auto tag : {tag::Modality, tag::ModalitiesInStudy}) {
            const auto sent = SentKeys({DMDicomAttribute(tag, typed)}, ArchiveLocationType::Archive);
            EXPECT_TRUE(sent.ends_with("=CR\\DX")) << typed << sent;
        }
}

TEST(DMQueryProfile, BlanksAroundACopiedNumberDoNotCount) {
    const Keys keys{DMDicomAttribute(tag::PatientID, " 4711 "), DMDicomAttribute(tag::AccessionNumber, "A 1\t")};
    EXPECT_EQ(SentKeys(keys, ArchiveLocationType::Archive), " 00100020=4711* 00080050=A 1*");
    EXPECT_EQ(SentKeys(keys, ArchiveLocationType::WorklistServer), " 00100020=4711 00080050=A 1");
}

TEST(DMQueryProfile, WorklistServersGetTheirOwnKeys) {
    const DMDicomAttribute name(tag::PatientName, "DOE"), physician(tag::ReferringPhysicianName, "ROE");
    const DMDicomAttribute date(tag::StudyDate, "20040115");
    constexpr auto server = ArchiveLocationType::WorklistServer;
    EXPECT_EQ(SentKeys({name, physician}, server, false), " 00100010=DOE* 00080090=ROE");
    EXPECT_EQ(SentKeys({name, date}, server), " 00100010=DOE 00400002=20040115");
}

TEST(DMQueryProfile, KeysBelowTheWorkListAreForQueryResultsOnly) {
    const DMSearchFilter filter("Filter", {DMDicomAttribute(tag::Modality, "CT")});
    const auto countKeys = [&](bool showQueryResultsOnly, bool force) {
        const DMQueryProfile profile(nullptr, &filter, DMSelectionFilter(), showQueryResultsOnly);
        return profile.GetSearchAttributes(force).size();
    };
    EXPECT_EQ(countKeys(false, false), 0U);
    EXPECT_EQ(countKeys(true, false), 1U);
    EXPECT_EQ(countKeys(false, true), 1U);
    const DMQueryProfile withoutFilter(nullptr, nullptr, DMSelectionFilter(), true);
    EXPECT_TRUE(withoutFilter.GetSearchAttributes(true).empty());
}
