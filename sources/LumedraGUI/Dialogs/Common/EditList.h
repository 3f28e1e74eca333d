#pragma once

#include <functional>
#include <string>
#include <vector>

class QWidget;

// A list of named objects that the user configures, for EditList.
struct EditableList {
    std::string caption;
    std::function<std::vector<std::string>()> getNames;
    std::function<std::vector<std::string>()> getDescriptions; // one for each name
    std::function<bool(const std::string&)> mayRemove = {};    // asks or tells the user as soon as he deletes it
    std::function<void(const std::string&)> remove;
    std::function<void()> create; // asks the user for the values of a new object
    std::function<void(const std::string&)> edit;
    bool isReadOnly = false; // the user may only look at it
};

// Shows the list, and again after each object that the user has made or edited, until the user closes it. What the user
// deletes there is removed when the list is left, but not by Escape. Returns the name of the object that he has made
// last, empty when he has made none.
std::string EditList(const EditableList& list, QWidget* parent);
