#include "StudyDataModel/Sorting/DMSortByNumber.h"

#include "LumedraInfrastructure/Values/Numbers.h"

#include <cmath>

DMSortMethod::Value DMSortByNumber::ReadValue(const DMFrame& frame) const {
    const double number = LeadingNumber(ReadText(frame));
    return std::isnan(number) ? 0 : number; // what is no number has no place in an order
}
