#pragma once

#include <string>

class DMImage;

// From where a gamma camera has seen the body in this frame, counted from 1: "anterior projection". The frames of a
// bone scan lie in the order that its maker likes. Empty when the image does not tell.
std::string DescribeDetectorView(const DMImage& image, int frameNumber);
