#pragma once

class DMImage;
class DMLumedraDoc;

// Stores the annotations of an image that the user has changed, in the background. What other readers have stored since
// the image came is seen here, too, from then on.
void SaveAnnotations(DMImage& image, DMLumedraDoc& document);
void ShowAnnotationsAnew(DMImage& image, DMLumedraDoc& document); // in all views
