#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"

#include <string>

class DMQCAction;

// Asks the archive whether somebody has read the studies of the images, or with PatientID as the key any study of their
// patient. Empty when nobody has.
std::string DescribeReading(const DMQCAction& action, std::uint32_t key = tag::StudyInstanceUID);
