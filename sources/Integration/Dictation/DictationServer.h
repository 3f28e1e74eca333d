#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// Dictation products are programs of others, and none comes with the workstation. Each has classes of objects, with ids
// and numbered methods. Whoever connects a product registers the classes that its adapter in DictationSystems.cpp
// calls. When the radiologist has finished, the product calls DictationFinished, a method of the workstation's service
// on the session bus.

class DictationObject;

// A text, an object of the same product, or a number that the method writes.
using DictationArgument = std::variant<std::string, std::shared_ptr<DictationObject>, std::int32_t*>;

class DictationObject {
public:
    virtual ~DictationObject() = default;

    // Calls the method at this place, counted from 0 with the three that every such object has. Answers its status; a
    // negative one is a failure. The user waits meanwhile, but no window does: the objects of a start live on a thread
    // of its own.
    virtual std::int32_t Call(int method, const std::vector<DictationArgument>& arguments) = 0;
};

using DictationObjectFactory = std::function<std::shared_ptr<DictationObject>()>;

void RegisterDictationServer(const std::string& classId, DictationObjectFactory factory); // null: it has gone

namespace dictation {

inline constexpr std::int32_t started = 0x40201;
inline constexpr auto isBusy = static_cast<std::int32_t>(0x80040201);
inline constexpr auto unknownClass = static_cast<std::int32_t>(0x80040154);
inline constexpr auto noObject = static_cast<std::int32_t>(0x80004003);
inline constexpr auto unspecified = static_cast<std::int32_t>(0x80004005);
inline constexpr auto noAnswer = static_cast<std::int32_t>(0x8001011F); // in time

// What a product has refused or could not do.
class Failure : public std::exception {
public:
    explicit Failure(std::int32_t status) : status(status) {}
    const char* what() const noexcept override { return "The dictation system has failed."; }
    std::int32_t GetStatus() const { return status; }

private:
    std::int32_t status;
};

// These throw a Failure.
std::shared_ptr<DictationObject> Create(const std::string& classId);
std::int32_t Call(const std::shared_ptr<DictationObject>& object, int method,
                  const std::vector<DictationArgument>& arguments); // null fails, too

} // namespace dictation
