#pragma once

#include "Reporting/DMSRDataset.h"

// A report whose texts stand under headings of their own, all under one title.
class FindingsReport : public DMSRDataset {
public:
    std::string DescribeContent() const override;

protected:
    FindingsReport(const DMImage& image, unsigned title, const std::vector<unsigned>& headings);

private:
    void AddContent() override;

    std::string title;
    std::vector<std::string> headings;
};

// The left leg, the right one, the difference of their lengths, comments
class DMOrthoSRDataset : public FindingsReport {
public:
    explicit DMOrthoSRDataset(const DMImage& image);
};

// The centre of the cup, that of the femoral head, the length of the wear, its angle, comments
class DMCupWearSRDataset : public FindingsReport {
public:
    DMCupWearSRDataset(const DMImage& image, bool isMetalBacked);
};

// The right breast, the left one, comments, what to do now, what to look at in the next round of the screening
class DMMammoSRDataset : public FindingsReport {
public:
    explicit DMMammoSRDataset(const DMImage& image);
};
