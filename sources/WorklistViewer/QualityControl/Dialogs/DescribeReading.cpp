#include "WorklistViewer/QualityControl/Dialogs/DescribeReading.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

#include <set>

namespace {

// Somebody may have read it since it was listed.
bool IsDiagnosed(const DMQCAction& action, std::uint32_t key) {
    const auto isMarked = [](const auto& element) { return GetStoredValue(*element, tag::Diagnosed) == "Y"; };
    std::set<std::string> values;
    for (const auto* const image : action.GetSources())
        values.insert(GetStoredValue(*image, key));
    try {
        return std::ranges::any_of(values, [&](const std::string& value) {
            DMDicomTreeElement studies(level::WorkList);
            DMQCActionEdit::FlatQueryAndWait(studies, {key, tag::Diagnosed}, action.GetArchiveLocation(),
                                             DMSearchFilter("", {DMDicomAttribute(key, value)}, false));
            return std::ranges::any_of(studies.GetChildren(), [&](const auto& study) {
                return isMarked(study) && GetStoredValue(*study, key) == value; // some search by the beginning
            });
        });
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        return std::ranges::any_of(action.GetSources(), isMarked);
    }
}

} // namespace

std::string DescribeReading(const DMQCAction& action, std::uint32_t key) {
    return IsDiagnosed(action, key) ? "\nThe study has been marked as diagnosed." : "";
}
