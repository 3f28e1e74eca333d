#pragma once

#include <vector>

class DMDicomTreeElement;

// A program of other makers that reviews studies. Some workstations have it.
bool IsReviewEnabled();                                             // as the settings were when this was first asked
void LaunchReview(const std::vector<DMDicomTreeElement*>& studies); // once for each
