#pragma once

#include "Expectations.h"
#include "RunProgram.h"
#include "Support/PracticeArchive.h"

#include <random>

// An archive with small studies of a dozen patients, which is slow, busy, full, silent or stopped at times.
class UnreliableArchive {
public:
    UnreliableArchive();

    ArchiveAddress GetAddress() const { return {archive.AeTitle(), archive.Port()}; }

    const std::string& Disturb(std::mt19937& random); // answers what is wrong with it from now on
    void Calm();
    bool IsWell() const { return disturbance.empty(); }
    void Stop() { archive.Stop(); }

    // What it holds, by the names that Expectations have for it: of each image its patient, weight, diagnosis and
    // calibration, of each patient his name, of each mark the image.
    Expectations::Values Read() const;

private:
    test::PracticeArchive archive;
    std::string disturbance;
};

constexpr int imageCount = 48;
std::string MakeImageUid(int number); // from 1 on
