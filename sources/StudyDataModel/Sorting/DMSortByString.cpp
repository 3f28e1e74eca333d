#include "StudyDataModel/Sorting/DMSortByString.h"

DMSortMethod::Value DMSortByString::ReadValue(const DMFrame& frame) const {
    const std::string text = ReadText(frame);
    return text.empty() ? Value() : text;
}
