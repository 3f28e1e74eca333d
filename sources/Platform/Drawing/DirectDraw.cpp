#include "Platform/Drawing/DirectDraw.h"

#include <utility>

namespace platform {

namespace {

DirectDrawDriver driver;

}

std::unique_ptr<DirectDraw> LoadDirectDraw(const std::string& monitor) {
    return driver ? driver(monitor) : nullptr;
}

DirectDrawDriver SetDirectDrawDriver(DirectDrawDriver newDriver) {
    return std::exchange(driver, std::move(newDriver));
}

} // namespace platform
