#pragma once

#include "Support/PracticeArchive.h"
#include "archive/tests/TestObjects.h"

#include <dcmtk/dcmnet/dimse.h>

#include <optional>

std::string PrivateClass(int number);

// A plain peer of the archive: one association with one presentation context.
class Requester {
public:
    Requester(const test::PracticeArchive& archive, const std::string& abstractSyntax,
              const char* transferSyntax = UID_LittleEndianImplicitTransferSyntax);
    ~Requester();
    Requester(const Requester&) = delete;
    Requester& operator=(const Requester&) = delete;

    bool IsAccepted() const { return context != 0; }

    struct Answer {
        T_DIMSE_Command command;
        int status;
        Uint16 messageId;
        std::string instance;
        std::unique_ptr<DcmDataset> data;
    };
    // Nothing when the archive has cut the association, or does not answer within the seconds.
    std::optional<Answer> Receive(int seconds = 20);

    Uint16 SendAction(Uint16 type, const std::string& instance, const Attributes& data = {});
    Uint16 SendFind(const Attributes& keys);

    Answer Act(Uint16 type, const std::string& instance, const Attributes& data = {});
    Answer Set(const std::string& instance, const Attributes& data);
    std::vector<std::unique_ptr<DcmDataset>> Find(const Attributes& keys); // all pending answers

private:
    Uint16 Send(T_DIMSE_Message& message, Uint16& messageId, const Attributes& data);
    Answer MustReceive();

    T_ASC_Network* network = nullptr;
    T_ASC_Association* association = nullptr;
    T_ASC_PresentationContextID context = 0;
    std::string sopClass;
};
