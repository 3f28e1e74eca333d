#pragma once

#include <any>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

namespace command {

// A command that an object goes with. Only platform::RunApplicationCommand sends it, and only with such an object.
template <class Object>
struct WithObject {
    unsigned id;
};

} // namespace command

namespace platform {

// The notification code that asks for the state of a command instead of carrying it out. extra is a CommandState*.
inline constexpr int UpdateCommandState = -1;

// What menus, tool bars and keys show of a command. Update handlers change it.
struct CommandState {
    unsigned id = 0;
    bool enabled = true;
    std::optional<bool> checked = {};     // none: an item without a check mark
    std::optional<std::string> text = {}; // none: the item keeps its text
    bool hasHandler = false;              // set on the way: somebody carries the command out
};

struct Command {
    unsigned id = 0;
    int code = 0;
    const std::any& extra;
};

struct CommandRange {
    CommandRange(unsigned id) : first(id), last(id) {}
    CommandRange(unsigned first, unsigned last) : first(first), last(last) {} // both included

    bool Contains(unsigned id) const { return id >= first && id <= last; }

    unsigned first;
    unsigned last;
};

class CommandTarget;

// A row of a class's command table: a number or a range, the handler and the update handler. The handler takes nothing,
// the number, the whole Command, or the object that the command is declared with; one that answers false leaves the
// command to the next in the chain.
class CommandEntry {
public:
    template <class Target, class Result, class... Arguments>
    CommandEntry(CommandRange ids, Result (Target::*handler)(Arguments...)) : ids(ids), handler(Bind(handler)) {}

    template <class Target, class Result, class... Arguments, class Updater>
    CommandEntry(CommandRange ids, Result (Target::*handler)(Arguments...), void (Updater::*update)(CommandState&))
        : ids(ids), handler(Bind(handler)), update(Bind(update)) {}

    template <class Object, class Target, class Result, class Argument>
    CommandEntry(command::WithObject<Object> command, Result (Target::*handler)(Argument))
        : ids(command.id), handler(BindToObject<Object>(handler)) {}

    // Another class of the chain carries the command out.
    template <class Updater>
    CommandEntry(CommandRange ids, std::nullptr_t, void (Updater::*update)(CommandState&))
        : ids(ids), update(Bind(update)) {}

private:
    friend class CommandTarget;
    using Handler = std::function<bool(CommandTarget&, const Command&)>;
    using UpdateHandler = std::function<void(CommandTarget&, CommandState&)>;

    template <class Target, class Result, class... Arguments>
    static Handler Bind(Result (Target::*handler)(Arguments...)) {
        return [handler](CommandTarget& object, const Command& command) {
            auto& target = static_cast<Target&>(object);
            if constexpr (sizeof...(Arguments) == 0)
                return Answer([&] { return (target.*handler)(); });
            else if constexpr (std::is_invocable_v<decltype(handler), Target&, const Command&>)
                return Answer([&] { return (target.*handler)(command); });
            else
                return Answer([&] { return (target.*handler)(command.id); });
        };
    }

    template <class Object, class Target, class Result, class Argument>
    static Handler BindToObject(Result (Target::*handler)(Argument)) {
        return [handler](CommandTarget& object, const Command& command) {
            auto& target = static_cast<Target&>(object);
            return command.extra.has_value() &&
                   Answer([&] { return (target.*handler)(*std::any_cast<Object*>(command.extra)); });
        };
    }

    template <class Call>
    static bool Answer(const Call& call) {
        if constexpr (std::is_void_v<decltype(call())>) {
            call();
            return true;
        } else {
            return static_cast<bool>(call());
        }
    }

    template <class Target>
    static UpdateHandler Bind(void (Target::*update)(CommandState&)) {
        return [update](CommandTarget& object, CommandState& state) { (static_cast<Target&>(object).*update)(state); };
    }

    CommandRange ids;
    Handler handler;
    UpdateHandler update;
};

// The commands of one class, after those of its base class, which it may replace.
class CommandMap {
public:
    CommandMap() = default;
    CommandMap(const CommandMap& base, std::initializer_list<CommandEntry> entries) : base(&base), entries(entries) {}

private:
    friend class CommandTarget;
    const CommandMap* base = nullptr;
    std::vector<CommandEntry> entries;
};

// Base of everything that takes commands: views, windows, the application. A class lists its commands in one table:
//
//     const CommandMap& ListView::GetCommandMap() const {
//         static const CommandMap map(View::GetCommandMap(), {
//             {37027, &ListView::SelectAll, &ListView::OnUpdateSelectAll},
//             {{39022, 39025}, &ListView::ShowPane},
//         });
//         return map;
//     }
//
// A class with many commands has groups of them: each is a command target with a table of its own.
class CommandTarget {
public:
    CommandTarget() = default;
    virtual ~CommandTarget() = default;

    // Routes a command to its handler: true when somebody took it, or what that handler answered.
    virtual bool OnCmdMsg(unsigned id, int code = 0, const std::any& extra = {});

protected:
    virtual const CommandMap& GetCommandMap() const;

    // The groups are asked in turn, after the class's own table.
    template <class Group>
    Group& AddCommandGroup(std::unique_ptr<Group> group) {
        Group& added = *group;
        commandGroups.push_back(std::move(group));
        return added;
    }

private:
    std::vector<std::unique_ptr<CommandTarget>> commandGroups;
};

// Asks the chain that begins at the target. A command without any handler is disabled.
CommandState GetCommandState(CommandTarget& target, unsigned id);

// The end of every chain: the application, or null.
CommandTarget* GetApplicationTarget();
CommandTarget* SetApplicationTarget(CommandTarget* target); // returns the one before

// Has the application carry the command out, whatever view or window is active. Its answer; false without one.
bool RunApplicationCommand(unsigned id, int code = 0, const std::any& extra = {});
template <class Object>
bool RunApplicationCommand(command::WithObject<Object> command, std::type_identity_t<Object>& object) {
    return RunApplicationCommand(command.id, 0, &object);
}

} // namespace platform
