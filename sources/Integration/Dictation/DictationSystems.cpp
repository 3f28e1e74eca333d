#include "Integration/Dictation/DictationSystems.h"

#include "Integration/Dictation/DictationServer.h"

#include <thread>

using namespace std::chrono_literals;
using dictation::Call;
using dictation::Create;

namespace {

constexpr const char* g2Class = "{7576D634-0689-4AF4-8815-90B3E20F58BD}";

std::shared_ptr<DictationObject> TryToCreate(const std::string& classId) {
    try {
        return Create(classId);
    } catch (const dictation::Failure&) {
        return nullptr; // the first call says so
    }
}

} // namespace

std::int32_t DMSpeechSystemNone::CallStartDictation(const DictationOrder&) {
    return dictation::started;
}

std::int32_t DMSpeechSystemTest::CallStartDictation(const DictationOrder& order) {
    return Call(Create("{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}"), 7, {order.accessionNumber, order.study.person.name});
}

std::int32_t DMSpeechSystemINS::CallStartDictation(const DictationOrder& order) {
    constexpr auto startingTime = 1000ms; // which the product needs before it can be called
    if (!bridge) {
        bridge = Create("{6BBF39DF-FA78-482C-9309-436191554C3A}");
        std::this_thread::sleep_for(startingTime);
    }
    try {
        return Call(bridge, 8, {order.accessionNumber, order.study.person.name});
    } catch (const dictation::Failure& failure) {
        if (failure.GetStatus() != dictation::isBusy)
            bridge.reset(); // the product may have been closed: the next start finds it anew
        throw;
    }
}

std::int32_t DMSpeechSystemDictaphone::CallStartDictation(const DictationOrder& order) {
    std::int32_t result = 0;
    Call(Create("{1BCF8B98-3CD3-11D6-BB0F-0010A4ED4949}"), 7,
         {order.accessionNumber, order.study.person.name, &result});
    return result;
}

std::int32_t DMSpeechSystemG2Version2::CallStartDictation(const DictationOrder& order) {
    return Call(Create(g2Class), 7, {order.accessionNumber, order.study.person.name});
}

std::int32_t DMSpeechSystemG2Version3::CallStartDictation(const DictationOrder& order) {
    const auto product = Create(g2Class);
    mRequest = TryToCreate("{3F136325-8B0D-41C9-8651-97B55315C2F1}");
    mExamination = TryToCreate("{6F2CC679-BD84-4504-924F-DCCF23351A89}");
    mPatient = TryToCreate("{FE1FA954-E1A3-48D2-A994-A3DB4B06DCE7}");
    mExaminations = TryToCreate("{9F468892-E42C-4BAF-B997-38B54E43D982}");

    Call(mRequest, 8, {""});
    Call(mRequest, 12, {order.study.requestingPhysician});
    Call(mRequest, 10, {order.study.studyDate});
    Call(mExamination, 8, {order.study.accessionNumber});
    Call(mExamination, 10, {order.study.modality});
    Call(mExaminations, 7, {mExamination});
    Call(mPatient, 10, {order.study.person.id});
    Call(mPatient, 8, {order.study.person.name});
    Call(mPatient, 12, {order.study.person.birthDate});
    Call(mPatient, 14, {order.study.person.sex});
    Call(mExamination, 12, {order.textC});
    Call(mExamination, 14, {order.textD});
    return Call(product, 8, {mRequest, mExaminations, mPatient});
}
