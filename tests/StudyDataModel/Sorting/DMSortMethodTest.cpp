#include "StudyDataModel/Sorting/DMSortMethod.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include <gtest/gtest.h>

// Frames are called by their place in the order of arrival.
TEST(DMSortMethod, FramesFindTheirPlaceByTheValueOfTheirImage) {
    struct Case {
        const char* what;
        DMImageSortingData sorting;
        std::vector<std::string> values;
        std::vector<int> order;
    };
    const Case cases[] = {
        {"numbers, not texts", DMImageSortingData(), {"10", "9", "100"}, {1, 0, 2}},
        {"any direction but 1 is descending", DMImageSortingData(2), {"10", "9", "100"}, {2, 0, 1}},
        {"equal ones turn round", DMImageSortingData(), {"5", "5", "5"}, {2, 1, 0}},
        {"slices half a millimetre apart",
         DMImageSortingData(1, tag::SliceLocation),
         {"-12.5", "-12.7", "-13.5", "-12.6", "nan", "+3"},
         {2, 1, 3, 0, 4, 5}},
        {"without a value first", DMImageSortingData(1, tag::ViewPosition), {"PA", "", "LATERAL", "AP"}, {1, 3, 2, 0}},
        {"also descending", DMImageSortingData(0, tag::ViewPosition), {"PA", "", "LATERAL", "AP"}, {1, 0, 2, 3}},
        {"times with and without colons",
         DMImageSortingData(1, tag::AcquisitionTime),
         {"143015.10", "14:30:15.5", "143015", "14", "143014.9", "14:30:15"},
         {3, 4, 5, 2, 0, 1}},
    };
    for (const auto& [what, sorting, values, order] : cases) {
        std::vector<std::unique_ptr<DMImage>> images;
        DMSortMethod::Frames frames;
        const auto method = sorting.CreateSortMethod();
        for (const auto& value : values) {
            images.push_back(LoadedImage({{sorting.mSortAttribute, value}}));
            method->Insert(frames, std::make_unique<DMFrame>(images.back().get(), 1));
        }
        std::vector<int> found;
        for (const auto& frame : frames)
            found.push_back(static_cast<int>(
                std::ranges::find(images, frame->GetImage(), &std::unique_ptr<DMImage>::get) - images.begin()));
        EXPECT_EQ(found, order) << what;
    }
}

TEST(DMSortMethod, SlicesWithoutNumbersOfTheirOwnLieAsTheyWereTaken) {
    struct Slice {
        const char *instance, *acquisition, *height, *uid, *time = "", *contentTime = "";
    };
    const std::pair<const char*, std::vector<Slice>> cases[] = {
        {"without numbers", {{"", "", "-10.5", "3"}, {"", "", "-10", "1"}, {"", "", "9", "2"}, {"", "", "100", "0"}}},
        {"two passes numbered alike",
         {{"1", "1", "0", "4"}, {"1", "2", "0", "3"}, {"2", "1", "5", "2"}, {"2", "2", "5", "1"}}},
        {"radiographs numbered alike", {{"1", "", "", "3", "090000"}, {"1", "", "", "1", "090130"}}},
        {"radiographs without a time of acquisition",
         {{"", "", "", "3", "", "090000"}, {"", "", "", "1", "", "090130"}}},
        {"nothing but their identity", {{"1", "", "", "1.2"}, {"1", "", "", "1.9"}, {"1", "", "", "1.10"}}},
    };
    for (const auto& [what, slices] : cases) {
        std::vector<std::unique_ptr<DMImage>> images;
        std::vector<DMImage*> arrivals;
        for (const auto& [instance, acquisition, height, uid, time, contentTime] : slices)
            images.push_back(LoadedImage({{tag::InstanceNumber, instance},
                                          {tag::AcquisitionNumber, acquisition},
                                          {tag::ImagePositionPatient, "7\\8\\" + std::string(height)},
                                          {tag::ImageOrientationPatient, "1\\0\\0\\0\\1\\0"},
                                          {tag::SOPInstanceUID, uid},
                                          {tag::AcquisitionTime, time},
                                          {tag::ContentTime, contentTime}}));
        std::ranges::transform(images, std::back_inserter(arrivals), &std::unique_ptr<DMImage>::get);
        std::ranges::sort(arrivals);
        do {
            for (const int direction : {0, 1}) {
                DMSortMethod::Frames frames;
                for (auto* image : arrivals)
                    DMImageSortingData(direction).CreateSortMethod()->Insert(frames,
                                                                             std::make_unique<DMFrame>(image, 1));
                if (direction == 0)
                    std::ranges::reverse(frames);
                for (std::size_t index = 0; index < frames.size(); ++index)
                    EXPECT_EQ(frames[index]->GetImage(), images[index].get()) << what << ": " << index;
            }
        } while (std::ranges::next_permutation(arrivals).found);
    }
}

TEST(DMSortMethod, WhatTheArchiveHasLeftEmptyComesFromTheImages) {
    const auto second = LoadedImage({{tag::InstanceNumber, "10"}}), first = LoadedImage({{tag::InstanceNumber, "9"}});
    DMSortMethod::Frames frames;
    for (auto* const image : {first.get(), second.get()}) {
        image->SetAttributeValue(tag::InstanceNumber, "");
        DMImageSortingData().CreateSortMethod()->Insert(frames, std::make_unique<DMFrame>(image, 1));
    }
    EXPECT_EQ(frames.front()->GetImage(), first.get());
}

TEST(DMSortMethod, MoviesRunForwards) {
    const auto movie = LoadedImage({{tag::InstanceNumber, "2"}}),
               sameNumber = LoadedImage({{tag::InstanceNumber, "2"}}),
               lower = LoadedImage({{tag::InstanceNumber, "1"}});
    for (const int direction : {0, 1}) {
        DMSortMethod::Frames frames;
        const auto method = DMImageSortingData(direction).CreateSortMethod();
        for (const auto& [image, count] : {std::pair(movie.get(), 3), {lower.get(), 1}, {sameNumber.get(), 2}})
            for (int number = 1; number <= count; ++number)
                method->Insert(frames, std::make_unique<DMFrame>(image, number));
        method->Insert(frames, std::make_unique<DMFrame>(movie.get(), 4));
        std::string order;
        for (const auto& frame : frames)
            order += (frame->GetImage() == movie.get()        ? "m"
                      : frame->GetImage() == sameNumber.get() ? "s"
                                                              : "l") +
                     std::to_string(frame->GetFrameNumber()) + " ";
        EXPECT_EQ(order, direction == 1 ? "l1 s1 s2 m1 m2 m3 m4 " : "s1 s2 m1 m2 m3 m4 l1 ");
    }
}

TEST(DMSortMethod, ComparesValuesThatAreThere) {
    const auto lateral = LoadedImage({{tag::ViewPosition, "LATERAL"}}), pa = LoadedImage({{tag::ViewPosition, "PA"}}),
               none = LoadedImage();
    const auto method = DMImageSortingData(0, tag::ViewPosition).CreateSortMethod();
    const auto compare = [&](const auto& a, const auto& b) {
        return method->Compare(DMFrame(a.get(), 1), DMFrame(b.get(), 1));
    };
    EXPECT_EQ(compare(lateral, pa), -1);
    EXPECT_EQ(compare(pa, lateral), 1);
    EXPECT_EQ(compare(pa, pa), 0);
    EXPECT_EQ(compare(none, pa), 0);
}

TEST(DMSortMethod, RefusesWhatCannotBeSorted) {
    DMSortMethod::Frames frames;
    DMImage unloaded;
    const auto method = DMImageSortingData().CreateSortMethod();
    EXPECT_THROW(method->Insert(frames, nullptr), DMException);
    EXPECT_THROW(method->Insert(frames, std::make_unique<DMFrame>(&unloaded, 1)), DMException);
    EXPECT_TRUE(frames.empty());
    EXPECT_EQ(DMImageSortingData(1, tag::PatientName).CreateSortMethod(), nullptr);
}
