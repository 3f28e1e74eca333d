#pragma once

class DMDicomTreeElement;

// Whether the series is what programs have made of the images, such as outlines of organs or a dose.
bool IsWorkedOutFromImages(const DMDicomTreeElement& series);

// Whether it only goes with the images: the same, reports, and up to three captured pages.
bool IsSupplement(const DMDicomTreeElement& series);

// Whether the series hangs behind the others of its study: localizers, slices that wait for the contrast agent,
// captures, supplements.
//
// As long as its images have not come, their number tells it.
bool IsAuxiliary(const DMDicomTreeElement& series);

// Whether a reader who has not seen the series has missed anything. Nobody misses localizers and supplements.
bool IsMissed(const DMDicomTreeElement& series);
