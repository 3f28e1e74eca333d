#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"
#include "Platform/Dialogs/Dialog.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct DMDicomTag;
class QListWidget;

// Base of the dialogs in which the user chooses attributes and gives each its values. Those that can be chosen stand on
// the left, those that have been in the middle, and the values of the selected one on the right. The derived class
// knows the attributes, makes the forms for their values, and does with these what it is for.
class AttributeChoiceDialog : public platform::Dialog {
protected:
    using Dialog::Dialog;

    // To be laid out by the derived class.
    QLayout* NewLists();
    QWidget* NewValuePlace();

    // Fills the lists. An attribute that has values, if only an empty list of them, has been chosen already.
    using Values = std::vector<std::string>;
    void ListAttributes(const std::vector<const DMDicomTag*>& candidates,
                        const std::function<std::optional<Values>(std::uint32_t tag)>& getValues);

    std::vector<std::uint32_t> GetChosenTags() const; // in the order of the list
    std::uint32_t GetSelectedTag() const;             // of the one whose values are shown; 0: none
    Values GetValues(std::uint32_t tag) const { return forms.at(tag)->GetValues(); }
    bool StartTyping(); // gives the focus to the values; false: nothing has been chosen
    bool CheckValues(); // false: the user sees which value can't stay, and why

    virtual DMSearchFilterSubDialog* NewForm(std::uint32_t tag, QWidget& place) = 0;
    virtual void OnSelected() {} // another attribute, or none any more
    virtual void OnRemoved(std::uint32_t /*tag*/) {}

private:
    void AddAttribute();
    void RemoveAttribute();
    DMSearchFilterSubDialog& Choose(const QString& name, std::uint32_t tag);
    void ShowSelected();

    QListWidget* available = nullptr;
    QListWidget* chosen = nullptr;
    QWidget* place = nullptr;                                // of the forms
    QWidget* hint = nullptr;                                 // in their place while there is none
    std::map<std::uint32_t, DMSearchFilterSubDialog*> forms; // by the chosen attributes
};
