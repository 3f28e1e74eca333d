#pragma once

#include "StudyDataModel/Sorting/DMSortMethod.h"

// By date, time or both, as the attribute has them.
class DMSortByTime : public DMSortMethod {
public:
    using DMSortMethod::DMSortMethod;

protected:
    Value ReadValue(const DMFrame& frame) const override;
};
