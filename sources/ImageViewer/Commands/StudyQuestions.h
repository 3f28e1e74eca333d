#pragma once

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMFrameView;
class DMLumedraDoc;
struct StudyNews;

// The study that a command means: that of the clicked viewport. When this is empty, it is the only open one of the
// newest day. Null when the user has to say which one he means.
DMDicomTreeElement* FindStudyMeant(const DMFrameView& clicked);

// Whoever has looked at the prior study last means the newest one all the same, so he is asked. The question names the
// date of the prior one.
bool IsStudyMeant(DMFrameView& view, unsigned question);

// Whether the study shall get the mark, or lose the one that it has. The user is asked once at most: about all that he
// has not seen of it, and what has become of it in the archive since he opened it. What has come is shown when he does
// not want to mark it so. While he is asked, it may leave the work list.
bool ConfirmsMark(DMDicomTreeElement& study, DMLumedraDoc& document, StudyNews& news);
bool ConfirmsLossOfMark(const DMDicomTreeElement& study, DMLumedraDoc& document);

// Who has selected all images of a series while some were still to come is told how many he would go on without.
bool IsSelectionComplete(DMLumedraDoc& document);
// So is who means all opened images of a patient.
bool AreOpenedImagesLoaded(DMDicomTreeElement& patient, const DMDisplaySetManager& opened);
