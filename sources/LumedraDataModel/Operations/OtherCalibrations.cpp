#include "LumedraDataModel/Operations/OtherCalibrations.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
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
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

#include <map>
#include <ranges>
#include <set>

using namespace std::chrono_literals;

namespace {

std::string DescribeNewCalibration(const DMImage& image, DMLumedraDoc& document) {
    return DescribeStudy(image, document.GetDisplaySets()) +
           "\nAnother reader has calibrated the image since you opened it. All lengths that were measured in it have "
           "changed.";
}

std::string DescribeNewMeasurement(const DMImage& image, DMLumedraDoc& document) {
    return DescribeStudy(image, document.GetDisplaySets()) +
           "\nAnother reader has measured in the image, or changed or deleted annotations, since you opened it.";
}

// When the present event has ended
void TellLater(const std::string& text) {
    platform::PostToUserInterfaceThread([text] { platform::ShowMessageBox(text); });
}

// By another reader, too. Of thousands of slices only those are asked about that have a measurement here, or had one.
bool MayBeMeasured(DMImage& image) {
    return IsRadiograph(image) || image.GetAnnotationsOverlay()->HasUnnoticedChange() ||
           std::ranges::any_of(image.GetAnnotationsOverlay()->GetAnnotationList(), [](const auto& annotation) {
               return dynamic_cast<const DMMeasurementAnnotation*>(annotation.get());
           });
}

DMDicomAttributesContainer MakeQuestion(const DMImage& image, const std::vector<std::uint32_t>& wanted) {
    DMDicomAttributesContainer question;
    question.SetAttributeValue(tag::QueryRetrieveLevel, "IMAGE");
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID, tag::SOPInstanceUID})
        question.SetAttributeValue(tag,
                                   image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or(""));
    for (const auto tag : wanted)
        question.SetAttributeValue(tag, "");
    return question;
}

void TakeCalibration(DMImage& image, const StoredValues& present) {
    if (const auto calibration = present.find(tag::PixPm); calibration != present.end())
        image.SetAttributeValue(tag::PixPm, calibration->second);
}

std::map<DMImage*, StoredValues> AskArchive(const std::vector<DMImage*>& images,
                                            const std::vector<std::uint32_t>& wanted,
                                            const DMArchiveLocation& location) {
    std::map<DMImage*, DMDicomAttributesContainer> questions;
    for (DMImage* const image : images)
        questions.emplace(image, MakeQuestion(*image, wanted));
    std::map<DMImage*, StoredValues> present;
    platform::RunInBackground("Looking for changes of other readers...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade archive;
        archive.SetStopToken(stop);
        for (const auto& [image, question] : questions) {
            DMDataset request(question);
            ConnectToArchive(archive, location, DicomCommandKind::Query);
            archive.LimitSilence(5s);
            for (const auto& answer : archive.Query(request))
                for (const auto tag : wanted)
                    if (const auto value = answer->FindValue(tag); value && !value->empty())
                        present[image][tag] = *value;
        }
    });
    return present;
}

// The frames that have annotations now; 0 stands for the whole image.
std::set<int> GetAnnotatedFrames(DMImage& image) {
    std::set<int> frames;
    for (const auto& annotation : image.GetAnnotationsOverlay()->GetAnnotationList())
        frames.insert(annotation->GetFrameNumber());
    return frames.empty() ? std::set{0} : frames;
}

// They need not be on the screen.
std::string ListPlaces(const std::vector<DMImage*>& images) {
    constexpr std::size_t most = 8;
    std::vector<std::string> places;
    for (DMImage* const image : images)
        for (const int frame : GetAnnotatedFrames(*image))
            places.push_back("\nSeries " + DescribePlace(frame, *image));
    std::string text;
    for (const std::string& place : places | std::views::take(most))
        text += place;
    return text + (places.size() > most ? "\nand " + std::to_string(places.size() - most) + " more" : "");
}

// Images that are open can be used without their archive. False when the user does not want to wait for it.
bool GoOnAfter(const DMException& exception) {
    LogException(LogLevel::Warn, exception);
    return exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED;
}

} // namespace

const DMArchiveLocation* FindSharedArchive(DMLumedraDoc& document) {
    const auto* const location = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    return location && location->GetLocationType() == ArchiveLocationType::Archive ? location : nullptr;
}

bool FollowArchive(DMImage& image, const StoredValues& present, DMLumedraDoc& document) {
    TakeCalibration(image, present);
    const bool areLengthsNew = IsCalibratedAnew(image);
    if (const auto annotations = present.find(tag::GraphAttribute); annotations != present.end())
        image.FollowArchive(annotations->second);
    image.CalibrateMeasurements();
    ShowAnnotationsAnew(image, document);
    return areLengthsNew;
}

DMCalibrationInfo GetCalibration(const DMImage& image) {
    DMCalibrationInfo calibration;
    image.GetCalibration(calibration);
    return calibration;
}

void ShowAnnotationsAnew(DMImage& image, DMLumedraDoc& document) {
    DMOverlayHint hint(*image.GetAnnotationsOverlay());
    document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
    using OtherChange = DMAnnotationsOverlay::OtherChange;
    const OtherChange otherChange = image.GetAnnotationsOverlay()->TakeOtherChange();
    if (otherChange == OtherChange::OfThis)
        TellLater(
            DescribeStudy(image, document.GetDisplaySets()) +
            "\nAnother reader has changed the same annotation as you. It is now as the other reader has left it.");
    else if (otherChange == OtherChange::OfOtherComponent)
        TellLater(DescribeStudy(image, document.GetDisplaySets()) +
                  "\nAnother reader had changed the other component of the same prosthesis. It has the changes of both "
                  "now.");
}

bool IsCalibratedAnew(DMImage& image) {
    return std::ranges::any_of(image.GetAnnotationsOverlay()->GetAnnotationList(), [&](const auto& annotation) {
        const auto* const measurement = dynamic_cast<const DMMeasurementAnnotation*>(annotation.get());
        return measurement && measurement->GetCalibration() != image.GetCalibrationOf(*measurement);
    });
}

void FollowCalibration(DMImage& image, DMLumedraDoc& document) {
    image.CalibrateMeasurements();
    TellNewCalibration(image, document);
}

void TellNewCalibration(const DMImage& image, DMLumedraDoc& document) {
    TellLater(DescribeNewCalibration(image, document));
}

bool HaveLatestMeasurements(const std::vector<DMImage*>& images, DMLumedraDoc& document, const std::string& refusal) {
    const auto* const location = FindSharedArchive(document);
    if (!location)
        return true;
    std::vector<DMImage*> measured;
    for (DMImage* const image : images) // what the user himself has entered may still be on its way
        if (MayBeMeasured(*image) && !document.GetOperations().GetAttributeWriter().IsStoring(*image, tag::PixPm))
            measured.push_back(image);
    if (measured.empty())
        return true;

    std::map<std::string, std::vector<DMImage*>> changes;
    try {
        for (const auto& [image, present] : AskArchive(measured, {tag::PixPm, tag::GraphAttribute}, *location)) {
            const bool isCalibratedAnew = FollowArchive(*image, present, document);
            const bool isChanged = image->GetAnnotationsOverlay()->TakeUnnoticedChange();
            if (isCalibratedAnew)
                changes[DescribeNewCalibration(*image, document)].push_back(image);
            else if (isChanged)
                changes[DescribeNewMeasurement(*image, document)].push_back(image);
        }
    } catch (const DMException& exception) {
        return GoOnAfter(exception);
    }
    if (changes.empty())
        return true;
    std::string text;
    for (const auto& [change, changedImages] : changes)
        text += change + ListPlaces(changedImages) + "\n\n";
    platform::ShowMessageBox(text + refusal + " Look at the image as it is now first.");
    return false;
}

bool HaveLatestAnnotations(DMImage& image, DMLumedraDoc& document) {
    const auto* const location = FindSharedArchive(document);
    if (!location || document.GetOperations().GetAttributeWriter().IsStoring(image, tag::PixPm))
        return true;
    StoredValues present;
    try {
        present = AskArchive({&image}, {tag::PixPm, tag::GraphAttribute}, *location)[&image];
    } catch (const DMException& exception) {
        return GoOnAfter(exception);
    }
    const DMCalibrationInfo former = GetCalibration(image);
    FollowArchive(image, present, document);
    if (GetCalibration(image) == former)
        return true;
    platform::ShowMessageBox(DescribeNewCalibration(image, document) +
                             "\n\nYours was not taken. Look at the new lengths first.");
    return false;
}
