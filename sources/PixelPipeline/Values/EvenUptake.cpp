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

QTime ParseTime(const std::string& text) {
    return QTime::fromString(QString::fromStdString(text).left(6), "HHmmss");
}

QTime GetTime(const DMDataset& dataset, std::uint32_t tag) {
    return ParseTime(dataset.FindValue(tag).value_or(""));
}

QTime GetTimeOfInjection(const DMDataset& injection) {
    constexpr std::size_t dateLength = 8;
    const QTime time = GetTime(injection, tag::RadiopharmaceuticalStartTime);
    const std::string dateTime = injection.FindValue(tag::RadiopharmaceuticalStartDateTime).value_or("");
    return time.isValid() || dateTime.size() <= dateLength ? time : ParseTime(dateTime.substr(dateLength));
}

// The pixels tell what there was when the scan began, or else, by "ADMIN", at the injection. The later acquisition
// times are those of the next parts of the body.
std::optional<double> FindSecondsUntilScan(const DMDataset& image, const DMDataset& injection) {
    if (image.FindValue(tag::DecayCorrection) == "ADMIN")
        return 0;
    const QTime injected = GetTimeOfInjection(injection);
    const QTime series = GetTime(image, tag::SeriesTime), acquisition = GetTime(image, tag::AcquisitionTime);
    const QTime scan = series.isValid() && acquisition.isValid() ? std::min(series, acquisition) : series;
    if (!injected.isValid() || !scan.isValid())
        return std::nullopt;
    constexpr int day = 24 * 60 * 60;
    const int seconds = injected.secsTo(scan); // a bit less than none when the scan has begun first
    return seconds < -day / 2 ? seconds + day : seconds;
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
    const auto seconds = FindSecondsUntilScan(image, injection);
    if (dose <= 0 || halfLife <= 0 || millilitres <= 0 || !seconds)
        return std::nullopt;
    return dose * std::exp2(-*seconds / halfLife) / millilitres;
}
