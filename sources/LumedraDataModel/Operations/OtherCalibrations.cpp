#include "LumedraDataModel/Operations/OtherCalibrations.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

#include <map>
#include <set>

using namespace std::chrono_literals;

namespace {

std::string DescribeNewCalibration(const DMImage& image, DMLumedraDoc& document) {
    return DescribeStudy(image, document.GetDisplaySets()) +
           "\nAnother reader has calibrated the image since you opened it. All lengths that were measured in it have "
           "changed.";
}

bool HasMeasurements(DMImage& image) {
    return std::ranges::any_of(image.GetAnnotationsOverlay()->GetAnnotationList(), [](const auto& annotation) {
        return dynamic_cast<const DMMeasurementAnnotation*>(annotation.get());
    });
}

DMDicomAttributesContainer MakeQuestion(const DMImage& image) {
    DMDicomAttributesContainer question;
    question.SetAttributeValue(tag::QueryRetrieveLevel, "IMAGE");
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID, tag::SOPInstanceUID})
        question.SetAttributeValue(tag,
                                   image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or(""));
    question.SetAttributeValue(tag::PixPm, "");
    return question;
}

using Calibrations = std::map<DMImage*, std::string>; // as they are stored

Calibrations AskForCalibrations(const std::map<DMImage*, DMDicomAttributesContainer>& questions,
                                const DMArchiveLocation& location) {
    Calibrations calibrations;
    platform::RunInBackground("Looking for new calibrations...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        for (const auto& [image, question] : questions) {
            DMDataset request(question);
            ConnectToArchive(archive, location, DicomCommandKind::Query);
            archive.LimitSilence(5s);
            for (const auto& answer : archive.Query(request))
                if (const auto present = answer->FindValue(tag::PixPm); present && !present->empty())
                    calibrations[image] = *present;
        }
    });
    return calibrations;
}

} // namespace

bool IsCalibratedAnew(DMImage& image) {
    return std::ranges::any_of(image.GetAnnotationsOverlay()->GetAnnotationList(), [&](const auto& annotation) {
        const auto* const measurement = dynamic_cast<const DMMeasurementAnnotation*>(annotation.get());
        DMCalibrationInfo present;
        image.GetCalibration(present, std::max(annotation->GetFrameNumber(), 1)); // 0 stands for all frames
        return measurement && measurement->GetCalibration() != present;
    });
}

void FollowCalibration(DMImage& image, DMLumedraDoc& document) {
    image.CalibrateMeasurements();
    platform::PostToUserInterfaceThread(
        [text = DescribeNewCalibration(image, document)] { platform::ShowMessageBox(text); });
}

bool HaveLatestLengths(const std::vector<DMImage*>& images, DMLumedraDoc& document) {
    const auto* const location = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    if (!location || location->GetLocationType() != ArchiveLocationType::Archive)
        return true;
    std::map<DMImage*, DMDicomAttributesContainer> questions;
    for (DMImage* const image : images) // what the user himself has entered may still be on its way
        if (HasMeasurements(*image) && !document.GetOperations().GetAttributeWriter().IsStoring(*image, tag::PixPm))
            questions.emplace(image, MakeQuestion(*image));
    if (questions.empty())
        return true;

    std::set<std::string> changes;
    try {
        for (const auto& [image, calibration] : AskForCalibrations(questions, *location)) {
            image->SetAttributeValue(tag::PixPm, calibration);
            if (!image->CalibrateMeasurements())
                continue;
            changes.insert(DescribeNewCalibration(*image, document));
            DMOverlayHint hint(*image->GetAnnotationsOverlay());
            document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
        }
    } catch (const DMException& exception) { // images that are open can be used without their archive
        LogException(LogLevel::Warn, exception);
        return exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED;
    }
    if (changes.empty())
        return true;
    std::string text;
    for (const std::string& change : changes)
        text += change + "\n\n";
    platform::ShowMessageBox(text + "Nothing was printed or exported. Look at the new lengths first.");
    return false;
}
