#include "PixelPipeline/Values/EvenUptake.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <QTime>

#include <algorithm>
#include <cmath>

namespace {

double GetNumber(const DMDataset& dataset, std::uint32_t tag) {
    double number = 0;
    dataset.FindFloat64(tag, number);
    return number;
}

QTime GetTime(const DMDataset& dataset, std::uint32_t tag) {
    return QTime::fromString(QString::fromStdString(dataset.FindValue(tag).value_or("")).left(6), "HHmmss");
}

// The pixels tell what there was when the scan began, or else, by "ADMIN", at the injection. The later acquisition
// times are those of the next parts of the body.
double GetSecondsUntilScan(const DMDataset& image, const DMDataset& injection) {
    const QTime injected = GetTime(injection, tag::RadiopharmaceuticalStartTime);
    const QTime series = GetTime(image, tag::SeriesTime), acquisition = GetTime(image, tag::AcquisitionTime);
    const QTime scan = series.isValid() && acquisition.isValid() ? std::min(series, acquisition) : series;
    if (!injected.isValid() || !scan.isValid() || image.FindValue(tag::DecayCorrection) == "ADMIN")
        return 0;
    constexpr int day = 24 * 60 * 60;
    const int seconds = injected.secsTo(scan);
    return seconds < 0 ? seconds + day : seconds;
}

} // namespace

std::optional<double> FindEvenUptake(const DMDataset& image) {
    DMDataset injection;
    if (image.FindValue(tag::Units) != "BQML" ||
        image.GetSequenceItem(tag::RadiopharmaceuticalInformationSequence, 0, injection) != DMBasicErrorCode::SUCCESS)
        return std::nullopt;
    const double dose = GetNumber(injection, tag::RadionuclideTotalDose);
    const double halfLife = GetNumber(injection, tag::RadionuclideHalfLife);
    const double millilitres = GetNumber(image, tag::PatientWeight) * 1000; // a body is about as heavy as water
    if (dose <= 0 || millilitres <= 0)
        return std::nullopt;
    const double left = halfLife > 0 ? std::exp2(-GetSecondsUntilScan(image, injection) / halfLife) : 1;
    return dose * left / millilitres;
}
