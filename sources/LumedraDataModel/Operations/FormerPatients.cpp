#include "LumedraDataModel/Operations/FormerPatients.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <map>

using namespace std::chrono_literals;

namespace {

using Uids = std::set<std::string>;

std::string GetValue(const DMDicomTreeElement& element, std::uint32_t tag) {
    return element.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

void AddImages(const DMDicomTreeElement& element, Uids& images) {
    if (element.GetLevel() == level::Image)
        images.insert(GetValue(element, tag::SOPInstanceUID));
    for (const auto& child : element.GetChildren())
        AddImages(*child, images);
}

bool IsWanted(const std::string& question) {
    return platform::ShowMessageBox({.text = question,
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}

// Each of these is empty when all is as it was.
std::string DescribeOwner(const ImageChanges& changes, const DMDicomTreeElement& study) {
    return changes.patient ? "\n" + DescribeStudy(study) + ": now " + changes.patient->present : "";
}

std::string DescribeGone(const ImageChanges& changes, const DMDicomTreeElement& study, const Uids& images) {
    const auto gone = std::ranges::count_if(images, [&](const auto& uid) {
        return changes.removed.contains(uid) || changes.removedDocuments.contains(uid);
    });
    return gone == 0 ? "" : "\n" + DescribeStudy(study) + ": images that are gone from it: " + std::to_string(gone);
}

std::string DescribeCorrections(const ImageChanges& changes, const DMDicomTreeElement& study) {
    std::string text;
    for (const std::string& correction : changes.corrections)
        text += "\n" + DescribeStudy(study) + ": " + correction;
    return text;
}

bool AreNoneMoved(const std::optional<OutdatedStudies>& found) {
    if (found && !found->moved.empty())
        platform::ShowMessageBox("These images belong to another patient by now, or are gone from their study. Refresh "
                                 "the work list, and open them again.\n" +
                                 found->moved);
    return found && found->moved.empty();
}

} // namespace

std::string DescribeNewPatient(const PatientChange& change, const std::string& what) {
    return "In the archive " + what + " belongs to another patient than when you opened it.\n\nThen: " + change.former +
           "\nNow: " + change.present + "\n\n";
}

bool ConfirmsNewPatient(const PatientChange& change, const std::string& question) {
    return IsWanted(DescribeNewPatient(change) + question);
}

bool ConfirmsStudiesBeside(const DMDicomTreeElement& study, const ImageChanges& changes,
                           const std::vector<DMDicomTreeElement*>& others, const std::string& question) {
    const std::string patient = changes.patient
                                    ? changes.patient->present
                                    : FormatPatient(GetValue(study, tag::PatientName), GetValue(study, tag::PatientID));
    std::string changed;
    for (std::size_t i = 0; i < changes.beside.size(); ++i) {
        const ImageChanges& ofOther = changes.beside[i];
        Uids images;
        for (const auto* const image : GetOpenImages(*others[i]))
            AddImages(*image, images);
        if (ofOther.patient && ofOther.patient->present != patient) // else his name was corrected
            changed += DescribeOwner(ofOther, *others[i]);
        changed += DescribeGone(ofOther, *others[i], images) + DescribeCorrections(ofOther, *others[i]);
    }
    return changed.empty() ||
           IsWanted("Images that are open beside this study belong to another patient by now, are gone from their "
                    "study, or have been corrected. Refresh the work list, and open them again.\n" +
                    changed + "\n\n" + question);
}

std::vector<const DMDicomTreeElement*> GetOpenImages(DMDicomTreeElement& study) {
    std::vector<const DMDicomTreeElement*> images;
    for (const auto* const element : study.GetDescendants(level::Image))
        if (const auto* const image = dynamic_cast<const DMImage*>(element);
            image && image->IsLoaded() && !HasModality(*image->GetParent(), {"PR", "KO", "SR"}))
            images.push_back(image);
    return images;
}

std::vector<DMDicomTreeElement*> GetOpenStudiesBeside(const DMDicomTreeElement& study, const DMWorkList& workList) {
    auto others = workList.GetSelectedStudies();
    std::erase_if(others, [&](auto* other) { return other == &study || GetOpenImages(*other).empty(); });
    return others;
}

std::optional<OutdatedStudies> FindOutdatedStudies(const std::vector<const DMDicomTreeElement*>& elements,
                                                   const DMPACSProfile& profile) {
    std::map<const DMDicomTreeElement*, Uids> studies;
    for (const DMDicomTreeElement* const element : elements) {
        const bool isStudy = element->GetLevel() == level::Study;
        AddImages(*element, studies[isStudy ? element : element->GetAncestor(level::Study)]);
    }
    OutdatedStudies found;
    try {
        for (const auto& [study, uids] : studies) {
            const ImageChanges changes = DMLumedraWorkflow::FindImageChanges(*study, profile, 5s);
            found.moved += DescribeOwner(changes, *study) + DescribeGone(changes, *study, uids);
            found.corrected += DescribeCorrections(changes, *study);
            found.newReports += changes.addedReports;
        }
    } catch (const DMException& exception) { // images that are open can be used without their archive
        LogException(LogLevel::Warn, exception);
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            return std::nullopt;
        found.isArchiveSilent = true;
    }
    return found;
}

bool BelongToTheirPatients(const std::vector<const DMDicomTreeElement*>& elements, const DMPACSProfile& profile) {
    return AreNoneMoved(FindOutdatedStudies(elements, profile));
}

bool IsReportUpToDate(const DMDicomTreeElement& report, const DMPACSProfile& profile) {
    const auto found = FindOutdatedStudies({&report}, profile);
    if (!AreNoneMoved(found))
        return false;
    std::string reason;
    if (found->newReports > 0)
        reason = "Reports and comments that others have written since you opened this study: " +
                 std::to_string(found->newReports) +
                 "\nThey may correct this report. \"View Images\" in the work list shows them.";
    if (!found->corrected.empty())
        reason += std::string(reason.empty() ? "" : "\n\n") +
                  "Corrected in the archive since you opened this study, which the report does not know:\n" +
                  found->corrected;
    if (reason.empty() && !found->isArchiveSilent)
        return true;
    if (reason.empty())
        reason = "The archive does not tell whether others have corrected this report, or moved it to another patient, "
                 "since you opened it.";
    return IsWanted(reason + "\n\nGo on with this one all the same?");
}

bool AreAsInArchive(const std::vector<DMDicomTreeElement*>& images, const DMPACSProfile& profile) {
    const auto found = FindOutdatedStudies({images.begin(), images.end()}, profile);
    if (!AreNoneMoved(found))
        return false;
    if (found->corrected.empty() && !found->isArchiveSilent)
        return true;
    const std::string reason =
        found->corrected.empty()
            ? "The archive does not tell whether these images have been corrected, or moved to another patient, since "
              "you opened them."
            : "Corrected in the archive since you opened these images:\n" + found->corrected +
                  "\n\nRefresh the work list and open them again to have them so.";
    const std::vector<platform::WeakPointer<DMDicomTreeElement>> asked(images.begin(), images.end());
    return IsWanted(reason + " Go on with the images as they were?") &&
           std::ranges::all_of(asked, [](const auto& image) { return image.Get() != nullptr; });
}
