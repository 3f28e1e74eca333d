#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"

namespace test {

// The description of what the action throws; empty when it throws nothing.
template <class Action>
std::string FailureOf(Action action) {
    try {
        action();
    } catch (const DMException& exception) {
        return exception.GetDescription();
    }
    return {};
}

// Its error code; SUCCESS when it throws nothing.
template <class Action>
DMErrorCode ErrorOf(Action action) {
    try {
        action();
    } catch (const DMException& exception) {
        return exception.GetErrorCode();
    }
    return DMBasicErrorCode::SUCCESS;
}

} // namespace test
