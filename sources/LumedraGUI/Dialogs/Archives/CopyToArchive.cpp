#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/CopiedStudies.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <algorithm>
#include <map>
#include <optional>
#include <ranges>
#include <set>

using namespace std::chrono_literals;

namespace {

struct Selection {
    explicit Selection(const DMWorkList& workList) : images(ReadStudiesOfImages(workList.GetSelectedImageElements())) {
        for (const auto* const study : workList.GetSelectedStudies()) {
            studies.emplace_back([&](std::uint32_t tag) {
                return study->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
            });
            const DMDicomTreeElement& patient = *study->GetParent();
            for (const auto* const some : {&patient.GetChildren(), &patient.GetUnlistedStudies()})
                for (const auto& other : *some)
                    if (!other->IsSelected())
                        otherStudies[other->GetAttributeValue(tag::StudyInstanceUID).value_or("")] =
                            studies.back().patient.id;
        }
    }

    std::vector<OwnedStudy> studies;
    std::map<std::string, std::string> otherStudies; // of the same patients: their UIDs, and whose they are by his ID
    StudiesOfImages images;
};

// How many images of a selected study the archive has in another one, by the UIDs of both.
using MovedImages = std::map<std::pair<std::string, std::string>, int>;

MovedImages FindMovedImages(const StudiesOfImages& images, const StudiesOfImages& present) {
    MovedImages moved;
    for (const auto& image : images)
        if (const auto other = present.find(image.first); other != present.end() && !IsInStudy(present, image))
            ++moved[{image.second, other->second}];
    return moved;
}

// What the archive has of this patient, and his studies themselves, whosever they are there, with those that have got
// images of the selected ones or have their accession numbers.
std::vector<OwnedStudy> AskFor(const Selection& selection, const MovedImages& moved, const DMArchiveLocation& archive) {
    std::set<StudyKey> keys;
    for (const OwnedStudy& study : selection.studies) {
        keys.emplace(tag::StudyInstanceUID, study.uid);
        keys.emplace(tag::PatientID, study.patient.id);
        keys.emplace(tag::AccessionNumber, study.accessionNumber);
    }
    std::string otherStudies;
    for (const auto& [uid, patientId] : selection.otherStudies)
        otherStudies += (otherStudies.empty() ? "" : "\\") + uid;
    keys.emplace(tag::StudyInstanceUID, otherStudies);
    for (const auto& [uids, count] : moved)
        keys.emplace(tag::StudyInstanceUID, uids.second);
    return FindOwnedStudies(keys, archive, 20s);
}

// Each hospital numbers its patients itself. Where the same ID is somebody else's, both would be one patient to many.
// Where the study is somebody else's, one of the archives has been corrected: the copy would take that back, or leave
// the study with both patients. Most archives keep an image once, so the copy would take it from where it was moved to.
// Who has got another ID there, and perhaps his name, for a study that was copied before, would be listed twice. Who
// types an accession number that two patients have gets both.
std::string FindDoubt(const OwnedStudy& here, const OwnedStudy& there, bool isSamePerson, const MovedImages& moved,
                      const std::map<std::string, std::string>& otherStudies) {
    if (const auto images = moved.find({here.uid, there.uid}); images != moved.end())
        return "another study may lose images by this copy: " + std::to_string(images->second);
    const bool haveSameId = here.patient.id == there.patient.id;
    if (haveSameId && here.patient.IsSameAs(there.patient))
        return "";
    if (haveSameId && !here.patient.id.empty())
        return "the patient ID " + here.patient.id + (isSamePerson ? " has other data." : " belongs to somebody else.");
    if (here.uid == there.uid)
        return "a selected study belongs to another patient.";
    const auto other = otherStudies.find(there.uid);
    if (!here.patient.id.empty() && other != otherStudies.end() && other->second == here.patient.id)
        return "another study of this patient has another patient ID.";
    const bool haveSameNumber = !here.accessionNumber.empty() && here.accessionNumber == there.accessionNumber;
    return haveSameNumber ? "the accession number " + here.accessionNumber + " belongs to another patient." : "";
}

// An archive that takes them once more may lose what it keeps with them. False: the user has given up.
bool LeaveOutPresentImages(Selection& selection, const BeforeCopy& known, const DMArchiveLocation& destination) {
    StudiesOfImages missing = selection.images;
    std::erase_if(missing, [&](const auto& image) { return IsInStudy(known.images, image); });
    const std::size_t total = selection.images.size();
    if (missing.size() == total)
        return true;
    const int answer = platform::ShowMessageBox(
        {.text = destination.GetName() + " has " + std::to_string(total - missing.size()) + " of these " +
                 std::to_string(total) +
                 " images already. Copied once more, they may lose there what was measured in them, and the study its "
                 "mark \"Diagnosed\". Else they stay there as they are, also where sides, descriptions or numbers were "
                 "corrected here since" +
                 (known.hasOtherPatients ? ", and with the patient to whom they belong there." : ".") +
                 "\n\nCopy these images, too?",
         .buttons = platform::MessageBoxButtons::YesNoCancel,
         .icon = platform::MessageBoxIcon::Question,
         .defaultIsNo = true});
    if (answer == platform::IDNO)
        selection.images = std::move(missing);
    return answer != platform::IDCANCEL;
}

using Doubts = std::vector<std::string>;

BeforeCopy AskDestination(const Selection& selection, const DMArchiveLocation& destination, Doubts& doubts) {
    BeforeCopy existing;
    try {
        existing.images = FindStudiesOfImages(selection.images, destination, 20s);
        const auto moved = FindMovedImages(selection.images, existing.images);
        const auto owned = AskFor(selection, moved, destination);
        std::vector<OwnedStudy::Patient> samePeople; // whatever else is told of them there
        for (const OwnedStudy& there : owned)
            if (std::ranges::any_of(selection.studies, [&](const OwnedStudy& here) {
                    return here.uid == there.uid && here.patient.id == there.patient.id;
                }))
                samePeople.push_back(there.patient);
        for (const OwnedStudy& here : selection.studies)
            for (const OwnedStudy& there : owned) {
                const bool isSameStudy = here.uid == there.uid;
                existing.hasStudies |= isSameStudy;
                const bool isSamePerson = std::ranges::find(samePeople, there.patient) != samePeople.end();
                if (const std::string doubt = FindDoubt(here, there, isSamePerson, moved, selection.otherStudies);
                    !doubt.empty()) {
                    existing.hasOtherPatients |= isSameStudy;
                    const std::string text = "In " + destination.GetName() + " " + doubt +
                                             "\nThere: " + there.patient.Describe() +
                                             "\nHere: " + here.patient.Describe();
                    if (std::ranges::find(doubts, text) == doubts.end())
                        doubts.push_back(text);
                }
            }
    } catch (const DMException& exception) {
        LogUnlessCancelled(exception);
        const DMErrorCode code = exception.GetErrorCode();
        const bool canBeSearched = // not all that take images can
            code != DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT && code != DMDicomErrorCode::ASSOCIATION_REJECTED;
        if (canBeSearched)
            doubts.push_back(destination.GetName() + " does not tell whose the studies are there.");
    }
    return existing;
}

// Some archives send an image of each study that has it.
void AskSource(const Selection& selection, const DMArchiveLocation& source, Doubts& doubts) {
    try {
        const auto sent = FindStudiesOfImages(selection.images, source, 20s);
        for (const auto& other : DescribeOtherStudies(selection.images, sent, source, 20s))
            doubts.push_back("In " + source.GetName() + " another study has " + other +
                             "\nIt may be copied with them.");
        if (const auto patients = DescribeMixedPatients(selection.studies, source, 20s); !patients.empty())
            doubts.push_back("In " + source.GetName() + " images of one study name several patients: " + patients +
                             "\nIf it is one person, give all of them his name first, with Quality Control > Edit > "
                             "Patient, or have it done there.");
    } catch (const DMException& exception) {
        LogUnlessCancelled(exception);
        doubts.push_back(source.GetName() + " does not tell whether another study there has these images, too.");
    }
}

// Some devices give several images the same UID.
void CompareWithEachOther(const StudiesOfImages& images, const DMArchiveLocation& destination, Doubts& doubts) {
    std::size_t surplus = 0;
    for (auto image = images.begin(); image != images.end(); image = images.upper_bound(image->first))
        surplus += images.count(image->first) - 1;
    if (surplus > 0)
        doubts.push_back("Some of the selected images have the same UID. Most archives keep only one of them.\nImages "
                         "that may then be missing in " +
                         destination.GetName() + ": " + std::to_string(surplus));
}

// One question for all of them.
bool WantsCopyDespite(const Doubts& doubts) {
    constexpr std::size_t mostDoubts = 5;
    std::string text;
    for (const auto& doubt : doubts | std::views::take(mostDoubts))
        text += (text.empty() ? "" : "\n\n") + doubt;
    if (doubts.size() > mostDoubts)
        text += "\n\nThe same holds for " + std::to_string(doubts.size() - mostDoubts) + " others.";
    return doubts.empty() || platform::ShowMessageBox({.text = text + "\n\nCopy the images all the same?",
                                                       .buttons = platform::MessageBoxButtons::YesNo,
                                                       .icon = platform::MessageBoxIcon::Warning,
                                                       .defaultIsNo = true}) == platform::IDYES;
}

// Leaves out what the user does not want to copy. None when he has given up.
std::optional<BeforeCopy> Confirm(Selection& selection, const DMArchiveLocation& source,
                                  const DMArchiveLocation& destination) {
    try {
        Doubts doubts;
        auto existing = AskDestination(selection, destination, doubts);
        AskSource(selection, source, doubts);
        CompareWithEachOther(selection.images, destination, doubts);
        if (WantsCopyDespite(doubts) && LeaveOutPresentImages(selection, existing, destination))
            return existing;
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED)
            throw;
    }
    return std::nullopt;
}

// The newest first.
std::vector<std::string> GetOtherArchives(const DMArchiveLocationList& locations, const DMArchiveLocation& source) {
    std::vector<std::string> names;
    for (const auto& location : locations)
        if (location.get() != &source && location->GetLocationType() == ArchiveLocationType::Archive)
            names.insert(names.begin(), location->GetName());
    return names;
}

} // namespace

void CopyToArchive(DMLumedraDoc& document, QWidget* parent) {
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const DMArchiveLocationList& locations = document.GetArchiveLocations();
    const DMArchiveLocation* const source = profile.GetArchiveLocation();
    if (!source)
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));
    if (source->GetLocationType() != ArchiveLocationType::Archive)
        return (void)platform::ShowMessageBox(
            "Images of a disc come into an archive by \"Import Selected Images\" in the menu "
            "\"Quality Control\", which checks whose they are.");
    const auto archives = GetOtherArchives(locations, *source);
    if (archives.empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::OnlyOneArchive));
    if (!document.GetCurrentWorkList().HasSelectedImages())
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));

    DMSelectDataBaseLocationDialog dialog("Select Archive Location", "Select an Archive Location to &copy to...",
                                          archives, archives.front(), parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const DMArchiveLocation& destination = *locations.FindArchiveLocation(dialog.GetChosenName());
    if (destination.GetAETitle().empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::DestinationWithoutTitle));
    Selection selection(document.GetCurrentWorkList());
    const auto known = Confirm(selection, *source, destination);
    if (!known)
        return;
    auto images = document.GetCurrentWorkList().GetSelectedImageElements(); // which may have changed meanwhile
    std::erase_if(images,
                  [&](auto* image) { return !IsInStudy(selection.images, *ReadStudiesOfImages({image}).begin()); });
    if (!images.empty())
        DMLumedraWorkflow(document.GetOperations().CreateObserver()).CopyTo(images, profile, destination, *known);
}
