#include "ImageViewer/Views/ViewportTexts.h"

#include "ImageViewer/ViewingStation.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "Support/Desktop.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

std::vector<std::string> GetTexts(DMFrameView& view) {
    std::vector<std::string> texts;
    for (const auto& annotation : view.GetState().GetOverlay(OverlayType::Dicom)->GetAnnotationList())
        texts.push_back(dynamic_cast<const DMFixedTextAnnotation&>(*annotation).GetText());
    return texts;
}

int CountWarningPixels(DMFrameView& view) {
    const QImage shown = view.grab().toImage();
    int count = 0;
    for (int y = 0; y < shown.height(); ++y)
        for (int x = 0; x < shown.width(); ++x)
            count += shown.pixelColor(x, y) == QColor(0xff, 0xb0, 0x30);
    return count;
}

} // namespace

TEST(ViewportTexts, TellWhoseImagesTheseAreAndWhatIsMissing) {
    ViewingStation station;
    const auto images = station.AddImages(Join(CtSlices(5, 1, "20200115"), CtSlices(4, 2, "20240311")));
    station.Hang();
    for (const std::size_t index : {0, 1, 3, 5, 6, 7, 8})
        station.Receive(*images.at(index));
    images.at(2)->SetLoadFailure("The archive is busy.");
    images.at(4)->SetLoadFailure("The archive sent another image.");
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);

    DMFrameView& view = station.GetView();
    view.StepBy(2);
    const auto hasPatient =
        AllOf(Contains(StartsWith("NAME : Sample, Sophie")), Contains(StartsWith("ID : SAMPLE-00")));
    EXPECT_THAT(GetTexts(view), hasPatient);
    EXPECT_THAT(GetTexts(view), IsSupersetOf({"Series: 2 Thorax venous, soft tissue", "Image: 3 / 4"}));
    EXPECT_EQ(CountWarningPixels(view), 0);

    view.StepBySeries(1);
    view.StepBy(1);
    test::SavePicture(*station.window, "texts");
    EXPECT_THAT(GetTexts(view), hasPatient);
    EXPECT_THAT(GetTexts(view), IsSupersetOf({"Image: 2 / 3", "Prior study: 15-01-2020", "Missing images: 2"}));
    EXPECT_THAT(GetTexts(view), Not(Contains(StartsWith("The archive")))) << "reasons would hide the picture";
    const int warningPixels = CountWarningPixels(view);
    EXPECT_GT(warningPixels, 10);
    view.OnCmdMsg(command::ShowDicomOverlay, 0, {});
    EXPECT_EQ(CountWarningPixels(view), warningPixels) << "warnings stay when the user hides the texts";
}

TEST(ViewportTexts, AreAboutTheImagesOnTheScreenWhateverIsSelectedInTheWorkList) {
    ViewingStation station;
    const auto images = station.AddImages(Join(CtSlices(3, 1, "20240618"), CtSlices(4, 2, "20241225")));
    station.Hang(1, 2);
    for (const std::size_t index : {0, 1, 3, 4})
        station.Receive(*images.at(index));
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    const auto todays = AllOf(Contains("Missing images: 2"), Not(Contains(StartsWith("Prior study"))));
    const auto former = IsSupersetOf({"Missing images: 1", "Prior study: 18-06-2024"});
    const DMDicomTreeElement& series = *images.back()->GetParent();
    for (DMImage* const selected : {images.front(), images.back()}) {
        station.document.GetWorkList().SetSelected(false, false, true);
        selected->GetParent()->SetSelected(true, true, true);
        station.document.UpdateAllViews(nullptr, hint::PresentationOutdated);
        EXPECT_THAT(GetTexts(station.GetView(0)), todays);
        EXPECT_THAT(GetTexts(station.GetView(1)), former);
        EXPECT_FALSE(station.document.GetDisplaySets().HasAllImages(series)) << "3-D viewers would show gaps";
    }
}

TEST(ViewportTexts, TellTheNumberByWhichACommentFindsASlice) {
    ViewingStation station;
    const auto images = station.AddImages(CtSlices(3));
    int number = 100;
    for (DMImage* const image : images)
        image->SetAttributeValue(tag::InstanceNumber, std::to_string(++number));
    station.Hang();
    station.ReceiveAll();
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Image: 1 / 3 (image 101)"));
}

TEST(ViewportTexts, TellStudiesOfOneDayApartByTheirTimes) {
    const auto chest = [](int number, const std::string& time) {
        return samples::DxPelvis({.number = number, .date = "20241225", .time = time, .matrix = 64});
    };
    ViewingStation station;
    station.Show(Join(chest(1, "020000"), chest(2, "091200")), 1, 2);
    EXPECT_THAT(GetTexts(station.GetView(0)), Contains("Study: 25-12-2024 09:12"));
    EXPECT_THAT(GetTexts(station.GetView(1)), Contains("Study: 25-12-2024 02:00"));
}

TEST(ViewportTexts, TellWhichKneeEachOfSeveralStudiesShows) {
    const auto knee = [](int number, const std::string& description) {
        auto images = CtSlices(2, number, "20241225");
        for (auto& make : images)
            make = [description, make] {
                auto image = make();
                image->putAndInsertString(DCM_StudyDescription, description.c_str());
                return image;
            };
        return images;
    };
    ViewingStation alone, station;
    alone.Show(knee(1, "MR KNEE left"));
    EXPECT_THAT(GetTexts(alone.GetView()), Not(Contains("MR KNEE left"))) << "nothing could be mistaken for it";
    station.Show(Join(knee(1, "MR KNEE left"), knee(2, "MR KNEE right")), 1, 2);
    for (const int viewport : {0, 1}) {
        DMFrameView& view = station.GetView(viewport);
        const auto description = view.GetCurrentImage()->GetAttributeValue(tag::StudyDescription, Relatives::Ancestors);
        EXPECT_THAT(GetTexts(view), Contains(description.value()));
    }
}

// Some store the back first.
TEST(ViewportTexts, TellFromWhereAGammaCameraHasSeenTheBody) {
    for (const std::vector<Uint16>& detectors : {std::vector<Uint16>{1, 2}, {2, 1}}) {
        auto scan = samples::Ultrasound({.matrix = 64, .images = 2});
        scan.front() = [detectors, makeOriginal = scan.front()] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_Modality, "NM");
            image->putAndInsertUint16Array(DCM_DetectorVector, detectors.data(), detectors.size());
            for (const char* const view : {"anterior projection", "posterior projection"}) {
                DcmItem *detector = nullptr, *code = nullptr;
                image->findOrCreateSequenceItem(DCM_DetectorInformationSequence, detector, -2); // a new one
                detector->findOrCreateSequenceItem(DCM_ViewCodeSequence, code);
                code->putAndInsertString(DCM_CodeMeaning, view);
            }
            return image;
        };
        ViewingStation station;
        station.Show(scan);
        for (const Uint16 detector : detectors) {
            const bool isFront = detector == 1;
            EXPECT_THAT(GetTexts(station.GetView()),
                        AllOf(Contains(isFront ? "anterior projection" : "posterior projection"),
                              Not(Contains(isFront ? "posterior projection" : "anterior projection"))));
            station.GetView().StepBy(1);
        }
    }
}

TEST(ViewportTexts, TellTheSideWhereBothAreOpen) {
    const auto hand = [](int number, const char* date, const char* side) {
        auto images = samples::DxPelvis({.number = number, .date = date, .matrix = 64});
        images.front() = [side, make = images.front()] {
            auto image = make();
            image->putAndInsertString(DCM_ImageLaterality, side);
            return image;
        };
        return images;
    };
    ViewingStation one, both;
    one.Show(Join(hand(1, "20241225", "R"), hand(2, "20240618", "R")), 1, 2);
    EXPECT_THAT(GetTexts(one.GetView(1)), Not(Contains("Right side")));
    both.Show(Join(hand(1, "20241225", "R"), hand(2, "20240618", "L")), 1, 2);
    EXPECT_THAT(GetTexts(both.GetView(0)), Contains("Right side"));
    EXPECT_THAT(GetTexts(both.GetView(1)), Contains("Left side"));
}

TEST(ViewportTexts, TellTheSideOfOneBreastAloneSinceItMayHangInThePlaceOfTheOther) {
    auto images = samples::Mammography({.matrix = 64});
    std::erase_if(images, [](const auto& make) {
        OFString side;
        make()->findAndGetOFString(DCM_ImageLaterality, side);
        return side != "L";
    });
    ViewingStation station;
    station.Show(images);
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Left side"));
}

TEST(ViewportTexts, TellHowManyRadiographsNobodyHasSeen) {
    ViewingStation station;
    station.Show(samples::Mammography({.matrix = 32}), 1, 2);
    for (const char* const protocol : {"first", "another one"}) {
        station.document.SetImagesShown(false);
        station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
        station.document.SetImagesShown(true);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        EXPECT_THAT(GetTexts(station.GetView(0)), Contains("Not shown: 2.")) << protocol;
        EXPECT_THAT(GetTexts(station.GetView(1)), Not(Contains(StartsWith("Not shown")))) << "once a monitor";
    }
    station.GetView(1).StepBySeries(1);
    EXPECT_THAT(GetTexts(station.GetView(0)), Contains("Not shown: 1."));
    station.GetView(1).StepBySeries(1);
    station.GetView(1).StepBySeries(-1);
    EXPECT_THAT(GetTexts(station.GetView(0)), Not(Contains(StartsWith("Not shown"))));
}

TEST(ViewportTexts, TellHowManyPagesOfADensitometryNobodyHasSeen) {
    samples::Images pages = InSeries("1.1", Join(Join(samples::DxPelvis({.number = 1, .matrix = 64}),
                                                      samples::DxPelvis({.number = 2, .matrix = 64})),
                                                 samples::DxPelvis({.number = 3, .matrix = 64})));
    for (auto& page : pages)
        page = [make = page] {
            auto image = make();
            image->putAndInsertString(DCM_Modality, "BMD");
            return image;
        };
    ViewingStation station;
    station.Show(InOneStudy(pages), 1, 2);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Not shown: 1."));
    station.GetView(1).StepBy(1);
    EXPECT_THAT(GetTexts(station.GetView()), Not(Contains(StartsWith("Not shown"))));
}

TEST(ViewportTexts, TellThatABodyScanHasBeenSeenFromOneSideOnly) {
    samples::Images scan = samples::Ultrasound({.matrix = 64, .images = 2});
    scan.front() = [make = scan.front()] {
        auto image = make();
        image->putAndInsertString(DCM_Modality, "NM");
        return image;
    };
    ViewingStation station;
    station.Show(scan);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Not shown: 1."));
    station.GetView().StepBy(1);
    EXPECT_THAT(GetTexts(station.GetView()), Not(Contains(StartsWith("Not shown"))));
}

TEST(ViewportTexts, TellThatNobodyHasSeenAnotherKindOfImages) {
    const auto pelvis = InSeries("1.1", samples::DxPelvis({.number = 1, .date = "20241225", .matrix = 64}));
    const auto ultrasound =
        InSeries("1.2", samples::Ultrasound({.number = 2, .date = "20241225", .matrix = 64, .images = 2}));
    for (const auto& [images, count] : {std::pair(Join(pelvis, CtSlices(3, 2, "20241224")), "1 of 24-12-2024"),
                                        {InOneStudy(Join(pelvis, ultrasound)), "1"}}) {
        ViewingStation station;
        station.Show(images);
        station.document.SetImagesShown(true);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        EXPECT_THAT(GetTexts(station.GetView()), Contains("Not shown: " + std::string(count) + "."));
        station.GetView().StepBySeries(1);
        station.GetView().StepBySeries(-1);
        EXPECT_THAT(GetTexts(station.GetView()), Not(Contains(StartsWith("Not shown"))));
    }
}

TEST(ViewportTexts, CountTheSeriesOfEachStudyThatNobodyHasSeen) {
    const auto thorax = [](const std::string& date) { return CtSlices(5, date == "20241225" ? 2 : 1, date); };
    samples::Images images =
        samples::CtThorax({.number = 2, .date = "20241225", .matrix = 64, .images = 5}); // localizer
    for (const char* const series : {"1.1", "1.2"})
        images = Join(images, InSeries(series, thorax("20241225")));
    for (const char* const series : {"1.3", "1.4"})
        images = Join(images, InSeries(series, thorax("20240618")));
    images = Join(images, AsCaptures("Perfusion Maps", InSeries("1.5", thorax("20241225"))));
    images = Join(images, AsCaptures("Dose Report", InSeries("1.6", CtSlices(3, 2, "20241225"))));
    ViewingStation station;
    station.Show(images, 1, 2);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    DMFrameView& view = station.GetView();
    const std::string earlier = "1 of 18-06-2024";
    for (const char* const left : {"3", "2", "1"}) {
        EXPECT_THAT(GetTexts(view), Contains("Not shown: " + std::string(left) + ", " + earlier + "."));
        view.StepBySeries(1);
    }
    view.StepBySeries(1); // past the localizer
    EXPECT_THAT(GetTexts(view), Contains("Not shown: " + earlier + "."));
    station.GetView(1).StepBySeries(1);
    EXPECT_THAT(GetTexts(view), Not(Contains(StartsWith("Not shown"))));
}

TEST(ViewportTexts, CountWhatAnMrWasMadeForBesideItsStacks) {
    const auto series = [](const char* uid, const char* imageType, int count, bool isAtOnePlace) {
        samples::Images images = InSeries(uid, CtSlices(count));
        for (auto& image : images)
            image = [=, make = image] {
                auto slice = make();
                slice->putAndInsertString(DCM_Modality, "MR");
                slice->putAndInsertString(DCM_ImageType, imageType);
                if (isAtOnePlace)
                    slice->putAndInsertString(DCM_ImagePositionPatient, "-100\\-100\\0");
                return slice;
            };
        return images;
    };
    ViewingStation station;
    station.Show(Join(Join(series("1.1", "ORIGINAL", 5, false), series("1.2", "ORIGINAL", 5, true)),
                      Join(series("1.3", "ORIGINAL", 1, true), series("1.4", "LOCALIZER", 3, true))));
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Not shown: 2."));
    for (auto* const listed : station.document.GetWorkList().GetSeries())
        listed->SetAttributeValue(tag::SeriesDescription, ""); // as by archives that tell it of images alone
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_THAT(GetTexts(station.GetView()), Contains("Not shown: 2."));
}

TEST(ViewportTexts, TellWhichOfTheImagesBearsTheNameOfSomebodyElse) {
    const std::vector<const char*> names{"SAMPLE^SOPHIE", "Married^Sophie", "Braun^Berta"};
    samples::Images images = CtSlices(3);
    for (std::size_t index = 0; index < names.size(); ++index)
        images[index] = [name = names[index], makeOriginal = images[index]] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_PatientName, name);
            return image;
        };
    ViewingStation station;
    station.Show(images);
    for (const int warnings : {0, 0, 1}) {
        EXPECT_THAT(GetTexts(station.GetView()), Contains(StartsWith("Name in the image: ")).Times(warnings));
        EXPECT_THAT(GetTexts(station.GetView()), Contains("Name in the image: Braun, Berta").Times(warnings));
        station.GetView().StepBy(1);
    }
}

TEST(ViewportTexts, TellWhoseAnImageIsThatBelongsToANamesake) {
    ViewingStation station;
    station.Show(CtSlices(1));
    auto& listed = *station.document.GetWorkList().GetPatients().front();
    const struct {
        const char *id, *birthDate;
        int warnings;
    } cases[] = {{"SAMPLE-00", "19440101", 0}, {"B7", "19610417", 0}, {"B7", "", 0}, {"B7", "19440101", 1}};
    for (const auto& [id, birthDate, warnings] : cases) {
        listed.SetAttributeValue(tag::PatientID, id);
        listed.SetAttributeValue(tag::PatientBirthDate, birthDate);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        EXPECT_THAT(GetTexts(station.GetView()),
                    Contains("Name in the image: Sample, Sophie (SAMPLE-00)").Times(warnings))
            << id << " " << birthDate;
    }
}

TEST(ViewportTexts, TellWhichOfItsWeightingsASeriesShows) {
    using Mark = std::function<void(DcmItem & image)>;
    const auto withDiffusion = [](double bValue) -> Mark {
        return [=](DcmItem& image) { image.putAndInsertFloat64(DCM_DiffusionBValue, bValue); };
    };
    const auto with = [](const DcmTagKey& tag, const char* value) -> Mark {
        return [=](DcmItem& image) { image.putAndInsertString(tag, value); };
    };
    const struct {
        std::vector<Mark> marks; // of two images
        std::vector<std::string> texts;
    } cases[] = {
        {{withDiffusion(0), withDiffusion(1000)}, {"b 0", "b 1000"}},
        {{with(DCM_SequenceName, "*ep_b0"), with(DCM_SequenceName, "*ep_b1000t")}, {"b 0", "b 1000"}},
        {{with(DCM_EchoTime, "12"), with(DCM_EchoTime, "95.5")}, {"TE 12", "TE 95.5"}},
        {{withDiffusion(0), withDiffusion(0)}, {}},
    };
    for (const auto& [marks, texts] : cases) {
        samples::Images images = CtSlices(2);
        for (const std::size_t index : {0, 1})
            images[index] = [mark = marks[index], make = images[index]] {
                auto image = make();
                image->putAndInsertString(DCM_Modality, "MR");
                mark(*image);
                return image;
            };
        ViewingStation station;
        station.Show(images);
        std::vector<std::string> told;
        for (int image = 0; image < 2; ++image) {
            std::ranges::copy_if(GetTexts(station.GetView()), std::back_inserter(told), [](const std::string& text) {
                return text.starts_with("b ") || text.starts_with("TE ");
            });
            station.GetView().StepBy(1);
        }
        EXPECT_EQ(told, texts);
    }
}

TEST(ViewportTexts, TellThatFineStructuresMayHaveBeenLost) {
    const struct {
        const char *compression, *ratio;
        Matcher<std::vector<std::string>> texts;
    } cases[] = {{"01", "79.6", Contains("Compressed with loss 80:1")},
                 {"01", "", Contains("Compressed with loss")},
                 {"00", "", Not(Contains(HasSubstr("Compressed")))}};
    for (const auto& [compression, ratio, texts] : cases) {
        ViewingStation station;
        station.Show({[&, make = CtSlices(1).front()] {
            auto image = make();
            image->putAndInsertString(DCM_LossyImageCompression, compression);
            image->putAndInsertString(DCM_LossyImageCompressionRatio, ratio);
            return image;
        }});
        EXPECT_THAT(GetTexts(station.GetView()), texts);
    }
}
