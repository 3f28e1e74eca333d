#pragma once

#include <string>

// A command as a button of a tool bar.
struct DMCmdCombiEx {
    static constexpr unsigned separatorStyle = 1;

    unsigned command = 0; // 0: a separator
    unsigned style = 0;
    int image = -1; // its place among the pictures of the tool bar; for a separator its width
    std::string text = {};
    bool hidden = false;
};
