#include "PixelPipeline/Values/EvenUptake.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <QDateTime>

#include <algorithm>
#include <cmath>

namespace {

double GetNumber(const DMDataset& dataset, std::uint32_t tag) {
    double number = 0;
    dataset.FindFloat64(tag, number);
    return number;
}

QDate GetDate(const DMDataset& dataset, std::uint32_t tag) {
    return QDate::fromString(QString::fromStdString(dataset.FindValue(tag).value_or("")).left(8), "yyyyMMdd");
}

QTime ParseTime(const std::string& text) {
    return QTime::fromString(QString::fromStdString(text).left(6), "HHmmss");
}

QTime GetTime(const DMDataset& dataset, std::uint32_t tag) {
    return ParseTime(dataset.FindValue(tag).value_or(""));
}

// Of the series or the acquisition. Where no date is told at all, both are of one day, whichever that is.
QDate FindDate(const DMDataset& image, std::uint32_t tag) {
    for (const auto told : {tag, tag::StudyDate})
        if (const QDate date = GetDate(image, told); date.isValid())
            return date;
    return {2000, 1, 1};
}

// The series may be as late as its reconstruction. The later acquisitions are those of the next parts of the body.
QDateTime FindBeginOfScan(const DMDataset& image) {
    QDateTime begin;
    for (const auto& [dateTag, timeTag] :
         {std::pair(tag::SeriesDate, tag::SeriesTime), {tag::AcquisitionDate, tag::AcquisitionTime}}) {
        const QDateTime time(FindDate(image, dateTag), GetTime(image, timeTag), Qt::UTC);
        if (time.isValid() && (!begin.isValid() || time < begin))
            begin = time;
    }
    return begin;
}

QTime GetTimeOfInjection(const DMDataset& injection) {
    constexpr std::size_t dateLength = 8;
    const QTime time = GetTime(injection, tag::RadiopharmaceuticalStartTime);
    const std::string dateTime = injection.FindValue(tag::RadiopharmaceuticalStartDateTime).value_or("");
    return time.isValid() || dateTime.size() <= dateLength ? time : ParseTime(dateTime.substr(dateLength));
}

// The pixels tell what there was when the scan began, or else, by "ADMIN", at the injection.
std::optional<double> FindSecondsUntilScan(const DMDataset& image, const DMDataset& injection, double halfLife) {
    if (image.FindValue(tag::DecayCorrection) == "ADMIN")
        return 0;
    const QDateTime scan = FindBeginOfScan(image);
    const QTime time = GetTimeOfInjection(injection);
    if (!scan.isValid() || !time.isValid())
        return std::nullopt;
    constexpr double hour = 60 * 60, day = 24 * hour;
    const auto isPossible = [&](double seconds) { // a bit less than none when the scan has begun first
        return seconds > -hour && seconds < 10 * halfLife;
    };
    const QDateTime injected(GetDate(injection, tag::RadiopharmaceuticalStartDateTime), time, Qt::UTC);
    if (injected.isValid())
        if (const double seconds = injected.secsTo(scan); isPossible(seconds))
            return seconds;
    // Without a date, or with one that is no longer true as names are hidden, it was the last such time before the
    // scan, unless the activity lasts for days.
    double seconds = time.secsTo(scan.time());
    if (seconds <= -hour)
        seconds += day;
    return halfLife < day / 4 && isPossible(seconds) ? std::optional(seconds) : std::nullopt;
}

// In Bq. Some devices tell it in MBq, as for scintigrams. Zero: it may be in mCi, or in whatever else.
double GetDose(const DMDataset& injection) {
    constexpr double megabecquerel = 1e6, least = 20, most = 1e5;
    const double told = GetNumber(injection, tag::RadionuclideTotalDose);
    if (told >= megabecquerel)
        return told;
    return told >= least && told < most ? told * megabecquerel : 0;
}

// None unless the scanner has told what makes SUVs of its counts.
std::optional<double> FindCountsOfEvenUptake(const DMDataset& image) {
    std::string creator;
    image.FindString(tag::PrivateCreator7053, creator);
    const double factor = creator == "Philips PET Private Group" ? GetNumber(image, tag::SUVFactor) : 0;
    return factor > 0 ? std::optional(1 / factor) : std::nullopt;
}

} // namespace

std::optional<double> FindEvenUptake(const DMDataset& image) {
    const std::string units = image.FindValue(tag::Units).value_or(""),
                      type = image.FindValue(tag::SUVType).value_or("");
    if (units == "GML" && (type.empty() || type == "BW"))
        return 1; // the pixels are SUVs, their ratio to it
    if (units == "CNTS")
        return FindCountsOfEvenUptake(image);
    DMDataset injection;
    if (units != "BQML" ||
        image.GetSequenceItem(tag::RadiopharmaceuticalInformationSequence, 0, injection) != DMBasicErrorCode::SUCCESS)
        return std::nullopt;
    const double dose = GetDose(injection);
    const double halfLife = GetNumber(injection, tag::RadionuclideHalfLife);
    const double millilitres = GetNumber(image, tag::PatientWeight) * 1000; // a body is about as heavy as water
    const auto seconds = FindSecondsUntilScan(image, injection, halfLife);
    if (dose <= 0 || halfLife <= 0 || millilitres <= 0 || !seconds)
        return std::nullopt;
    return dose * std::exp2(-*seconds / halfLife) / millilitres;
}

bool HasIncomparableCounts(const DMDataset& image) {
    const std::string units = image.FindValue(tag::Units).value_or("");
    return (units.ends_with("CNTS") || units.ends_with("CPS")) && !FindEvenUptake(image);
}
