#pragma once

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMFrameView;
class DMLumedraDoc;
struct ImageChanges;

// The viewport whose study a command means: the clicked one. When that is empty, one with the newest study. Null when
// the user has to say which one he means, as when there are two of one day.
DMFrameView* FindViewOfStudy(DMFrameView& clicked);

// Whoever has looked at the prior study last means the newest one all the same, so he is asked. The question names the
// date of the prior one.
bool IsStudyMeant(DMFrameView& view, unsigned question);

// The user is asked when magnified views, say, still wait behind the standard ones.
bool IsStudyRead(DMFrameView& view);

// Who has selected all images of a series while some were still to come is told how many he would go on without.
bool IsSelectionComplete(DMLumedraDoc& document);
// So is who means all opened images of a patient.
bool AreOpenedImagesLoaded(DMDicomTreeElement& patient, const DMDisplaySetManager& opened);

// A study that was marked as diagnosed by a wrong key would never be read.
bool WithdrawsDiagnosed(DMFrameView& view);

// The scanner may have sent more images since the study was opened, quality control may have moved some, other readers
// may have corrected what is measured in them. False when the user wants or has to see the study as it is now, which is
// shown then, or gives up the marking. Else the changes are those that he marks it with, as far as the archive tells.
bool IsStudyUnchanged(DMFrameView& view, ImageChanges& changes);
