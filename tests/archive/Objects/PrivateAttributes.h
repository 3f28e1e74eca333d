#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>

namespace archive {

// The attributes that the workstation and its archives share in groups 2E15 and 2E17.
namespace attribute {
inline const DcmTagKey MaximumMatches(0x2E15, 0x1039);
inline const DcmTagKey Diagnosed(0x2E15, 0x1061);
inline const DcmTagKey StudyType(0x2E15, 0x1062);
inline const DcmTagKey Annotations(0x2E15, 0x1069);
inline const DcmTagKey Transformations(0x2E15, 0x106A);
inline const DcmTagKey Calibration(0x2E15, 0x106B);
inline const DcmTagKey DiskNumber(0x2E15, 0x106C);
inline const DcmTagKey FileName(0x2E15, 0x106D);
inline const DcmTagKey Archived(0x2E15, 0x106E);
inline const DcmTagKey Feedback(0x2E15, 0x1083);
inline const DcmTagKey FeedbackStep(0x2E15, 0x1084);
inline const DcmTagKey FeedbackDescription(0x2E15, 0x1085);
inline const DcmTagKey FeedbackPercent(0x2E15, 0x1086);
inline const DcmTagKey FirstParameter(0x2E15, 0x10A2);
inline const DcmTagKey SecondParameter(0x2E15, 0x10A3);
inline const DcmTagKey ReceptionDate(0x2E17, 0x1062);
inline const DcmTagKey ReceptionTime(0x2E17, 0x1064);
inline const DcmTagKey ImagePlane(0x2E17, 0x2004);
} // namespace attribute

// Makes them known to the toolkit, so that they keep their value representation in implicit transfer syntaxes.
void RegisterPrivateAttributes();

// Reserves the private groups that a data set uses.
void PutPrivateCreators(DcmItem& item);

// Whether the private groups that a data set uses are reserved: without that nobody can tell what they mean.
bool HasPrivateCreators(DcmItem& item);

} // namespace archive
