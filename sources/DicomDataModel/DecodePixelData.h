#pragma once

class DcmDataset;

// Makes compressed pixel data native, all frames of it. Native pixel data, or none, stays as it is. When a frame cannot
// be had whole it throws JPEG2000_DECOMPRESSION with a sentence for the user.
void DecodePixelData(DcmDataset& dataset);
