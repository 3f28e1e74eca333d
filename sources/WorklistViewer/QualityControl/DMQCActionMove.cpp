#include "WorklistViewer/QualityControl/DMQCActionMove.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/Lists/ReadDocumentContent.h"
#include "WorklistViewer/QualityControl/FindOwnBegin.h"

#include <QString>

namespace {

struct MoveHints {
    unsigned newPatient, patient, study;
};

// By the level of what is moved; 0: there is no such move.
const std::map<int, MoveHints> hints = {
    {level::Image, {20058, 20059, 20061}},
    {level::Series, {20064, 20065, 20067}},
    {level::Study, {20068, 20069, 20070}},
    {level::Patient, {20062, 20063, 0}},
};

using Uids = std::set<std::string>;

// Of a comment or report, by its content and by its list of what it was written from
void CollectReferences(const DMDataset& part, Uids& images) {
    DMDataset item;
    for (std::size_t i = 0; part.GetSequenceItem(tag::ReferencedSOPSequence, i, item) == DMBasicErrorCode::SUCCESS; ++i)
        images.insert(item.FindValue(tag::ReferencedSOPInstanceUID).value_or(""));
    for (const auto sequence :
         {tag::ContentSequence, tag::CurrentRequestedProcedureEvidenceSequence, tag::ReferencedSeriesSequence})
        for (std::size_t i = 0; part.GetSequenceItem(sequence, i, item) == DMBasicErrorCode::SUCCESS; ++i)
            CollectReferences(item, images);
}

// The beginning of what it says, as far as that is known
std::string Quote(const DMImage& document) {
    constexpr int longest = 60;
    const auto* const dataset = document.GetDataset();
    const auto content = dataset ? ReadDocumentContent(*dataset) : std::map<std::uint32_t, std::string>();
    const auto text = content.find(tag::TextValue);
    const auto said =
        QString::fromStdString(text == content.end() ? GetStoredValue(document, tag::SeriesDescription) : text->second)
            .simplified();
    const auto beginning = said.size() > longest ? said.left(longest) + "..." : said;
    return GetStoredValue(document, tag::Modality) + " \"" + beginning.toStdString() + '"';
}

} // namespace

DMQCActionMove::DMQCActionMove(const std::string& description, const DMArchiveLocation& location, DMImage& image,
                               int level, bool anyUser)
    : DMQCActionEditExpert(description, location, image, level) {
    needsExpert = !anyUser;
}

DMQCActionMove::DMQCActionMove(const std::string& description, const DMArchiveLocation& location, const Images& images,
                               bool anyUser)
    : DMQCActionEditExpert(description, location, images) {
    needsExpert = !anyUser;
}

bool DMQCActionMove::IsAllowed(bool expertUser) const {
    const bool areOfSeveralStudies = GetLevel() == level::Image && GetSourceSpreadLevel() == level::Patient;
    return !areOfSeveralStudies && DMQCAction::IsAllowed(expertUser);
}

int DMQCActionMove::GetSourceSpreadLevel() const {
    if (GetLevel() != level::Image)
        return std::max(GetLevel(), level::Study);
    const auto* series = GetFirstSource().GetAncestor(level::Series);
    const auto* study = GetFirstSource().GetAncestor(level::Study);
    if (!series || !study)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, series ? "Study is invalid.\n" : "Series is invalid.\n");
    int spread = level::Series;
    for (const auto* image : GetSources()) {
        if (!image->IsDescendantOf(*study))
            return level::Patient;
        if (!image->IsDescendantOf(*series))
            spread = level::Study;
    }
    return spread;
}

void DMQCActionMove::SetModifiedAttributes(const Attributes& values) {
    DMQCActionEditExpert::SetModifiedAttributes(values);
    joinsOtherStudy = IsModified(tag::StudyInstanceUID) &&
                      GetNewValue(tag::StudyInstanceUID) != GetSourceValue(tag::StudyInstanceUID);
    if (!IsValid() || !AreSourcesArchived() || GetLevel() >= level::Study)
        return;
    try {
        FindDocuments(); // each time: others may comment while the user decides
    } catch (const DMException& exception) {
        return RefuseUnknown(exception);
    }
    if (documents.empty())
        return;
    const auto list = imageLists.emplace(imageLists.begin());
    for (const DMImage* const document : documents)
        *list += GetStoredValue(*document, tag::SOPInstanceUID) + '\\';
}

// Some name no image, such as the reports that are written here: they may be about any of the study.
void DMQCActionMove::FindDocuments() {
    Uids moved, imagesOfStudy;
    for (const DMImage* const image : GetSources())
        moved.insert(GetStoredValue(*image, tag::SOPInstanceUID));
    Images others;
    documents.clear();
    documentsLeft.clear();
    study.RemoveAllChildren();
    FindArchivedImages(study);
    for (auto* const element : study.GetImages()) {
        const auto uid = GetStoredValue(*element, tag::SOPInstanceUID),
                   modality = GetStoredValue(*element, tag::Modality);
        const bool isDocument = modality == "KO" || modality == "SR";
        if (isDocument && !moved.contains(uid))
            others.push_back(dynamic_cast<DMImage*>(element));
        else if (!isDocument && modality != "PR")
            imagesOfStudy.insert(uid);
    }
    LoadValues(others);
    for (DMImage* const document : others) {
        Uids named;
        if (const auto* const dataset = document->GetDataset())
            CollectReferences(*dataset, named);
        const Uids& subjects = named.empty() ? imagesOfStudy : named;
        const auto isMoved = [&](const std::string& uid) { return moved.contains(uid); };
        if (std::ranges::none_of(subjects, isMoved))
            continue;
        if (std::ranges::all_of(subjects, isMoved))
            documents.push_back(document);
        else
            documentsLeft += "\n    " + Quote(*document);
    }
}

std::string DMQCActionMove::DescribeDocuments() const {
    std::string text;
    if (!documents.empty())
        text += "\nComments and reports about them go along: " + std::to_string(documents.size()) + ".";
    if (!documentsLeft.empty())
        text += "\nThese comments and reports stay with the former patient or study, as they may also be about other "
                "images:" +
                documentsLeft +
                "\nTo take one along, cancel, select it with the images in the work list, and choose Selected Images "
                "there.";
    return text;
}

DMQCAction::Images DMQCActionMove::GetSourcesOf(int transactions) const {
    Images images = DMQCActionEditExpert::GetSourcesOf(transactions);
    if (transactions > imageTransactions)
        images.insert(images.end(), documents.begin(), documents.end());
    return images;
}

void DMQCActionMove::SetHint(int targetLevel, bool newPatient) {
    const auto found = hints.find(GetLevel());
    if (!newPatient && targetLevel != level::Patient && targetLevel != level::Study)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Illegal target level.\n");
    const auto refuse = [](const std::string& target) {
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Illegal source level for a move to a " + target + ".\n");
    };
    const char* const target = newPatient ? "new patient" : targetLevel == level::Patient ? "patient" : "study";
    if (found == hints.end())
        return refuse(target);
    const auto& hint = found->second;
    const unsigned id = newPatient ? hint.newPatient : targetLevel == level::Patient ? hint.patient : hint.study;
    if (id == 0)
        return refuse(target);
    LoadHint(id);
}

// What leaves its study for a new one was not made for the former order. For which one, only the user can tell: it may
// have the same number or referrer.
void DMQCActionMove::RemoveUnchangedAttributes() {
    if (GetLevel() < level::Study && !IsModified(tag::StudyInstanceUID)) {
        for (const auto tag : {tag::AccessionNumber, tag::ReferringPhysicianName})
            if (!IsChosen(tag))
                modified.SetAttributeValue(tag, "");
        SetOwnBegin();
    }
    DMQCActionEditExpert::RemoveUnchangedAttributes();
}

// Nor was it made when the former study began. Readers order and compare the examinations of a day by their times.
void DMQCActionMove::SetOwnBegin() {
    const auto begin = FindOwnBegin(GetSources(), GetNewValue(tag::StudyDate));
    if (begin && !IsChosen(tag::StudyDate))
        modified.SetAttributeValue(tag::StudyDate, begin->date);
    if (begin && !IsChosen(tag::StudyTime))
        modified.SetAttributeValue(tag::StudyTime, begin->time);
}

void DMQCActionMove::ListTransactions() {
    DMQCActionEditExpert::ListTransactions();
    hasMadeStudy = false;
    imageTransactions = static_cast<int>(imageLists.size());
}

void DMQCActionMove::RunTransaction() {
    if (GetLevel() == level::Patient)
        return DMQCActionEdit::RunTransaction();
    if (hasMadeStudy && !IsModified(tag::StudyInstanceUID))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "The archive has not told into which study it has moved the first images.\n");
    auto request = MakeRequest();
    if (joinsOtherStudy) // its own images are still to be read, whoever has read these
        request.SetAttributeValue(tag::Diagnosed, "N");
    if (!documents.empty() && imageLists.size() == 1) // they are no images of that modality or side
        for (const auto& [tag, attribute] : modified.GetAttributes())
            if (DMPACSMetaModel::GetInstance().FindLevelOfTag(tag).value_or(level::Patient) < level::Study)
                request.RemoveAttribute(tag);
    const auto& images = imageLists.back();
    const auto* const destination = request.FindAttribute(tag::StudyInstanceUID);
    AddToLog(text::MoveImagesRequest, {images, GetSourceValue(tag::StudyInstanceUID), GetArchiveLocation().GetName(),
                                       destination ? destination->GetValue() : ""});
    LogPatient();
    request.SetAttributeValue(tag::SOPInstanceUID, images);
    std::string response, newStudy;
    const int status = DMLumedraWorkflow::MoveImages(request, GetArchiveLocation(), response, newStudy);
    SetResult(status, response);
    hasMadeStudy = !IsModified(tag::StudyInstanceUID);
    if (hasMadeStudy && !newStudy.empty()) // the other images follow into it
        modified.SetAttributeValue(tag::StudyInstanceUID, newStudy);
    imageLists.pop_back();
}
