#pragma once

#include <memory>

class DMDataset;
class DMDicomTreeElement;
class DMImage;

// Elements that are not in a work list yet, with those attributes of the data set that lists show. Missing ones are
// empty.
std::unique_ptr<DMDicomTreeElement> CreateTreeElement(const DMDataset& dataset, int level); // patient, study or series
std::unique_ptr<DMImage> CreateTreeElement(std::unique_ptr<DMDataset> dataset);             // image, loaded with it
