#include "ImageViewer/Views/DMEmptyView.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "Platform/Drawing/PixelPainter.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"

namespace {

// Null while the whole list is searched for, or nothing.
const DMDicomTreeElement* FindAwaitedPatient(DMLumedraDoc& document) {
    for (const auto& query : document.GetOperations().GetQueries(document.GetWorkList()))
        for (const auto& reference : query->GetElements())
            if (const auto* const element = reference.Get(); element && element->GetLevel() <= level::Patient)
                return element->GetLevel() == level::Patient ? element : element->GetAncestor(level::Patient);
    return nullptr;
}

} // namespace

DMEmptyView::DMEmptyView(const platform::CreateContext& context, QWidget* parent) : View(context, parent) {
    setPalette(Qt::black);
    setAutoFillBackground(true);
}

std::string DMEmptyView::GetMessage() const {
    constexpr unsigned searchingImages = 29012;
    auto* const document = dynamic_cast<DMLumedraDoc*>(GetDocument());
    const auto* const patient = document ? FindAwaitedPatient(*document) : nullptr;
    if (!patient)
        return "";
    return platform::FormatString(searchingImages, {GetPatientNames(*patient, NamedBy::AllStudies),
                                                    patient->GetAttributeValue(tag::PatientID).value_or("")});
}

void DMEmptyView::paintEvent(QPaintEvent*) {
    const std::string message = GetMessage();
    if (message.empty())
        return;
    platform::PixelPainter painter(*this);
    const QSize size = (QSizeF(this->size()) * devicePixelRatioF()).toSize();
    DrawWindowText(painter, {0, 0, size.width(), size.height()}, message, false);
}
