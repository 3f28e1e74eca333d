#include "TwoWorkstations.h"

#include "Expectations.h"
#include "OrderedWorkstation.h"
#include "UnreliableArchive.h"

#include <csignal>
#include <iomanip>
#include <iostream>
#include <sstream>
#include <thread>

using namespace std::chrono_literals;

namespace {

using Outcome = Expectations::Outcome;
using Names = std::set<std::string>;

struct Workstation {
    Workstation(int number, const UnreliableArchive& archive, unsigned seed)
        : name("workstation " + std::to_string(number)),
          program(number, archive.GetAddress()),
          random(seed + static_cast<unsigned>(number)) {}

    const std::string name;
    OrderedWorkstation program;
    std::mt19937 random;
    std::string order;                // that it carries out
    std::vector<std::size_t> changes; // that come of it
    bool isFree = false;              // for the next one
    Clock::time_point pauseEnd;       // before that
    bool hasRested = false, hasLeft = false;
};

// Quality control that was killed: a later message has to name one of the patients.
struct CutOff {
    std::string order;
    Names patients;
    std::size_t earlierMessages;
};

bool IsQualityControl(const std::string& order) {
    constexpr const char* beginnings[] = {"name ", "number ", "move-", "join-", "delete-"};
    return std::ranges::any_of(beginnings, [&](const char* beginning) { return order.starts_with(beginning); });
}

class Day {
public:
    Day(std::chrono::seconds time, unsigned seed) : evening(start + time), random(seed), seed(seed) {}
    void Run();
    bool Compare();

private:
    void Log(const std::string& text) const;
    void Fail(const std::string& text);
    Clock::time_point ChooseTime(int shortest, int longest);

    void GiveOrder(Workstation& workstation);
    std::string MakeOrder(Workstation& workstation);
    std::string ChooseImage(Workstation& workstation) const; // that the archive may hold
    void Expect(Workstation& workstation, const Expectations::Values& values);

    void Listen(Workstation& workstation);
    void OnQualityControl(Workstation& workstation, std::istream& what);
    void OnAnswer(Workstation& workstation, Outcome outcome);
    void OnEnd(Workstation& workstation, int status);

    Names FindPatients(const std::string& image) const; // the names of all who ever had it
    // One message has to name a patient and hold all of the words.
    bool IsTold(const Names& patients, const std::vector<std::string>& words, std::size_t earlierMessages = 0) const;

    const Clock::time_point start = Clock::now(), evening;
    std::mt19937 random; // for what is wrong with the archive, and for the kills
    const unsigned seed;
    UnreliableArchive archive;
    Expectations expectations{archive.Read()};
    std::array<Workstation, 2> workstations{{{1, archive, seed}, {2, archive, seed}}};
    std::vector<std::string> messages;
    std::vector<CutOff> cutOffs;
    unsigned lastMark = 0;
    unsigned lastNumber = 0; // of patients, names and calibrations
    int failures = 0;
};

void Day::Log(const std::string& text) const {
    std::cout << std::fixed << std::setprecision(1) << std::setw(6)
              << std::chrono::duration<double>(Clock::now() - start).count() << " s  " << text << std::endl;
}

void Day::Fail(const std::string& text) {
    ++failures;
    Log("WRONG: " + text);
}

Clock::time_point Day::ChooseTime(int shortest, int longest) {
    return Clock::now() + std::chrono::seconds(std::uniform_int_distribution(shortest, longest)(random));
}

void Day::Run() {
    auto nextDisturbance = ChooseTime(5, 15), nextKill = ChooseTime(20, 60);
    while (!std::ranges::all_of(workstations, &Workstation::hasLeft)) {
        for (Workstation& workstation : workstations) {
            Listen(workstation);
            if (workstation.isFree && Clock::now() > workstation.pauseEnd)
                GiveOrder(workstation);
        }
        const bool isEvening = Clock::now() > evening;
        if (!archive.IsWell() && (isEvening || Clock::now() > nextDisturbance)) {
            archive.Calm();
            Log("archive: well again");
            nextDisturbance = ChooseTime(3, 12);
        } else if (!isEvening && Clock::now() > nextDisturbance) {
            Log("archive: " + archive.Disturb(random));
            nextDisturbance = ChooseTime(3, 12);
        } else if (!isEvening && Clock::now() > nextKill) {
            workstations[random() % 2].program.Kill();
            nextKill = ChooseTime(20, 60);
        }
        std::this_thread::sleep_for(5ms);
    }
    archive.Stop();
}

// Orders

void Day::GiveOrder(Workstation& workstation) {
    workstation.order = MakeOrder(workstation);
    workstation.isFree = false;
    workstation.program.Order(workstation.order);
}

std::string Day::MakeOrder(Workstation& workstation) {
    if (Clock::now() > evening)
        return std::exchange(workstation.hasRested, true) ? "leave" : "rest";

    constexpr std::pair<const char*, unsigned> percentages[] = {
        {"draw", 30},        {"erase", 22},       {"calibrate", 8},  {"diagnose", 8},   {"look", 8},
        {"name", 7},         {"number", 5},       {"move-study", 3}, {"move-image", 3}, {"join-image", 2},
        {"delete-image", 2}, {"delete-study", 1}, {"leave", 1}};
    auto chance = workstation.random() % 100;
    const auto* chosen = std::begin(percentages);
    while (chance >= chosen->second)
        chance -= chosen++->second;

    const std::string what = chosen->first;
    const std::string image = ChooseImage(workstation);
    const std::string number = std::to_string(++lastNumber);
    if (what == "look" || what == "leave")
        return what;
    if (what == "erase") {
        const std::string mark = "mark" + std::to_string(workstation.random() % (lastMark + 1));
        const std::string place = *expectations.GetPossible(mark).rbegin();
        if (place.empty())
            return MakeOrder(workstation);
        Expect(workstation, {{mark, ""}});
        return "erase " + place + " " + mark;
    }
    std::string order = what + " " + image;
    if (what == "draw") {
        const std::string mark = "mark" + std::to_string(++lastMark);
        Expect(workstation, {{mark, image}});
        order += " " + mark;
    } else if (what == "calibrate") {
        Expect(workstation, {{"calibration of " + image, number}});
        order += " " + number;
    } else if (what == "diagnose") {
        Expect(workstation, {{"diagnosis of " + image, "Y"}});
    }
    if (what == "join-image")
        order += " " + *expectations.GetPossible("patient of " + ChooseImage(workstation)).rbegin();
    if (what == "number" || what.starts_with("move-"))
        order += " Q" + number;
    if (what == "name" || what.starts_with("move-"))
        order += " Roe" + number;
    return order;
}

// Both work on the same few patients at a time.
std::string Day::ChooseImage(Workstation& workstation) const {
    for (unsigned range = 8;; ++range) {
        const auto number = (lastNumber / 10 + workstation.random() % range) % imageCount;
        const std::string uid = MakeImageUid(static_cast<int>(number) + 1);
        if (expectations.GetPossible("patient of " + uid) != Names{""})
            return uid;
    }
}

void Day::Expect(Workstation& workstation, const Expectations::Values& values) {
    workstation.changes.push_back(expectations.Begin(values));
}

// What the workstations say

void Day::Listen(Workstation& workstation) {
    while (const auto line = workstation.program.Listen()) {
        std::istringstream words(*line);
        std::string what;
        words >> what;
        Log(workstation.name + " " + (what == "told" ? "" : workstation.order + ": ") + *line);
        if (what == "ready") {
            workstation.isFree = true;
        } else if (what == "told") {
            messages.push_back(*line);
        } else if (what == "begins") {
            OnQualityControl(workstation, words);
        } else if (what == "ended") {
            int status = 0;
            words >> status;
            OnEnd(workstation, status);
        } else {
            // What was refused may have been done in part.
            OnAnswer(workstation, what == "done"      ? Outcome::Done
                                  : what == "refused" ? Outcome::Unclear
                                                      : Outcome::NotDone);
            workstation.isFree = workstation.order != "leave";
            workstation.pauseEnd = Clock::now() + std::chrono::milliseconds(workstation.random() % 1000);
        }
    }
}

void Day::OnQualityControl(Workstation& workstation, std::istream& what) {
    std::istringstream words(workstation.order);
    std::string order, image, newPatient, newName, patient;
    words >> order >> image >> newPatient >> newName;
    what >> patient;
    if (order == "name")
        return Expect(workstation, {{"name of " + patient, newPatient}});

    Expectations::Values sure, perhaps;
    if (order != "number") {
        for (std::string uid; what >> uid;) {
            sure["patient of " + uid] = newPatient; // none: they are deleted
            perhaps["diagnosis of " + uid] = "";    // which stays with the former study
        }
        if (!newName.empty())
            sure["name of " + newPatient] = newName;
        Expect(workstation, sure);
        return expectations.End(expectations.Begin(perhaps), Outcome::Unclear);
    }
    for (int count = 1; count <= imageCount; ++count) { // all that the patient has
        const std::string thing = "patient of " + MakeImageUid(count);
        const Names possible = expectations.GetPossible(thing);
        if (possible.contains(patient))
            (possible.size() == 1 ? sure : perhaps)[thing] = newPatient;
    }
    Expect(workstation, sure);
    expectations.End(expectations.Begin(perhaps), Outcome::Unclear);
    for (const std::string& name : expectations.GetPossible("name of " + patient))
        Expect(workstation, {{"name of " + newPatient, name}});
}

void Day::OnAnswer(Workstation& workstation, Outcome outcome) {
    for (const std::size_t change : std::exchange(workstation.changes, {}))
        expectations.End(change, outcome);
}

void Day::OnEnd(Workstation& workstation, int status) {
    if (status != 0 && status != -SIGKILL)
        Fail(workstation.name + " has failed. It wrote:\n" + workstation.program.GetOutput());
    if (IsQualityControl(workstation.order) && !workstation.changes.empty()) {
        std::istringstream words(workstation.order);
        std::string order, image;
        words >> order >> image;
        cutOffs.push_back({workstation.order, FindPatients(image), messages.size()});
    }
    OnAnswer(workstation, Outcome::Unclear);
    workstation.isFree = false;
    workstation.hasLeft = workstation.order == "leave" && workstation.hasRested;
    if (!workstation.hasLeft)
        workstation.program.Start();
}

// The end of the day

Names Day::FindPatients(const std::string& image) const {
    Names names;
    for (const std::string& patient : expectations.GetAllEver("patient of " + image))
        names.merge(expectations.GetAllEver("name of " + patient));
    return names;
}

bool Day::IsTold(const Names& patients, const std::vector<std::string>& words, std::size_t earlierMessages) const {
    const auto first = messages.begin() + static_cast<std::ptrdiff_t>(earlierMessages);
    return std::any_of(first, messages.end(), [&](const std::string& message) {
        const auto has = [&](const std::string& word) { return message.find(word) != message.npos; };
        return std::ranges::all_of(words, has) &&
               std::ranges::any_of(patients, [&](const std::string& name) { return has(name + ","); });
    });
}

bool Day::Compare() {
    for (const auto& [order, patients, earlierMessages] : cutOffs)
        if (!IsTold(patients, {"quality control"}, earlierMessages))
            Fail("Nobody was told that this was cut off: " + order);

    auto held = archive.Read();
    for (const std::string& thing : expectations.GetThings()) {
        const Names possible = expectations.GetPossible(thing);
        const bool isDiagnosed = thing.starts_with("diagnosis") && held[thing] == "Y"; // perhaps by another image
        if (possible.contains(held[thing]) || isDiagnosed)
            continue;
        std::string text = thing + " is '" + held[thing] + "' in place of";
        for (const std::string& value : possible)
            text += " '" + value + "'";

        const bool isMark = thing.starts_with("mark");
        const std::string image =
            isMark ? *expectations.GetAllEver(thing).rbegin() : thing.substr(thing.rfind(' ') + 1);
        const std::string what = isMark ? "annotations" : thing.substr(0, thing.find(' '));
        if (what == "patient" || (what == "name" && !held[thing].empty()))
            Fail(text);
        else if (what == "name" || held["patient of " + image].empty())
            continue; // it has gone with its images
        else if (IsTold(FindPatients(image), {"has not stored this change", what == "diagnosis" ? "Diagnosed" : what}))
            Log("This was told: " + text);
        else
            Fail(text);
    }
    Log(failures == 0 ? "The archive holds what the workstations have said." : std::to_string(failures) + " faults");
    return failures == 0;
}

} // namespace

bool LetTwoWork(std::chrono::seconds time, unsigned seed) {
    std::cout << "seed " << seed << ", " << time.count() << " s\n";
    Day day(time, seed);
    day.Run();
    return day.Compare();
}
