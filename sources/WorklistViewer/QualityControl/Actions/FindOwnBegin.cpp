#include "WorklistViewer/QualityControl/Actions/FindOwnBegin.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "WorklistViewer/QualityControl/Actions/DMDate.h"
#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

#include <set>

std::optional<StudyBegin> FindOwnBegin(const std::vector<DMImage*>& images, const std::string& studyDate) {
    std::set<std::pair<std::string, std::string>> begins;
    for (const auto* const image : images)
        for (const auto& [dateTag, timeTag] : {std::pair(tag::SeriesDate, tag::SeriesTime),
                                               {tag::AcquisitionDate, tag::AcquisitionTime},
                                               {tag::ContentDate, tag::ContentTime}}) {
            const std::string date = GetStoredValue(*image, dateTag), time = GetStoredValue(*image, timeTag);
            const bool isTold = time.find_first_of("123456789") != time.npos; // some devices write midnight for all
            if (isTold && DMDate(DMDicomAttribute(tag::StudyDate, date.empty() ? studyDate : date)).IsValid())
                begins.emplace(date.empty() ? studyDate : date, time);
        }
    const auto ofDay = begins.lower_bound({studyDate, ""});
    const auto earliest = ofDay != begins.end() && ofDay->first == studyDate ? ofDay : begins.begin();
    return earliest == begins.end() ? std::nullopt : std::optional(StudyBegin{earliest->first, earliest->second});
}
