#include "samples/Header.h"
#include "samples/Marker.h"
#include "samples/Radiograph.h"
#include "samples/Thorax.h"

namespace samples {

namespace {

struct View {
    int number;
    Thorax::Direction direction;
    const char* position;           // View Position
    const char* patientOrientation; // where the rows and where the columns lead
    const char* protocol;
    const char* code; // SNOMED code and meaning of the view
    const char* meaning;
};

constexpr View frontal{1, Thorax::Direction::FromBehind, "PA", "L\\F", "THORAX PA", "R-10214", "postero-anterior"};
constexpr View lateral{2, Thorax::Direction::FromTheSide, "LL", "P\\F", "THORAX LAT", "R-10236", "left lateral"};

Picture Expose(const Thorax& thorax, const View& view, const Detector& detector, int seed) {
    const float width = detector.spacing * static_cast<float>(detector.columns);
    const float height = detector.spacing * static_cast<float>(detector.rows);
    const float head = height / 2 + 5;
    Picture picture =
        Develop(thorax.Shadow(view.direction, -width / 2, head, detector.spacing, detector.columns, detector.rows),
                detector.spacing, seed);
    const char* marker = view.direction == Thorax::Direction::FromBehind ? "R" : "L";
    DrawMarker(picture, marker, 14 / detector.spacing, 16 / detector.spacing, 14 / detector.spacing, 1);
    return picture;
}

void PutView(DcmDataset& dataset, const View& view) {
    Put(dataset, {
                     {DCM_StudyDescription, "Thorax PA and lateral"},
                     {DCM_BodyPartExamined, "CHEST"},
                     {DCM_ViewPosition, view.position},
                     {DCM_PatientOrientation, view.patientOrientation},
                     {DCM_KVP, "125"},
                     {DCM_ExposureTime, "8"},
                     {DCM_XRayTubeCurrent, "320"},
                     {DCM_DistanceSourceToDetector, "1800"},
                 });
}

std::unique_ptr<DcmDataset> MakeCr(const Examination& examination, const Thorax& thorax, const View& view) {
    const Detector cassette = Scaled({0.2f, 1760, 2140}, examination.matrix);
    auto dataset =
        MakeDataset(examination, {view.number, "CR", view.protocol, UID_ComputedRadiographyImageStorage, "CR1"}, 1);
    PutView(*dataset, view);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY"},
                      {DCM_ProtocolName, view.protocol},
                      {DCM_PlateType, "35 x 43 cm"},
                      {DCM_ImagerPixelSpacing, Decimals({cassette.spacing, cassette.spacing})},
                  });
    PutExposure(*dataset, Expose(thorax, view, cassette, examination.number), "MONOCHROME1");
    return dataset;
}

std::unique_ptr<DcmDataset> MakeDx(const Examination& examination, const Thorax& thorax, const View& view) {
    const Detector panel = Scaled({0.143f, 2448, 2992}, examination.matrix);
    auto dataset =
        MakeDataset(examination, {1, "DX", "Thorax", UID_DigitalXRayImageStorageForPresentation, "DX1"}, view.number);
    PutView(*dataset, view);
    PutCode(*dataset, DCM_ViewCodeSequence, view.code, "SRT", view.meaning);
    PutCode(*dataset, DCM_AnatomicRegionSequence, "T-D3000", "SRT", "Chest");
    Put(*dataset, {
                      {DCM_ProtocolName, "THORAX"},
                  });
    PutDigitalDetector(*dataset, panel);
    PutExposure(*dataset, Expose(thorax, view, panel, examination.number), "MONOCHROME2");
    return dataset;
}

template <typename Maker>
Images BothViews(const Examination& examination, Maker make) {
    const auto thorax =
        std::make_shared<Thorax>(1, 3.0f + 1.5f * static_cast<float>(examination.number), Posture::Standing);
    Images images;
    for (const View& view : {frontal, lateral})
        images.push_back([=] { return make(examination, *thorax, view); });
    return images;
}

} // namespace

Images CrThorax(const Examination& examination) {
    return BothViews(examination, MakeCr);
}

Images DxThorax(const Examination& examination) {
    return BothViews(examination, MakeDx);
}

} // namespace samples
