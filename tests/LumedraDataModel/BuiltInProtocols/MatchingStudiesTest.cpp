#include "DicomDataModel/DMDataset.h"
#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "StudyDataModel/CreateTreeElement.h"
#include "StudyDataModel/DMImage.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

namespace {

using Names = std::vector<std::string>;
using MakeStudy = samples::Images (*)(const samples::Examination&);
using Studies = std::vector<MakeStudy>;

// A document whose user has opened studies of one patient: that of 2024 and then older ones, a year apart.
class OpenedStudies {
public:
    explicit OpenedStudies(const Studies& studies) {
        CreateDefaultHangingProtocols(document.GetHangingProtocolManager(), document.GetDicomOverlayConfigurations(),
                                      document.GetWindowLevelManager(), 1);
        int year = 2024;
        for (const auto make : studies) {
            const samples::Examination examination{
                .number = year, .date = std::to_string(year) + "0311", .matrix = 32, .images = 2};
            for (const auto& makeImage : make(examination))
                AddImage(std::make_unique<DMDataset>(makeImage()));
            --year;
        }
        document.GetWorkList().SetSelected(true, false, true);
    }

    Names FindProtocols() {
        Names names;
        for (const auto& protocol : document.FindMatchingHangingProtocols(true))
            names.push_back(protocol.GetName());
        return names;
    }

    // What each viewport shows: the year, and the view or the series.
    Names Show(std::string_view protocolName) {
        auto& protocol = *document.GetHangingProtocolManager().GetHangingProtocolByName(protocolName);
        document.SelectHangingProtocol(protocol);
        document.BuildDisplaySets(protocol.GetNumberOfMonitors());
        for (auto* image : document.GetWorkList().GetSelectedImages())
            document.OnImageLoaded(*image);
        Names shown;
        for (const auto& monitor : protocol.GetMonitors())
            for (const auto& viewPort : monitor.GetViewPorts())
                shown.push_back(FindImages(viewPort.mDisplayCriteria));
        return shown;
    }

private:
    void AddImage(std::unique_ptr<DMDataset> dataset) {
        DMDicomTreeElement* parent = &document.GetWorkList();
        for (const auto& [level, tag] : {std::pair(level::Patient, tag::PatientID),
                                         {level::Study, tag::StudyInstanceUID},
                                         {level::Series, tag::SeriesInstanceUID}}) {
            std::string uid;
            dataset->FindString(tag, uid);
            auto& element = elements[uid];
            if (!element) {
                parent->AddChild(CreateTreeElement(*dataset, level));
                element = parent->GetChildren().back().get();
            }
            parent = element;
        }
        auto image = CreateTreeElement(std::move(dataset));
        image->ValidateDataset();
        parent->AddChild(std::move(image));
    }

    std::string FindImages(const DMCriteriumCollection& criteria) {
        const auto& displaySets = document.GetDisplaySets();
        const auto* set = displaySets.FindFilledDisplaySet(displaySets.ResolveRecencyCriteria(criteria),
                                                           DMDisplaySetManager::Reports::Excluded);
        if (!set)
            return "";
        const auto getValue = [image = set->GetImage(0)](std::uint32_t tag) {
            return image->GetAttributeValue(tag, Relatives::Ancestors).value_or("");
        };
        const auto view = getValue(tag::ViewPosition);
        return getValue(tag::StudyDate).substr(0, 4) + " " + (view.empty() ? getValue(tag::SeriesDescription) : view);
    }

    DMLumedraDoc document;
    std::map<std::string, DMDicomTreeElement*> elements; // by their UIDs
};

} // namespace

TEST(BuiltInProtocolsForStudies, AreThoseOfTheirModalityAndBodyPart) {
    const std::pair<Studies, Names> cases[] = {
        {{samples::CtThorax},
         {"ScoutLines (CT)", "THORAX-MEDIASTINUM", "ScoutLines 1x2 (CT) (S)", "THORAX-MEDIASTINUM 1X2 (S)"}},
        {{samples::CrThorax}, {"AP-LAT (CR)", "CR", "THORAX PA-LAT (S)", "THORAX LAT-PA (S)", "AP-LAT 1x2 (CR)(S)"}},
        {{samples::DxThorax, samples::DxThorax},
         {"AP-LAT (DX)", "OLD-NEW LAT (DX)", "OLD-NEW-NEW-OLD (DX)", "OLD-OLD-NEW-NEW (DX)", "AP-LAT 1x2 (DX)(S)",
          "OLD-NEW AP (DX)(S)", "OLD-NEW LAT (DX)(S)", "OLD-NEW PA&LAT 2X2 (DX)(S)"}},
        {{samples::Mammography}, {"MAMMO 2X2 (MG) (S)", "MAMMO CRAN CAU (MG) (S)", "MAMMO OBLIQUE (MG) (S)"}},
        {{samples::Ultrasound}, {}},
    };
    for (auto [studies, names] : cases) {
        names.insert(names.end(), {"1 X 1", "2 X 2", "1 X 2", "2 X 1"});
        EXPECT_EQ(OpenedStudies(studies).FindProtocols(), names);
    }
}

TEST(BuiltInProtocolsForStudies, ShowTheImagesThatTheirNamesPromise) {
    struct Case {
        Studies studies;
        const char* protocol;
        Names viewPorts;
    };
    const Case cases[] = {
        {{samples::CtThorax}, "ScoutLines (CT)", {"2024 Localizer", "2024 Thorax venous, soft tissue"}},
        {{samples::CtThorax, samples::CtThorax},
         "THORAX-MEDIASTINUM",
         {"2024 Thorax venous, soft tissue", "2024 Thorax venous, soft tissue"}},
        {{samples::MrBrain}, "T1-T2-PROTON 1X3 (S)", {"2024 T1 SE sag", "2024 T2 TSE ax", ""}},
        {{samples::MrBrain}, "ScoutLines T2 (MR)", {"", "2024 T1 SE sag", "2024 T2 TSE ax"}},
        {{samples::CrThorax}, "THORAX LAT-PA (S)", {"2024 LL", "2024 PA"}},
        {{samples::CrThorax, samples::CrThorax, samples::CrThorax},
         "OLD-NEW-NEW-OLD (CR)",
         {"2023 PA", "2024 PA", "2024 LL", "2023 LL"}},
        {{samples::DxThorax, samples::DxThorax},
         "OLD-NEW PA&LAT 2X2 (DX)(S)",
         {"2023 PA", "2023 LL", "2024 PA", "2024 LL"}},
        {{samples::Mammography}, "MAMMO 2X2 (MG) (S)", {"2024 RCC", "2024 LCC", "2024 RMLO", "2024 LMLO"}},
        {{samples::Mammography, samples::Mammography}, "MAMMO OLD-NEW LEFT CC (MG) (S)", {"2023 LCC", "2024 LCC"}},
    };
    for (const auto& [studies, protocol, viewPorts] : cases)
        EXPECT_EQ(OpenedStudies(studies).Show(protocol), viewPorts) << protocol;
}
