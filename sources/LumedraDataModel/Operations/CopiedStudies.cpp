#include "LumedraDataModel/Operations/CopiedStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <algorithm>
#include <set>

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

} // namespace

CopiedStudies::CopiedStudies(const std::vector<DMDicomTreeElement*>& images, const DMArchiveLocation& source,
                             const std::string& destination)
    : studies(DescribeStudies(images)),
      note(subject, {{description, "from " + source.GetName() + " to " + destination + "\n" + Describe()}}) {}

std::string CopiedStudies::Describe() const {
    std::string lines;
    for (const auto& [uid, study] : studies)
        lines += study + "\n";
    return lines;
}

void TellUnfinishedCopies() {
    const auto notes = DiskNote::FindLeft(subject);
    if (notes.empty())
        return;
    std::string text = "Your last session ended while studies were being copied to another archive, where some of "
                       "their images may be missing. To complete them, copy them again:";
    for (const DiskNote& note : notes)
        text += "\n\n" + note.GetTime() + ", " + note.GetFields().at(description);
    platform::ShowMessageBox(text);
    std::ranges::for_each(notes, &DiskNote::Done);
}
