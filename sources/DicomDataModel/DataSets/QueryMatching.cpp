#include "DicomDataModel/DataSets/QueryMatching.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomStrings.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

std::string KeepDigits(std::string text) {
    std::erase_if(text, [](char character) { return character < '0' || character > '9'; });
    return text;
}

// The end may be less precise than the value: 10:15:30 does not lie behind 10:15.
bool LiesIn(const std::string& value, const std::string& range) {
    const auto dash = range.find('-');
    const std::string first = KeepDigits(range.substr(0, dash));
    const std::string last = dash == range.npos ? first : KeepDigits(range.substr(dash + 1));
    const std::string moment = KeepDigits(value);
    return !moment.empty() && first <= moment && (last.empty() || moment.substr(0, last.size()) <= last);
}

bool HasPattern(const std::string& value, const std::string& pattern) {
    auto expression = QRegularExpression::escape(QString::fromStdString(pattern));
    expression.replace("\\*", ".*").replace("\\?", ".");
    const QRegularExpression whole(QRegularExpression::anchoredPattern(expression),
                                   QRegularExpression::CaseInsensitiveOption |
                                       QRegularExpression::DotMatchesEverythingOption);
    return whole.match(QString::fromStdString(value)).hasMatch();
}

} // namespace

bool MeetsCondition(const std::string& value, const DMDicomAttribute& key) {
    if (key.GetValue().empty())
        return true;
    const auto representation = DMDicomDictionary::GetValueRepresentation(key.GetTag());
    const bool isMoment = representation == DMValueRepresentation::DA || representation == DMValueRepresentation::TM;
    const auto values = SplitString(value, '\\'), alternatives = SplitString(key.GetValue(), '\\');
    return std::ranges::any_of(alternatives, [&](const std::string& wanted) {
        return std::ranges::any_of(values, [&](const std::string& single) {
            return isMoment ? LiesIn(single, wanted) : HasPattern(single, wanted);
        });
    });
}
