#include "StudyDataModel/WorkList/CreateTreeElement.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

namespace {

// Tell an image and where it belongs, though lists do not show them.
constexpr std::uint32_t imageIdentity[] = {tag::PatientID, tag::StudyInstanceUID, tag::SeriesInstanceUID,
                                           tag::SOPInstanceUID, tag::SOPClassUID};

void CopyValue(const DMDataset& dataset, std::uint32_t tag, DMDicomTreeElement& element) {
    std::string value;
    dataset.GetValueString(tag, value);
    element.SetAttributeValue(tag, std::move(value));
}

void CopyShownValues(const DMDataset& dataset, DMDicomTreeElement& element) {
    for (const auto& definition : DMPACSMetaModel::GetTagTable(element.GetLevel()))
        if (definition.display == 1)
            CopyValue(dataset, definition.tag, element);
}

} // namespace

std::unique_ptr<DMDicomTreeElement> CreateTreeElement(const DMDataset& dataset, int level) {
    if (level != level::Patient && level != level::Study && level != level::Series)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid hierachy level encountered.\n");
    auto element = std::make_unique<DMDicomTreeElement>(level);
    CopyShownValues(dataset, *element);
    return element;
}

std::unique_ptr<DMImage> CreateTreeElement(std::unique_ptr<DMDataset> dataset) {
    auto image = std::make_unique<DMImage>();
    CopyShownValues(*dataset, *image);
    for (const auto tag : imageIdentity)
        CopyValue(*dataset, tag, *image);
    image->SetDataset(std::move(dataset));
    return image;
}
