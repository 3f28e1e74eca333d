#pragma once

#include <string>

class DMDicomTreeElement;
class DMImage;

// Which breast a mammogram shows, and from where. Machines tell it in many ways.
struct MammographyView {
    std::string side; // "R" or "L"; empty when the image does not tell
    std::string view; // "CC", "MLO" and others, or their code; empty likewise

    bool IsStandard() const; // one of the four that every examination has
    bool operator==(const MammographyView&) const = default;
    // As they hang: from above before oblique before all others, and the right breast on the left.
    bool operator<(const MammographyView& other) const;
};

std::string GetSide(const DMDicomTreeElement& image); // "R" or "L", of whatever; empty when it tells none or both
bool IsMammogram(const DMDicomTreeElement& element);  // or a series of them
MammographyView GetMammographyView(const DMDicomTreeElement& image);
std::string GetViewModifiers(const DMImage& image); // codes such as those of a magnification
std::string GetKind(const DMImage& image);          // only images of one kind are compared with each other
