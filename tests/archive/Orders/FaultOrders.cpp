#include "archive/Orders/FaultOrders.h"

#include <stdexcept>

namespace archive {

namespace {

const std::map<std::string, Fault> faultWords = {
    {"refuse", Fault::Refuse},
    {"busy", Fault::Busy},
    {"status", Fault::Status},
    {"delay", Fault::Delay},
    {"silence", Fault::Silence},
    {"drop", Fault::Drop},
    {"abort", Fault::Abort},
    {"hold", Fault::Hold},
    {"wrong-message", Fault::WrongMessage},
    {"wrong-instance", Fault::WrongInstance},
    {"wrong-command", Fault::WrongCommand},
    {"pending", Fault::Pending},
    {"limit", Fault::Limit},
};

bool NeedsNumber(Fault fault) {
    return fault == Fault::Status || fault == Fault::Delay || fault == Fault::Drop || fault == Fault::Abort ||
           fault == Fault::Pending || fault == Fault::Limit;
}

bool ConcernsAssociation(Fault fault) {
    return fault == Fault::Refuse || fault == Fault::Busy || fault == Fault::Drop || fault == Fault::Abort;
}

} // namespace

void FaultOrders::Add(const std::vector<std::string>& words) {
    std::size_t next = 0;
    const auto word = [&]() -> const std::string& {
        if (next == words.size())
            throw std::invalid_argument("a word is missing");
        return words[next++];
    };
    Order order{.service = word(), .fault = Fault::Refuse};
    const auto fault = faultWords.find(word());
    if (fault == faultWords.end())
        throw std::invalid_argument("no such fault");
    order.fault = fault->second;
    if (NeedsNumber(order.fault))
        order.number = std::stoi(word(), nullptr, 0); // statuses are usually written as 0xA700
    const auto readOption = [&](const char* name, int& number) {
        if (next == words.size() || words[next] != name)
            return;
        ++next;
        number = std::stoi(word());
    };
    if (!ConcernsAssociation(order.fault))
        readOption("after", order.spared);
    readOption("times", order.times);
    if (next < words.size())
        throw std::invalid_argument("words too many");
    const std::lock_guard guard(lock);
    orders.push_back(order);
}

void FaultOrders::Clear() {
    const std::lock_guard guard(lock);
    orders.clear();
}

std::map<Fault, int> FaultOrders::UseForRequest(const std::string& service) {
    const std::lock_guard guard(lock);
    std::map<Fault, int> faults;
    for (auto& order : orders) {
        if (!order.Concerns(service) || ConcernsAssociation(order.fault))
            continue;
        if (order.spared > 0) {
            --order.spared;
            continue;
        }
        faults[order.fault] = order.number;
        order.UseUp();
    }
    return faults;
}

bool FaultOrders::Use(const std::string& service, Fault fault, int answers) {
    const std::lock_guard guard(lock);
    const auto order = std::ranges::find_if(orders, [&](const Order& candidate) {
        return candidate.Concerns(service) && candidate.fault == fault && candidate.number <= answers;
    });
    if (order == orders.end())
        return false;
    order->UseUp();
    return true;
}

} // namespace archive
