#include "StudyDataModel/WorkList/StudiesOfOneDay.h"

#include <QDateTime>

#include <chrono>

using namespace std::chrono_literals;

namespace {

QDateTime GetMoment(const StudyBegin& study) {
    constexpr std::size_t hoursAndMinutes = 4;
    return QDateTime::fromString(QString::fromStdString(study.date + study.time.substr(0, hoursAndMinutes)),
                                 "yyyyMMddHHmm");
}

} // namespace

bool AreOfOneDay(const StudyBegin& one, const StudyBegin& other) {
    if (one.date == other.date)
        return !one.date.empty();
    const QDateTime begin = GetMoment(one), end = GetMoment(other);
    return begin.isValid() && end.isValid() && std::chrono::abs(end - begin) < 12h;
}
