#pragma once

#include "archive/Services/Messages.h"

namespace archive {

struct Archive;
class Exchange;

struct Service {
    const char* name; // as fault orders and the journal call it
    std::string abstractSyntax;
    T_DIMSE_Command command;
    std::vector<Uint16> actions; // the Action Type IDs of N-ACTION requests
    void (*carryOut)(Archive&, Exchange&);

    bool CarriesImages() const; // and so takes part in all transfer syntaxes
};

// All that the archive offers under an abstract syntax; nothing when it does not know it.
std::vector<const Service*> ServicesOf(const std::string& abstractSyntax);

bool IsServiceName(const std::string& name);

// What the services do, in the files named after them.
void Echo(Archive& archive, Exchange& exchange);
void FindObjects(Archive& archive, Exchange& exchange);
void FindWorklistEntries(Archive& archive, Exchange& exchange);
void MoveObjects(Archive& archive, Exchange& exchange);
void StoreObject(Archive& archive, Exchange& exchange);
void GetImage(Archive& archive, Exchange& exchange);
void SetImageAttributes(Archive& archive, Exchange& exchange);
void SetAttributes(Archive& archive, Exchange& exchange);
void DeleteImage(Archive& archive, Exchange& exchange);
void LogIn(Archive& archive, Exchange& exchange);
void AnswerPolicy(Archive& archive, Exchange& exchange);
void StartChange(Archive& archive, Exchange& exchange);
void AnswerProgress(Archive& archive, Exchange& exchange);

} // namespace archive
