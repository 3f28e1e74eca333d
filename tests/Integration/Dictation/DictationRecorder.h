#pragma once

#include "Integration/Dictation/DictationServer.h"

#include <functional>
#include <map>

// Stands in for a dictation product: notes what its objects are made and called for, in the order of the calls. The
// first class is the one whose object begins with a dictation.
class DictationRecorder {
public:
    using Classes = std::vector<std::pair<std::string, std::string>>; // id and name

    explicit DictationRecorder(Classes all) : classes(std::move(all)) {
        for (const auto& [id, name] : classes)
            RegisterDictationServer(id, [this, name = name]() -> std::shared_ptr<DictationObject> {
                calls.push_back("new " + name);
                return std::make_shared<Object>(*this, name);
            });
    }
    DictationRecorder(const DictationRecorder&) = delete;
    ~DictationRecorder() {
        for (const auto& [id, name] : classes)
            RegisterDictationServer(id, nullptr);
    }

    std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

    std::function<std::int32_t()> start = [] { return dictation::started; };

private:
    class Object : public DictationObject {
    public:
        Object(DictationRecorder& recorder, std::string name) : recorder(recorder), name(std::move(name)) {}

    private:
        std::int32_t Call(int method, const std::vector<DictationArgument>& arguments) override {
            std::string call = name + " " + std::to_string(method);
            std::int32_t* output = nullptr;
            for (const DictationArgument& argument : arguments) {
                if (const auto* const text = std::get_if<std::string>(&argument))
                    call += " '" + *text + "'";
                else if (const auto* const object = std::get_if<std::shared_ptr<DictationObject>>(&argument))
                    call += " " + static_cast<const Object&>(**object).name;
                else
                    output = std::get<std::int32_t*>(argument);
            }
            recorder.calls.push_back(call);
            if (name != recorder.classes.front().second)
                return 0;
            const std::int32_t answer = recorder.start();
            return output ? (*output = answer, 0) : answer;
        }

        DictationRecorder& recorder;
        const std::string name;
    };

    const Classes classes;
    std::vector<std::string> calls;
};
