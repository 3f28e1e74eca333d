#pragma once

#include "Platform/Dialogs/IpAddressEdit.h"

#include <string>
#include <vector>

// What is wrong with the value of a field, to be told beside it; empty when nothing is.

std::string CheckName(const std::string& name, const std::vector<std::string>& otherNames); // in any letter case
std::string CheckAETitle(const std::string& title); // by which DICOM systems call each other
std::string CheckAddress(const std::optional<platform::IpAddressEdit::Address>& address);
std::string CheckPort(const std::string& port);
std::string CheckProgram(const std::string& path); // which the workstation is to start
