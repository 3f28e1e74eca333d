#include "LumedraDataModel/BuiltInProtocols/ViewPortWord.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

const ViewPortStyle radiograph{.overlayConfiguration = text::PatientDataLeft};
const ViewPortStyle atRightEdge{.overlayConfiguration = text::PatientDataLeft, .alignment = ImageAlignment::Right};
const ViewPortStyle atLeftEdge{.overlayConfiguration = text::PatientDataRight, .alignment = ImageAlignment::Left};
const ViewPortStyle ctSlice{.overlayConfiguration = text::CtOverlay};
const ViewPortStyle ctScout{.overlayConfiguration = text::CtOverlay, .isScout = true};
const ViewPortStyle ctLungs{.overlayConfiguration = text::CtOverlay, .windowPresets = {text::CtLungs1}};
const ViewPortStyle ctMediastinum{.overlayConfiguration = text::CtOverlay,
                                  .windowPresets = {text::CtMediastinum, text::CtLungs1}};
const ViewPortStyle mrSlice{.overlayConfiguration = text::MrOverlay};
const ViewPortStyle mrScout{.overlayConfiguration = text::MrOverlay, .isScout = true};

std::vector<ViewPortWord> MakeWords() {
    using enum CriteriumOperator;
    const auto mostRecent = GetRecencyName(1), secondMostRecent = GetRecencyName(3);
    const auto axial = GetPlaneName(ImagePlane::Axial), coronal = GetPlaneName(ImagePlane::Coronal),
               sagittal = GetPlaneName(ImagePlane::Sagittal);
    // In milliseconds
    const DMCriterium shortRepetition(tag::RepetitionTime, LessThan, {"1000"}),
        longRepetition(tag::RepetitionTime, GreaterOrEqual, {"1000"}), earlyEcho(tag::EchoTime, LessThan, {"50"}),
        lateEcho(tag::EchoTime, GreaterOrEqual, {"50"});
    return {
        {"", "new", {{tag::StudyDate, IsEqual, {mostRecent}}}},
        {"", "old", {{tag::StudyDate, IsEqual, {secondMostRecent}}}},
        {"", ">", {}, atRightEdge},

        // On CR the view of a chest is known by its view position, any other one by the name of the protocol.
        {"CR", "PA", {{tag::ViewPosition, IsEqual, {"PA", "AP"}}}, atRightEdge},
        {"CR", "LAT", {{tag::ViewPosition, NotEqual, {"AP", "PA"}}}, atRightEdge},
        {"CR", "frontal", {{tag::ProtocolName, Contains, {"AP", "PA"}}}, radiograph},
        {"CR", "lateral", {{tag::ProtocolName, ContainsNot, {"AP", "PA"}}}, radiograph},
        {"DX", "frontal", {{tag::ViewPosition, IsEqual, {"AP", "PA"}}}, radiograph},
        {"DX", "lateral", {{tag::ViewPosition, NotEqual, {"AP", "PA"}}}, radiograph},

        // Both breasts lie against the middle of the screen.
        {"CR", "RCC", {{tag::ProtocolName, IsEqual, {"CC (R) Cr-Ca"}}}, atRightEdge},
        {"CR", "LCC", {{tag::ProtocolName, IsEqual, {"CC (L) Cr-Ca"}}}, atLeftEdge},
        {"CR", "RMLO", {{tag::ProtocolName, IsEqual, {"MLO (R) MLO"}}}, atRightEdge},
        {"CR", "LMLO", {{tag::ProtocolName, IsEqual, {"MLO (L) MLO"}}}, atLeftEdge},
        {"MG", "RCC", {{tag::ViewPosition, Contains, {"RCC"}}}, atRightEdge},
        {"MG", "LCC", {{tag::ViewPosition, Contains, {"LCC"}}}, atLeftEdge},
        {"MG", "RMLO", {{tag::ViewPosition, Contains, {"RMLO"}}}, atRightEdge},
        {"MG", "LMLO", {{tag::ViewPosition, Contains, {"LMLO"}}}, atLeftEdge},

        {"CT", "axial", {{tag::ImagePlane, IsEqual, {axial}}}, ctSlice},
        {"CT", "coronal+sagittal", {{tag::ImagePlane, IsEqual, {coronal, sagittal}}}, ctScout},
        {"CT", "lungs", {}, ctLungs},
        {"CT", "mediastinum", {}, ctMediastinum},

        {"MR", "axial", {{tag::ImagePlane, IsEqual, {axial}}}, mrSlice},
        {"MR", "axial+sagittal", {{tag::ImagePlane, IsEqual, {axial, sagittal}}}, mrSlice},
        {"MR", "coronal", {{tag::ImagePlane, IsEqual, {coronal}}}, mrScout},
        {"MR", "sagittal", {{tag::ImagePlane, IsEqual, {sagittal}}}, mrScout},
        {"MR", "T1", {shortRepetition}, mrSlice},
        {"MR", "T2", {longRepetition, lateEcho}, mrSlice},
        {"MR", "proton", {longRepetition, earlyEcho}, mrSlice},
    };
}

} // namespace

const ViewPortWord& GetViewPortWord(std::string_view modality, std::string_view text) {
    static const auto words = MakeWords();
    const auto found = std::ranges::find_if(words, [=](const auto& word) {
        return word.text == text && (word.modality.empty() || word.modality == modality);
    });
    if (found == words.end())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Unknown images: " + std::string(text) + ".\n");
    return *found;
}
