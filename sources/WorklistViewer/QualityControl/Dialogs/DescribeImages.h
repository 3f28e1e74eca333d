#pragma once

#include <string>
#include <vector>

class DMDicomTreeElement;

// "120 images in 2 series of 1 study"
std::string DescribeImages(const std::vector<DMDicomTreeElement*>& images);
