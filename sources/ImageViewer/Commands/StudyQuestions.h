#pragma once

class DMFrameView;

// Whoever has looked at the prior study last means the newest one all the same, so he is asked. The question names the
// date of the prior one.
bool IsStudyMeant(DMFrameView& view, unsigned question);

// The user is asked when magnified views, say, still wait behind the standard ones.
bool IsStudyRead(DMFrameView& view);
