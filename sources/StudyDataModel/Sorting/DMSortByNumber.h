#pragma once

#include "StudyDataModel/Sorting/DMSortMethod.h"

// By size, with fractions. An image without a number counts as 0.
class DMSortByNumber : public DMSortMethod {
public:
    using DMSortMethod::DMSortMethod;

protected:
    Value ReadValue(const DMFrame& frame) const override;
};
