#pragma once

#include "Lumedra/DMLumedraApp.h"

#include <chrono>

class DMFrameView;

using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

struct ArchiveAddress {
    std::string aeTitle;
    int port;
};

// Runs the whole program with this archive. The work is done as soon as it stands, and has to end it. Answers its exit
// code.
int RunProgram(platform::Application& application, const ArchiveAddress& archive,
               const std::function<void(DMLumedraApp& app)>& work);

void AskForWorkList(DMLumedraDoc& document);  // and waits until images are selected in it
std::vector<DMFrameView*> FindVisibleViews(); // those with an image
