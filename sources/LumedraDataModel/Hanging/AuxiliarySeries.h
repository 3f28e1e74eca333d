#pragma once

class DMDicomTreeElement;

// Whether the series is what programs have made of the images, such as outlines of organs or a dose.
bool IsWorkedOutFromImages(const DMDicomTreeElement& series);

// Whether it has pictures of pages about the dose and the settings, as scanners add them to every study. Nobody misses
// them.
bool HasExaminationRecord(const DMDicomTreeElement& series);

// Whether the series is one of those that scanners add to the stacks of a study: localizers, slices that wait for the
// contrast agent, pages with summaries, or has been worked out from them. Nobody begins to read with them.
//
// As long as its images have not come, their number and its name tell it.
bool IsAuxiliary(const DMDicomTreeElement& series);

// Whether it has pictures that programs have made for the reader, such as perfusion maps. They are auxiliary, too, but
// would be missed.
bool HasCapturedResults(const DMDicomTreeElement& series);

// Whether a reader who has not seen the series has missed anything. Nobody misses localizers.
bool IsMissed(const DMDicomTreeElement& series);
