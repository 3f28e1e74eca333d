#pragma once

class DMWorkList;

// A program of other makers that reviews studies. Some workstations have it.
bool IsReviewEnabled();                        // as the settings were when this was first asked
void LaunchReview(const DMWorkList& workList); // once for each selected study
