#pragma once

#include "archive/Objects/Record.h"

#include <mutex>

namespace archive {

// Patients that a workstation told of before any of their studies came to them.
class PatientRegister {
public:
    void Add(const std::string& id, const Record& patient) {
        const std::lock_guard guard(lock);
        patients[id] = patient;
    }

    Record Find(const std::string& id) const { // empty for a stranger
        const std::lock_guard guard(lock);
        const auto patient = patients.find(id);
        return patient == patients.end() ? Record() : patient->second;
    }

private:
    mutable std::mutex lock;
    std::map<std::string, Record> patients;
};

} // namespace archive
