#pragma once

#include "StudyDataModel/Sorting/DMSortMethod.h"

// Byte by byte.
class DMSortByString : public DMSortMethod {
public:
    using DMSortMethod::DMSortMethod;

protected:
    Value ReadValue(const DMFrame& frame) const override;
};
