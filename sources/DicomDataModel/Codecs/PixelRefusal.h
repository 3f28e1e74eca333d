#pragma once

#include <string>

class DcmDataset;
class DMDataset;

// Why the pixels of a data set cannot be shown, in a sentence for the user; empty when they can.
std::string FindPixelRefusal(const DMDataset& dataset);

// The same of compressed pixels for which there is no codec
std::string DescribeUnknownCompression(DcmDataset& dataset);
