#pragma once

#include "Platform/Types.h"

#include <string>

// A command, as the lists of the customising dialog hold it.
struct DMCmdCombi {
    static constexpr unsigned separatorStyle = 1;

    unsigned command = 0; // 0: a separator
    unsigned style = 0;
    int image = -1; // its place among the pictures of the tool bar; -1: none
    std::string text = {};
    int authorisation = 0;
};

// The same as a button of a tool bar or as an accelerator.
struct DMCmdCombiEx : DMCmdCombi {
    bool hidden = true;
    BYTE flags = 0;
    WORD key = 0;
};
