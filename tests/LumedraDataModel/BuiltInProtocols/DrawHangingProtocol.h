#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <string>

// What a hanging protocol looks like: for which studies it is, then its monitors with what each viewport asks of its
// images and how it shows them.
std::string DrawHangingProtocol(const DMHangingProtocol& protocol);
