#include "StudyDataModel/Images/DetectorView.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMImage.h"

std::string DescribeDetectorView(const DMImage& image, int frameNumber) {
    const DMDataset* const dataset = image.GetDataset();
    if (!dataset || frameNumber < 1)
        return "";
    const auto detectors = SplitString(dataset->FindValue(tag::DetectorVector).value_or(""), '\\');
    const auto frame = static_cast<std::size_t>(frameNumber - 1);
    const int number = frame < detectors.size() ? LeadingInteger(detectors[frame]) : 1; // the only one is not counted
    DMDataset detector;
    std::string view;
    if (number > 0 && dataset->GetSequenceItem(tag::DetectorInformationSequence, static_cast<std::size_t>(number - 1),
                                               detector) == DMBasicErrorCode::SUCCESS)
        detector.GetSequenceItemString(tag::ViewCodeSequence, tag::CodeMeaning, view);
    return view;
}
