#pragma once

#include "Integration/Dictation/DMSpeechSystem.h"

class DictationObject;

// The dictation systems that the workstation works with. Each knows the classes of its product, and what their methods
// take.

// For sites without a dictation system that still want their studies marked as diagnosed: it always agrees.
class DMSpeechSystemNone : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    std::string GetInstanceName() const override { return ""; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;
};

class DMSpeechSystemTest : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    std::string GetInstanceName() const override { return "CLSID_SpeechTest"; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;
};

class DMSpeechSystemINS : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    std::string GetInstanceName() const override { return "IINS_ComBridgePtr"; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;

    std::shared_ptr<DictationObject> bridge; // kept from the first start on, as long as it works
};

class DMSpeechSystemDictaphone : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    int GetCompletedResultCode() const override { return 1; }
    std::string GetInstanceName() const override { return "CLSID_PSLink"; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;
};

class DMSpeechSystemG2Version2 : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    std::string GetInstanceName() const override { return "CLSID_G2Velto"; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;
};

class DMSpeechSystemG2Version3 : public DMSpeechSystem {
public:
    using DMSpeechSystem::DMSpeechSystem;

private:
    std::string GetInstanceName() const override { return "CLSID_G2Velto"; }
    std::int32_t CallStartDictation(const DictationOrder& order) override;

    // The product may look at them until the next start.
    std::shared_ptr<DictationObject> mRequest;
    std::shared_ptr<DictationObject> mExamination;
    std::shared_ptr<DictationObject> mPatient;
    std::shared_ptr<DictationObject> mExaminations;
};
