#pragma once

#include <string>

// How far the dictation is, for the whole program. What others may ask of it stands in Speech.h.
bool IsDictationInProgress();
void SetDictationInProgress(bool inProgress); // from the attempt to start one until its end

void SetDictationCommandFlag(bool enabled); // see IsDictationCommandEnabled
void SetWorkListCommandFlag(bool enabled);  // see IsWorkListCommandEnabled

// Free texts of the information system for those dictation systems that take any.
const std::string& GetDictationTextC();
const std::string& GetDictationTextD();
void SetDictationTextC(std::string text);
void SetDictationTextD(std::string text);
