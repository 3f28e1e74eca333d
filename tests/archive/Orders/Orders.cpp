#include "archive/Orders/Orders.h"

#include "archive/Services/ObjectSender.h"
#include "archive/Services/Services.h"

#include <iomanip>
#include <sstream>
#include <stdexcept>

namespace archive {

const char* const ordersHelp = R"(Orders
  peer TITLE HOST:PORT              objects may be moved to this AE title
  account USER PASSWORD [POLICY=ANSWER]...
                                    may log in; the policies are "Modify Images", "Delete Images" and "Expert", the
                                    answers Y and N. For practice: give no real password
  fault SERVICE FAULT [N] [after N] [times N]
                                    makes a fault in all, or in the next N, requests of a service; with "after" the
                                    first N go well
  clear                             no faults from now on
  extra-keys match|find-nothing|ignore
                                    what searches do with keys that no archive has to know, private ones and those of
                                    series when studies are searched for: they match (from the start), as condition of
                                    any kind they find nothing, or they count as not there, as Modalities in Study then
                                    does, too, and in the work list the accession number. Archives of most makers do one
                                    of the latter two
  no-character-set                  answers to searches do not tell theirs from now on
  beginnings-of-ids                 searches for a patient ID also find those that begin with it, from now on
  offline UID DISK                  the image of this SOP Instance UID is on a disk that is not in the drive; 0: it is
                                    back
  send UID TITLE                    sends an image that nobody asked for; answers the status of the peer
  seen                              answers all events so far
  forget                            forgets them
An order with blanks in a word has that word in double quotes.

Services: echo find worklist move store image annotate set delete login policy modify progress, any, and association.
Faults
  refuse                            the service is refused when it is proposed; the association, when the service is
                                    "association"
  busy                              ("association") it is refused as by an archive that serves too many already
  status N                          requests are not carried out but answered with this status, such as 0xA700
  delay N                           each answer comes N milliseconds late
  silence                           requests are carried out and never answered
  hold                              answers are kept back until the next request has come, and sent before its own
  drop N, abort N                   the connection is cut, or the association aborted, after N answers
  wrong-message, wrong-instance, wrong-command
                                    answers name another message ID, another SOP Instance UID, or are of another kind
  pending N                         (progress) changes say N times that they are still going on
  limit N                           (find) searches with more than N answers end with the status 0xFE00 after these

Events, one a line: the kind, then "name=value" parted by tabs; \t, \n, \r and \\ in values are written so.
  association  association calling called pdu implementation version
  context      association id abstract proposed accepted
  request      association service command message class instance action destination, and the attributes of the data
               set by tag: 00080052, in sequences 00400100.0.00080060
  answer       association service message status count: the last answer to a request, and how many there were
  cancel       association message: of the request that is cancelled after it was served
  end          association how: released, aborted, refused, dropped, failed
  sent         title instance status: an object that the archive sent
)";

namespace {

using Words = std::vector<std::string>;

Words Split(const std::string& line) {
    Words words;
    std::istringstream text(line);
    for (std::string word; text >> std::quoted(word);)
        words.push_back(word);
    return words;
}

std::string AddPeer(Archive& archive, const Words& words) {
    archive.peers.Add(words.at(0), words.at(1));
    return {};
}

std::string AddAccount(Archive& archive, const Words& words) {
    Accounts::Policies policies;
    for (std::size_t i = 2; i < words.size(); ++i) {
        const auto equals = words[i].find('=');
        if (equals == std::string::npos)
            throw std::invalid_argument("a policy needs an answer");
        policies[words[i].substr(0, equals)] = words[i].substr(equals + 1);
    }
    archive.accounts.Add(words.at(0), words.at(1), policies);
    return {};
}

std::string AddFault(Archive& archive, const Words& words) {
    if (const auto& service = words.at(0); !IsServiceName(service) && service != "any" && service != "association")
        throw std::invalid_argument("no such service");
    archive.faults.Add(words);
    return {};
}

std::string ClearFaults(Archive& archive, const Words&) {
    archive.faults.Clear();
    return {};
}

std::string UseExtraKeys(Archive& archive, const Words& words) {
    static const std::map<std::string, ExtraKeys> uses = {
        {"match", ExtraKeys::Match}, {"find-nothing", ExtraKeys::FindNothing}, {"ignore", ExtraKeys::Ignore}};
    archive.extraKeys = uses.at(words.at(0));
    return {};
}

std::string LeaveOutCharacterSet(Archive& archive, const Words&) {
    archive.tellsCharacterSet = false;
    return {};
}

std::string FindBeginningsOfIds(Archive& archive, const Words&) {
    archive.findsBeginningsOfIds = true;
    return {};
}

std::string MoveToDisk(Archive& archive, const Words& words) {
    if (!archive.objects.MoveToDisk(words.at(0), std::stoi(words.at(1))))
        throw std::invalid_argument("no such image");
    return {};
}

std::string SendUnasked(Archive& archive, const Words& words) {
    const auto object = archive.objects.Find(words.at(0));
    if (!object || archive.peers.AddressOf(words.at(1)).empty())
        throw std::invalid_argument("no such image or peer");
    return FormatStatus(ObjectSender(archive, words[1], {object}).Send(*object)) + "\n";
}

std::string TellSeen(Archive& archive, const Words&) {
    return archive.journal.Text();
}

std::string Forget(Archive& archive, const Words&) {
    archive.journal.Clear();
    return {};
}

} // namespace

std::string CarryOutOrder(Archive& archive, const std::string& line) {
    static const std::map<std::string, std::string (*)(Archive&, const Words&)> orders = {
        {"peer", AddPeer},
        {"account", AddAccount},
        {"fault", AddFault},
        {"clear", ClearFaults},
        {"extra-keys", UseExtraKeys},
        {"no-character-set", LeaveOutCharacterSet},
        {"offline", MoveToDisk},
        {"send", SendUnasked},
        {"seen", TellSeen},
        {"forget", Forget},
        {"beginnings-of-ids", FindBeginningsOfIds},
    };
    auto words = Split(line);
    const auto order = words.empty() ? orders.end() : orders.find(words[0]);
    if (order == orders.end())
        throw std::invalid_argument("no such order");
    words.erase(words.begin());
    return order->second(archive, words);
}

} // namespace archive
