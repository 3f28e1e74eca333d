#include "archive/Accounts.h"

namespace archive {

void Accounts::Add(const std::string& user, const std::string& password, const Policies& policies) {
    const std::lock_guard guard(lock);
    accounts[user] = {password, policies};
}

bool Accounts::LogIn(const std::string& workstation, const std::string& user, const std::string& password) {
    const std::lock_guard guard(lock);
    users.erase(workstation);
    const auto account = accounts.find(user);
    if (account == accounts.end() || account->second.password != password)
        return false;
    users[workstation] = user;
    return true;
}

std::string Accounts::Ask(const std::string& workstation, const std::string& policy) const {
    const std::lock_guard guard(lock);
    const auto user = users.find(workstation);
    if (user == users.end())
        return "N";
    const auto& policies = accounts.at(user->second).policies;
    const auto answer = policies.find(policy);
    return answer == policies.end() ? std::string() : answer->second;
}

} // namespace archive
