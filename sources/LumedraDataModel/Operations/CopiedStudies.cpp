#include "LumedraDataModel/Operations/CopiedStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <set>

using namespace std::chrono_literals;

namespace {

constexpr const char* subject = "Copies";
constexpr const char* description = "Copy";

std::map<std::string, std::string> DescribeStudies(const std::vector<DMDicomTreeElement*>& images) {
    std::set<const DMDicomTreeElement*> found;
    std::map<std::string, std::string> studies;
    for (const auto* const image : images)
        if (const auto* const study = image->GetAncestor(level::Study); study && found.insert(study).second)
            studies[study->GetAttributeValue(tag::StudyInstanceUID).value_or("")] = DescribeStudy(*study);
    return studies;
}

// An archive may have one study for two patients.
std::string DescribePatients(const std::vector<OwnedStudy>& studies, const std::string& uid) {
    std::set<std::string> patients;
    for (const auto& study : studies)
        if (study.uid == uid)
            patients.insert(study.patient.Describe());
    std::string text;
    for (const auto& patient : patients)
        text += (text.empty() ? "" : "; ") + patient;
    return text;
}

} // namespace

CopiedStudies::CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile,
                             const DMArchiveLocation& destination, BeforeCopy known)
    : source(*profile.GetArchiveLocation()),
      destination(destination),
      studies(DescribeStudies(images)),
      images(ReadStudiesOfImages(images)),
      wholeStudies(images, profile),
      before(FindIn(source)),
      known(std::move(known)),
      note(subject, {{description, "from " + source.GetName() + " to " + destination.GetName() + "\n" + Describe()}}) {}

std::string CopiedStudies::Describe() const {
    std::string lines;
    for (const auto& [uid, study] : studies)
        lines += study + "\n";
    return lines;
}

std::vector<OwnedStudy> CopiedStudies::FindIn(const DMArchiveLocation& archive) const {
    std::set<StudyKey> keys;
    for (const auto& [uid, study] : studies)
        keys.emplace(tag::StudyInstanceUID, uid);
    try {
        return FindOwnedStudies(keys, archive, 5s);
    } catch (const DMException& exception) {
        LogUnlessCancelled(exception);
        return {};
    }
}

std::string CopiedStudies::DescribeDifferences() const {
    std::string differences;
    try {
        const auto here = FindIn(source);
        differences = DescribeNewPatients(here);
        if (differences.empty())
            differences = DescribeWhatWasKept(here, FindIn(destination));
        const StudiesOfImages present = FindStudiesOfImages(images, destination, 5s);
        if (differences.empty() && MayHaveReplaced(present))
            differences = "\n\n" + destination.GetName() +
                          " had images of this before. Archives either keep those as they are or replace them: look "
                          "whether corrections and measurements are right there.";
        differences += DescribeMissingImages(present);
        differences += DescribeOtherOwners(present);
        differences += DescribeLaterImages();
    } catch (const DMException&) { // the user does not wait for more, or the archive does not tell it
    }
    return differences;
}

// The destination may have some images with the former data, and some with the new ones.
std::string CopiedStudies::DescribeNewPatients(const std::vector<OwnedStudy>& present) const {
    std::set<std::string> corrections;
    for (const auto& [uid, study] : studies) {
        const std::string then = DescribePatients(before, uid), now = DescribePatients(present, uid);
        if (!then.empty() && !now.empty() && then != now)
            corrections.insert("\nThen: " + then + "\nNow: " + now);
    }
    std::string text;
    for (const auto& correction : corrections)
        text += correction;
    return text.empty() ? ""
                        : "\n\nThe patient was corrected in " + source.GetName() + " while this was copied. " +
                              destination.GetName() +
                              " may have some images with the former data, and some with the new ones:" + text +
                              "\nHave the study deleted from " + destination.GetName() + ", and copy it again.";
}

// Many archives answer "stored" to an image that they have already, and keep theirs.
std::string CopiedStudies::DescribeWhatWasKept(const std::vector<OwnedStudy>& here,
                                               const std::vector<OwnedStudy>& there) const {
    std::set<std::string> differences;
    for (const OwnedStudy& study : there) {
        const std::string patients = DescribePatients(here, study.uid);
        const auto isSame = [&](const OwnedStudy& own) {
            return own.uid == study.uid && own.patient.id == study.patient.id && own.patient.IsSameAs(study.patient);
        };
        if (!patients.empty() && std::ranges::none_of(here, isSame))
            differences.insert("\nThere: " + study.patient.Describe() + "\nHere: " + patients);
    }
    std::string text;
    for (const auto& difference : differences)
        text += difference;
    const std::string& name = destination.GetName();
    return text.empty() ? ""
                        : "\n\n" + name + " has kept images that it had before, with other patient data:" + text +
                              "\nIf those are right, give their patient to the new images in " + name +
                              ", too, with Quality Control > Edit > Patient, or have it done there. If they are "
                              "wrong, have the study deleted from " +
                              name + ", and copy it again.";
}

// An archive that finds none of them now cannot look for images alone, and could not before.
bool CopiedStudies::MayHaveReplaced(const StudiesOfImages& present) const {
    return present.empty()
               ? known.hasStudies
               : std::ranges::any_of(images, [this](const auto& image) { return IsInStudy(known.images, image); });
}

// Most archives keep one image of each UID, and some devices give several images the same.
std::string CopiedStudies::DescribeMissingImages(const StudiesOfImages& present) const {
    std::string text;
    for (const auto& [uid, study] : studies) {
        const auto missing = std::ranges::count_if(images, [&](const auto& image) {
            return image.second == uid && present.contains(image.first) && !IsInStudy(present, image);
        });
        if (missing > 0)
            text += "\n" + std::to_string(missing) + " of " + study;
    }
    return text.empty() ? ""
                        : "\n\nImages are missing in " + destination.GetName() +
                              ", which has others with the same UID in another study:" + text;
}

// Some archives keep images in the study that they were moved from, or send those of each study.
std::string CopiedStudies::DescribeOtherOwners(const StudiesOfImages& present) const {
    StudiesOfImages stored = images;
    std::erase_if(stored, [&](const auto& image) { return !IsInStudy(present, image); });
    std::string text;
    for (const auto& other : DescribeOtherStudies(stored, present, destination, 5s))
        text += "\n\nIn " + destination.GetName() + " another study has " + other;
    return text.empty() ? "" : text + "\nHave them deleted there from where they do not belong.";
}

std::string CopiedStudies::DescribeLaterImages() const {
    const std::string later = wholeStudies.DescribeLaterImages();
    return later.empty() ? ""
                         : "\n\nMeanwhile " + source.GetName() + " has got more, which was not copied:\n" + later +
                               "Copy them once all are there.";
}

void TellUnfinishedCopies() {
    DiskNote::TellLeft(subject,
                       "Your last session ended while studies were being copied to another archive, where some of "
                       "their images may be missing. To complete them, copy them again:",
                       description);
}
