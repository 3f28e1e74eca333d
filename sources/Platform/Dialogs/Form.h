#pragma once

#include "Platform/Dialogs/FileDialog.h"

#include <QPointer>
#include <QWidget>

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

class QLayout;

namespace platform {

// Takes the room that the items beside it leave.
struct Stretch {};

// A control, a text beside controls, or an arrangement of them.
using FormItem = std::variant<QWidget*, QLayout*, std::string, Stretch>;
using FormItems = std::initializer_list<FormItem>;

// The numbered controls of a dialog or view, how they are laid out, and the exchange of their values with members:
//
//     SetContent(Grid({
//         {"Name:", New<QLineEdit>(5668)},
//         {"Port Number:", New<NumberEdit>(5673)},
//     }));
//     Bind(5668, name);
//     Bind(5673, port, 0, 65535);
//
// Only Control answers null for a number that no control has; all else throws.
class Form {
public:
    explicit Form(QWidget& window) : window(window) {}
    virtual ~Form() = default;

    // The control with this number. Null when there is none, or none of this class.
    template <class Widget = QWidget>
    Widget* Control(int id) const {
        return dynamic_cast<Widget*>(FindControl(id));
    }

    // Takes the values of the controls over into the bound members, in the order of the Bind calls. It ends at a number
    // that cannot be read or is out of range, unless its control is disabled: that is refused, and the answer is false.
    bool ReadControls();
    void WriteControls(); // from the members

protected:
    // Makes a control. The Tab key goes from one to the next in the order in which they are made.
    template <class Widget>
    Widget* New(int id) {
        return Add(id, new Widget(&window));
    }
    template <class Widget>
    Widget* New(int id, const std::string& text) {
        return Add(id, new Widget(QString::fromStdString(text), &window));
    }

    void SetLayout(QLayout* layout);
    static QLayout* Row(FormItems items);
    static QLayout* Column(FormItems items);
    // Cells below each other are aligned; the last cell of a shorter row reaches to the right edge.
    static QLayout* Grid(std::initializer_list<FormItems> rows);
    // A frame with a title around one item or a column of several.
    QWidget* Group(const std::string& title, const FormItem& item) { return Group(0, title, item); }
    QWidget* Group(const std::string& title, FormItems items) { return Group(0, title, Column(items)); }
    QWidget* Group(int id, const std::string& title, const FormItem& item);
    // What the user should know about the controls around it, in lines as long as there is room.
    static QWidget* Explanation(const std::string& text);

    // Texts are exchanged with all controls that ControlText.h knows.
    void Bind(int id, std::string& text);
    void Bind(int id, bool& checked);
    template <class Number>
    requires std::is_arithmetic_v<Number>
    void Bind(int id, Number& number, Number lowest = std::numeric_limits<Number>::lowest(),
              Number highest = std::numeric_limits<Number>::max()) {
        using Value = std::conditional_t<std::is_integral_v<Number>, std::int64_t, Number>;
        BindNumber<Value>(
            id, [&number] { return static_cast<Value>(number); },
            [&number](Value value) { number = static_cast<Number>(value); }, lowest, highest);
    }
    // Which of several radio buttons is on, counted from 0; -1: none.
    void BindChoice(std::initializer_list<int> ids, int& index);

    void OnClick(int id, std::function<void()> handler); // of a button, check box or radio button by the user
    void Enable(std::initializer_list<int> ids, bool enable);
    // The entries of a combo box are texts that stand for numbers.
    void FillCombo(int id, const std::vector<std::pair<std::string, int>>& entries, int chosen);
    std::optional<int> GetChosen(int id) const; // none when nothing is chosen
    // Has the user choose a file or folder, beginning with the one in the edit, which shows it then. False: cancelled.
    bool BrowseInto(int id, FileDialogKind kind, const std::string& title);
    // Tells beside the control why its value cannot stay, and gives it the focus. Answers false, as OnOK's checks do.
    bool Refuse(int id, const std::string& reason);
    bool Accept(int id, const std::string& fault) { return fault.empty() || Refuse(id, fault); } // unless it has one

    // Told of each new numbered control.
    virtual void OnNewControl(int /*id*/, QWidget& /*control*/) {}

private:
    struct Binding {
        std::function<bool()> read;
        std::function<void()> write;
    };

    template <class Widget>
    Widget* Add(int id, Widget* control) {
        AddControl(id, *control);
        return control;
    }
    void AddControl(int id, QWidget& control);
    QWidget* FindControl(int id) const;
    template <class Widget = QWidget>
    Widget& Require(int id) const;
    QWidget& RequireText(int id) const;
    template <class Value>
    void BindNumber(int id, std::function<Value()> get, std::function<void(Value)> set, Value lowest, Value highest);

    QWidget& window;
    std::map<int, QPointer<QWidget>> controls;
    std::vector<Binding> bindings;
};

} // namespace platform
