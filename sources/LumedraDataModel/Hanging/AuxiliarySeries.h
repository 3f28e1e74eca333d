#pragma once

class DMDicomTreeElement;

// Whether the series is one of those that scanners add to the stacks of a study: localizers, slices that wait for the
// contrast agent, pages with summaries. Nobody begins to read with them.
//
// As long as its images have not come, their number and its name tell it.
bool IsAuxiliary(const DMDicomTreeElement& series);
