#pragma once

class DMImage;
class DMLumedraDoc;

// Stores the annotations of an image that the user has changed, in the background. Records of other programs stay, and
// so does what other readers have stored since the image came; it is seen here, too, from then on.
void SaveAnnotations(DMImage& image, DMLumedraDoc& document);
