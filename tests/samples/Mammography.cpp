#include "samples/Geometry.h"
#include "samples/Header.h"
#include "samples/Marker.h"
#include "samples/Noise.h"

#include <algorithm>
#include <array>

namespace samples {

namespace {

struct View {
    int number;
    bool right;
    bool oblique;
    const char* name;
    const char* patientOrientation;
};

constexpr std::array views{
    View{1, true, false, "RCC", "P\\L"},
    View{2, false, false, "LCC", "A\\R"},
    View{3, true, true, "RMLO", "P\\FL"},
    View{4, false, true, "LMLO", "A\\FR"},
};

constexpr float spacing = 0.07f; // millimetres
constexpr int columns = 3328, rows = 4096;

// A place in the pressed breast, in millimetres: `out` from the chest wall towards the nipple, `down` from the nipple's
// height. Down is to the middle of the body in a cranio-caudal view, to the feet in an oblique one.
struct Place {
    float out;
    float down;
};

constexpr float nippleOut = 104;

float InsideSkin(const View& view, Place place) {
    const float wave = 2 * Noise(place.down / 40, view.number);
    if (!view.oblique || place.down > 0) {
        const float height = view.oblique ? 88 : 92;
        const float radius = std::sqrt(Square(place.out / nippleOut) + Square(place.down / height));
        return (1 - radius) * 92 + wave * Step(0.2f, 0.6f, radius);
    }
    // Up to the armpit
    const float edge = nippleOut - 26 * Step(0, -110, place.down);
    return (edge - place.out) * 0.9f + wave;
}

// The chest muscle comes into oblique views as a wedge from above.
float InsideMuscle(const View& view, Place place) {
    return view.oblique ? 18 - place.out - 0.58f * (place.down + 20) + 4 * Noise(place.down / 45, 3.3f) : -100.0f;
}

// 0 is fat, 1 gland. Strands run towards the nipple, with lobules of fat between them.
float Gland(const View& view, Place place) {
    // The same breast pressed another way looks alike, not the same.
    const float seed = (view.right ? 3.7f : 41.3f) + (view.oblique ? 0.6f : 0);
    const float toNipple = std::hypot(nippleOut - place.out, place.down);
    const float around = std::atan2(place.down, nippleOut + 8 - place.out);
    const float warp = Fractal(place.out / 24, place.down / 24 + seed, 0, 3);
    const float strands = Fractal(around * 5 + warp * 0.8f, toNipple / 42 + seed, 0, 5, 0.62f);
    const float lobules = Fractal(place.out / 13 + warp, place.down / 13 - warp + seed, 0, 5, 0.6f);
    const float disc = 1 - std::hypot((place.out - 58) / 50, (place.down + 6) / 56);
    const float amount = 0.75f * disc + 0.55f * strands + 0.45f * lobules + 0.05f;
    const float ligaments =
        Square(std::max(0.0f, 1 - 9 * std::fabs(Fractal((place.out + place.down) / 26 - warp,
                                                        (place.down - place.out) / 19 + seed + warp, 0, 3))));
    return 1.1f * Step(-0.2f, 1.15f, amount) + 0.11f * ligaments;
}

// What the radiologist looks for: in the left breast, above and outside, with a prior on which it was smaller
struct Lesion {
    Place centre;
    float radius;
    int calcifications;
};

Lesion LesionOf(const View& view, int examination) {
    const float growth = static_cast<float>(std::min(examination, 4));
    return {{62, view.oblique ? -34.0f : -30.0f}, 1.5f + 2 * growth, 4 + 5 * static_cast<int>(growth)};
}

float Mass(const Lesion& lesion, Place place) {
    const float x = place.out - lesion.centre.out, y = place.down - lesion.centre.down;
    const float distance = std::hypot(x, y);
    if (distance > 5 * lesion.radius)
        return 0;
    const float spikes = Step(0.15f, 0.5f, Noise(std::atan2(y, x) * 5, distance / 30, 9.1f));
    const float core = Step(1.15f, 0.6f, distance / lesion.radius + 0.3f * Noise(x / 3, y / 3));
    return 0.42f * core + 0.2f * spikes * Step(3.2f, 0.8f, distance / lesion.radius);
}

void AddCalcifications(Picture& picture, const View& view, const Lesion& lesion, float pixel) {
    const auto add = [&](Place place, float size, float brightness) {
        const float x = (view.right ? columns * spacing - place.out : place.out) / pixel;
        const float y = (place.down + rows * spacing / 2) / pixel;
        picture.AddDisc(x, y, size / pixel, size * 0.8f / pixel, brightness);
    };
    if (!view.right)
        for (int index = 0; index < lesion.calcifications; ++index)
            add({lesion.centre.out + 6 * Grain(index, 1), lesion.centre.down + 5 * Grain(index, 2)},
                0.12f + 0.2f * Uniform(index, 3), 0.45f);
    // Harmless ones, larger and round, on both sides
    for (int index = 0; index < 3; ++index)
        add({40 + 40 * Uniform(index, view.number, 4), 60 * Uniform(index, view.number, 5) - 25}, 0.5f, 0.35f);
}

// 0 is black, 1 white.
Picture Expose(const View& view, int examination, int matrix) {
    const float pixel = spacing * rows / static_cast<float>(matrix);
    const float width = columns * spacing;
    const Lesion lesion = LesionOf(view, examination);
    Picture picture(static_cast<int>(width / pixel), matrix);
    for (int row = 0; row < picture.rows; ++row)
        for (int column = 0; column < picture.columns; ++column) {
            const float x = (static_cast<float>(column) + 0.5f) * pixel;
            const Place place{view.right ? width - x : x,
                              (static_cast<float>(row) + 0.5f) * pixel - rows * spacing / 2};
            const float nipple = 5 - std::hypot(place.out - nippleOut + 1, place.down);
            const float inside = std::max(InsideSkin(view, place), nipple);
            if (inside < 0)
                continue;
            const float thickness = 0.3f + 0.7f * Step(0, 14, inside);
            const float skin = 0.14f * Step(2.2f, 1.2f, inside);
            const float muscle = Step(-0.8f, 0.8f, InsideMuscle(view, place));
            const float fibres = 0.62f + 0.05f * Fractal(place.out / 5 + place.down / 9, place.down / 60, 0, 4);
            float tissue = Mix(0.24f + 0.5f * Gland(view, place) * Step(2, 12, inside), fibres, muscle);
            if (!view.right)
                tissue += Mass(lesion, place) * (1 - 0.5f * tissue);
            picture.At(column, row) =
                thickness * (tissue + skin) + 0.012f * Grain(column, row, view.number + 10 * examination);
        }
    AddCalcifications(picture, view, lesion, pixel);
    const float letter = 9 / pixel;
    DrawMarker(picture, view.name, view.right ? letter : static_cast<float>(picture.columns) - 5 * letter, letter,
               letter, 1);
    return picture;
}

std::unique_ptr<DcmDataset> MakeView(const Examination& examination, const View& view) {
    const int matrix = examination.matrix ? examination.matrix : rows;
    const Picture picture = Expose(view, examination.number, matrix);
    const double pixel = spacing * rows / static_cast<double>(matrix);
    auto dataset = MakeDataset(
        examination, {view.number, "MG", view.name, UID_DigitalMammographyXRayImageStorageForPresentation, "MG1"}, 1);
    Put(*dataset, {
                      {DCM_ImageType, "ORIGINAL\\PRIMARY\\"},
                      {DCM_StudyDescription, "Mammography, both sides"},
                      {DCM_ProtocolName, view.name},
                      {DCM_PresentationIntentType, "FOR PRESENTATION"},
                      {DCM_BodyPartExamined, "BREAST"},
                      {DCM_ImageLaterality, view.right ? "R" : "L"},
                      {DCM_ViewPosition, view.oblique ? "MLO" : "CC"},
                      {DCM_PatientOrientation, view.patientOrientation},
                      {DCM_ImagerPixelSpacing, Decimals({pixel, pixel})},
                      {DCM_PixelIntensityRelationship, "LOG"},
                      {DCM_PixelIntensityRelationshipSign, "1"},
                      {DCM_RescaleIntercept, "0"},
                      {DCM_RescaleSlope, "1"},
                      {DCM_RescaleType, "US"},
                      {DCM_PresentationLUTShape, "IDENTITY"},
                      {DCM_LossyImageCompression, "00"},
                      {DCM_BurnedInAnnotation, "NO"},
                      {DCM_DetectorType, "DIRECT"},
                      {DCM_PositionerType, "MAMMOGRAPHIC"},
                      {DCM_PositionerPrimaryAngle, view.oblique ? (view.right ? "-45" : "45") : "0"},
                      {DCM_OrganExposed, "BREAST"},
                      {DCM_KVP, "29"},
                      {DCM_BodyPartThickness, "52"},
                      {DCM_CompressionForce, "110"},
                      {DCM_BreastImplantPresent, "NO"},
                      {DCM_PartialView, "NO"},
                      {DCM_WindowCenter, "1800"},
                      {DCM_WindowWidth, "3200"},
                  });
    Check(dataset->insertEmptyElement(DCM_AcquisitionContextSequence));
    PutCode(*dataset, DCM_AnatomicRegionSequence, "T-04000", "SRT", "Breast");
    PutCode(*dataset, DCM_ViewCodeSequence, view.oblique ? "R-10226" : "R-10242", "SRT",
            view.oblique ? "medio-lateral oblique" : "cranio-caudal");
    DcmItem* viewCode = nullptr;
    Check(dataset->findAndGetSequenceItem(DCM_ViewCodeSequence, viewCode));
    Check(viewCode->insertEmptyElement(DCM_ViewModifierCodeSequence));

    std::vector<std::uint16_t> pixels(picture.pixels.size());
    std::ranges::transform(picture.pixels, pixels.begin(), [](float value) {
        return static_cast<std::uint16_t>(std::lround(std::clamp(value, 0.0f, 1.0f) * 4095));
    });
    PutPixels(*dataset, {picture.columns, picture.rows, 12}, pixels);
    return dataset;
}

} // namespace

Images Mammography(const Examination& examination) {
    Images images;
    for (const View& view : views)
        images.push_back([=, &view] { return MakeView(examination, view); });
    return images;
}

} // namespace samples
