#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace archive {

enum class Fault {
    Refuse,        // the service, or with "association" the whole association, is refused when it is proposed
    Busy,          // as Refuse for the whole association, but only for the moment
    Status,        // requests are not carried out but answered with this status
    Delay,         // each answer comes this many milliseconds late
    Silence,       // requests are carried out but never answered
    Drop,          // the connection is cut after this many answers of the service on one association
    Abort,         // as Drop, but the association is aborted as the protocol has it
    Hold,          // the answer is kept back and sent when the next request has come, before its own answer
    WrongMessage,  // answers name another message than the one they belong to
    WrongInstance, // answers name another SOP Instance UID than the one asked for
    WrongCommand,  // answers are of another kind than the request
    Pending,       // a change says for this many progress requests that it is still going on
    Limit,         // a search is cancelled by the archive when there are more answers than this
};

// The faults that the archive was ordered to make, so that its peers can be tried against them.
class FaultOrders {
public:
    // The words are SERVICE FAULT [NUMBER] [after NUMBER] [times NUMBER]. Throws std::invalid_argument when they make
    // no sense.
    void Add(const std::vector<std::string>& words);
    void Clear();

    // The faults of one request that has come, with their numbers. One of the times of each is used up.
    std::map<Fault, int> UseForRequest(const std::string& service);
    // The same for a fault of a whole association: refusing it, or cutting it after so many answers.
    bool Use(const std::string& service, Fault fault, int answers = 0);

private:
    struct Order {
        std::string service; // "any" stands for all
        Fault fault;
        int number = 0;
        int spared = 0; // requests that come before the first fault
        int times = -1; // how often it will still happen, -1 for ever

        bool Concerns(const std::string& other) const { return times != 0 && (service == other || service == "any"); }
        void UseUp() { times = std::max(times - 1, std::min(times, 0)); }
    };

    mutable std::mutex lock;
    std::vector<Order> orders;
};

} // namespace archive
