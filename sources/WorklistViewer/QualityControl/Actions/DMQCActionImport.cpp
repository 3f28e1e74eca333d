#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/IsImageInArchive.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

std::string GetAccessionNumber(const DMDicomAttributesContainer& study) {
    const auto* const number = study.FindAttribute(tag::AccessionNumber);
    return number ? number->GetValue() : "";
}

std::string DescribeStoredPart(const std::string& accessionNumber) {
    return "The archive has images of this study already, " +
           (accessionNumber.empty() ? "without an accession number" : "under the accession number " + accessionNumber);
}

} // namespace

DMQCActionImport::DMQCActionImport(const std::string& description, const DMArchiveLocation& location,
                                   const Images& images)
    : DMQCActionMove(description, location, images, true) {
    Definitions definitions;
    for (const auto tag : {tag::PatientID, tag::PatientName, tag::PatientSex, tag::PatientBirthDate})
        definitions.push_back(DMPACSMetaModel::GetInstance().FindTagDefinition(tag));
    if (GetSourceSpreadLevel() <= level::Study)
        definitions.push_back(DMPACSMetaModel::GetInstance().FindTagDefinition(tag::AccessionNumber));
    SetEditableAttributes(definitions);
}

bool DMQCActionImport::IsAllowed(bool /*expertUser*/) const {
    const auto images = GetSources();
    return std::ranges::all_of(images, [&](const DMImage* image) {
        return image->GetAncestor(level::Patient) == images.front()->GetAncestor(level::Patient);
    });
}

void DMQCActionImport::SetHint(int targetLevel, bool newPatient) {
    if (newPatient)
        LoadHint(20057);
    else if (targetLevel == level::Patient)
        LoadHint(20055);
    else if (targetLevel == level::Study)
        LoadHint(20056);
}

void DMQCActionImport::CheckTarget(Attributes& values) {
    DMQCActionMove::CheckTarget(values);
    if (!valid || values.HasAttribute(tag::StudyInstanceUID))
        return;
    try {
        if (const auto owner = FindOtherOwner(values.FindAttribute(tag::PatientID)->GetValue()))
            Refuse(platform::FormatString(text::StudyPartlyStored, {*owner}));
        else if (GetSourceSpreadLevel() <= level::Study)
            CheckStoredPart(GetNewValue(values, tag::AccessionNumber));
        else {
            CheckAccessionNumbers(values.FindAttribute(tag::PatientID)->GetValue());
            if (valid)
                CheckStoredParts();
        }
    } catch (const DMException& exception) {
        RefuseUnknown(exception);
    }
}

std::set<std::string> DMQCActionImport::GetOwnStudies() const {
    std::set<std::string> studies;
    for (const auto* image : GetSources())
        studies.insert(GetStoredValue(*image, tag::StudyInstanceUID));
    return studies;
}

// Another import may have stored some of the images for somebody else.
std::optional<std::string> DMQCActionImport::FindOtherOwner(const std::string& patientId) const {
    for (const auto& uid : GetOwnStudies())
        for (const auto& study : FindStudies(tag::StudyInstanceUID, uid))
            if (const auto* owner = study.FindAttribute(tag::PatientID); owner && owner->GetValue() != patientId)
                return owner->GetValue();
    return std::nullopt;
}

// Several studies keep the numbers of where they were made. Here they may open somebody else's.
void DMQCActionImport::CheckAccessionNumbers(const std::string& patientId) {
    std::set<std::string> numbers;
    for (const auto* const image : GetSources())
        numbers.insert(image->GetDataset()->FindValue(tag::AccessionNumber).value_or(""));
    numbers.erase("");
    for (const auto& number : numbers)
        for (const auto& study : FindStudies(tag::AccessionNumber, number))
            if (const auto* const owner = study.FindAttribute(tag::PatientID); owner && owner->GetValue() != patientId)
                return Refuse(platform::FormatString(text::StudyOfKnownPatient, {number, owner->GetValue()}) +
                              "\nImport this study alone: then you can give it another accession number.");
}

// An import that was cut off may have given it another number. One study has one.
void DMQCActionImport::CheckStoredPart(const std::string& accessionNumber) {
    for (const auto& uid : GetOwnStudies())
        for (const auto& study : FindStudies(tag::StudyInstanceUID, uid)) {
            const std::string stored = GetAccessionNumber(study);
            if (stored != accessionNumber)
                Refuse(DescribeStoredPart(stored) +
                       (stored.empty() ? ", and may keep it so. Leave the number empty for the others, too. Then have "
                                         "the whole study corrected in the archive."
                                       : ". Enter this number for the others, too."));
        }
}

// Likewise each of several studies, whose numbers the user cannot change. What the archive has already brings none.
void DMQCActionImport::CheckStoredParts() {
    const auto images = GetSources();
    for (const auto& uid : GetOwnStudies())
        for (const auto& study : FindStudies(tag::StudyInstanceUID, uid)) {
            const std::string stored = GetAccessionNumber(study);
            std::vector<DMDicomTreeElement*> others;
            std::ranges::copy_if(images, std::back_inserter(others), [&](const DMImage* image) {
                return GetStoredValue(*image, tag::StudyInstanceUID) == uid &&
                       image->GetDataset()->FindValue(tag::AccessionNumber).value_or("") != stored;
            });
            if (others.empty())
                continue;
            const auto present = FindStudiesOfImages(ReadStudiesOfImages(others), GetArchiveLocation(), 20s);
            const auto isNew = [&](const auto* image) {
                return !present.contains(GetStoredValue(*image, tag::SOPInstanceUID));
            };
            if (std::ranges::any_of(others, isNew))
                return Refuse(DescribeStudy(*others.front()) + ":\n" + DescribeStoredPart(stored) +
                              ". Import this study alone: then you can change the number of its other images.");
        }
}

void DMQCActionImport::RemoveUnchangedAttributes() {
    const auto hint = GetHint();
    DMQCActionEdit::RemoveUnchangedAttributes();
    if (!modified.GetAttributes().empty())
        return;
    Refuse(hint); // they may come as they are
    valid = true;
}

// A disc may be older than a correction in the archive, and name the former patient.
DMQCActionImport::PresentImages DMQCActionImport::DescribePresentImages() const {
    PresentImages described;
    try {
        const auto archived = FindStudiesOfImages(presentImages, GetArchiveLocation(), 20s);
        described.inOtherStudies =
            static_cast<std::size_t>(std::ranges::count_if(presentImages, [&](const auto& image) {
                return archived.contains(image.first) && !IsInStudy(archived, image);
            }));
        described.owners = DescribeOwners(presentImages, archived, GetArchiveLocation(), 20s);
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
    }
    return described;
}

void DMQCActionImport::ListTransactions() {
    imagesLeft = sources;
    presentImages.clear();
}

void DMQCActionImport::RunTransaction() {
    auto* image = imagesLeft.back().Get();
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image is invalid.\n");
    const auto uid = GetStoredValue(*image, tag::SOPInstanceUID);
    if (uid.empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "SOPInstanceUID could not be retrieved.\n");
    const auto& location = GetArchiveLocation();
    auto keys = GetImageKeys(*image);
    if (const auto* const study = modified.FindAttribute(tag::StudyInstanceUID))
        keys.SetAttribute(*study);
    if (IsImageInArchive(keys, location)) {
        ++failedTransactionCount;
        presentImages.emplace(uid, keys.FindAttribute(tag::StudyInstanceUID)->GetValue());
        AddToLog(text::ImageExistsAlready, {uid, location.GetName()});
        SetResult(0, DMLumedraWorkflow::storedImageResponse);
    } else {
        AddToLog(text::ImportImageRequest, {uid, image->GetValuesText(), location.GetName()});
        StoreImage(*image);
    }
    imagesLeft.pop_back();
}

// The directory of a disc may tell another patient than the images do. They are stored for whom the user has confirmed,
// and keep what the first of them does not tell.
DMQCActionImport::Attributes DMQCActionImport::GetNewValues(const DMImage& image) const {
    auto values = modified;
    for (const auto* const definition : GetEditableAttributes()) {
        const auto tag = definition->tag;
        const std::string own = image.GetDataset()->FindValue(tag).value_or(""), confirmed = GetNewValue(tag);
        const bool isSame =
            own == confirmed || (tag == tag::PatientName && !own.empty() && DoNamesAgree(own, confirmed));
        if (!isSame && !confirmed.empty() && !values.HasAttribute(tag))
            values.SetAttributeValue(tag, confirmed);
    }
    return values;
}

void DMQCActionImport::StoreImage(const DMImage& image) {
    auto values = GetNewValues(image);
    if (values.HasAttribute(tag::PatientBirthDate)) { // the images may be of several years, or not tell of which
        const auto age = ComputeAge(GetStoredValue(image, tag::StudyDate));
        if (age.GetValue().empty())
            values.RemoveAttribute(tag::PatientAge);
        else
            values.SetAttribute(age);
    }
    std::string response;
    const int status = DMLumedraWorkflow::QCStoreImage(image, values, GetArchiveLocation(), response);
    SetResult(status, response);
}
