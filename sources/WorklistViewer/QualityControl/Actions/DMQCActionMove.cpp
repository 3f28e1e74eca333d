#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextIds.h"
#include "WorklistViewer/QualityControl/Actions/FindOwnBegin.h"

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
}

std::string DMQCActionMove::DescribeDocuments() const {
    const auto* const study = GetLevel() < level::Study ? GetFirstSource().GetAncestor(level::Study) : nullptr;
    const auto isDocument = [this](const auto& series) {
        const auto modality = GetStoredValue(*series, tag::Modality);
        return (modality == "KO" || modality == "SR") &&
               std::ranges::none_of(GetSources(), [&](const auto* image) { return image->IsDescendantOf(*series); });
    };
    return AreSourcesArchived() && study && std::ranges::any_of(study->GetChildren(), isDocument)
               ? "\nComments and reports stay with the former study."
               : "";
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
