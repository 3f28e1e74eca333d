#include "StudyDataModel/Images/DetectorView.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMImage.h"

std::string DescribeDetectorView(const DMImage& image, int frameNumber) {
    constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;
    const DMDataset* const dataset = image.GetDataset();
    std::span<const std::uint16_t> detectors; // of each frame, counted from 1
    const auto frame = static_cast<std::size_t>(frameNumber - 1);
    if (!dataset || dataset->FindWordArray(tag::DetectorVector, detectors) != SUCCESS || frame >= detectors.size() ||
        detectors[frame] == 0)
        return "";
    DMDataset detector;
    std::string view;
    if (dataset->GetSequenceItem(tag::DetectorInformationSequence, detectors[frame] - 1U, detector) == SUCCESS)
        detector.GetSequenceItemString(tag::ViewCodeSequence, tag::CodeMeaning, view);
    return view;
}
