#pragma once

#include <string>

// As it is stored: "20261224" and "0912" or "091230.5"
struct StudyBegin {
    std::string date;
    std::string time; // may be empty
};

// Such studies are read together. Somebody whose CT was at 23:50 may have his radiographs after midnight, so that less
// than twelve hours between them count as one day, too.
bool AreOfOneDay(const StudyBegin& one, const StudyBegin& other);
