#pragma once

#include <functional>
#include <stop_token>
#include <string>

// What the user is asked and told while a disc is filled.

bool Ask(const std::string& question, bool defaultIsNo = false);
void Show(const std::string& text);

// Does the work on a thread of its own. False when it fails, or when the user gives it up.
bool LetUserWaitFor(const std::function<std::string()>& getText,
                    const std::function<bool(const std::stop_token&)>& work);

// What becomes of a disc that was left from before.
enum class LeftDisc { Use, Burn, Remove, Keep };
LeftDisc AskAboutLeftDisc(const std::string& patients, const std::string& day);
