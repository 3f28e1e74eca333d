#pragma once

#include <map>
#include <mutex>
#include <string>

namespace archive {

// Who may change objects, and which workstation somebody has logged in at.
class Accounts {
public:
    using Policies = std::map<std::string, std::string>; // "Modify Images", "Delete Images", "Expert": "Y" or "N"

    void Add(const std::string& user, const std::string& password, const Policies& policies);

    bool LogIn(const std::string& workstation, const std::string& user, const std::string& password);
    // What the account of the user at that workstation says about a policy: nothing when it does not mention it.
    std::string Ask(const std::string& workstation, const std::string& policy) const;

private:
    struct Account {
        std::string password;
        Policies policies;
    };

    mutable std::mutex lock;
    std::map<std::string, Account> accounts;
    std::map<std::string, std::string> users; // by AE title of the workstation
};

} // namespace archive
