#pragma once

#include "archive/Accounts.h"
#include "archive/Connections.h"
#include "archive/Objects/ObjectStore.h"
#include "archive/Objects/PatientRegister.h"
#include "archive/Objects/QueryLevels.h"
#include "archive/Objects/Transactions.h"
#include "archive/Orders/FaultOrders.h"
#include "archive/Orders/Journal.h"
#include "archive/Peers.h"

#include <dcmtk/dcmnet/assoc.h>

#include <atomic>

namespace archive {

// All that the services of the archive share. Each part guards itself against use by several threads.
struct Archive {
    Archive(std::string ownTitle, const std::filesystem::path& folder);
    ~Archive();

    const std::string title;          // its AE title
    std::filesystem::path worklist;   // the folder with the entries of the work list
    T_ASC_Network* network = nullptr; // of the toolkit; it does not listen itself

    Journal journal;
    FaultOrders faults;
    std::atomic<ExtraKeys> extraKeys = ExtraKeys::Match;
    std::atomic<bool> tellsCharacterSet = true;
    std::atomic<bool> findsBeginningsOfIds = false;
    Peers peers;
    Accounts accounts;
    PatientRegister patients;
    Connections connections;
    ObjectStore objects;
    Transactions transactions;
};

} // namespace archive
