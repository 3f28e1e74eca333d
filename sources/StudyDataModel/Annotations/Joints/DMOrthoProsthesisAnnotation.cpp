#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateErrorCode.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

namespace {

void CheckIndex(int index, const DMErrorCode& error, const char* message) {
    if (index < 0 || index >= DMOrthoProsthesisAnnotation::GetComponentCount())
        throw DMException(error, message);
}

} // namespace

DMOrthoProsthesisAnnotation::DMOrthoProsthesisAnnotation(bool isMirrored)
    : DMMeasurementAnnotation(AnnotationType::OrthoProsthesis, true), mirrored(isMirrored) {
    SetAdjustable(false);
}

// As "Y 120 80 45.000000 'X200,c,l,a,cup52' 0 0 0.000000 '' 1": place, angle and template of both components, then the
// mirror.
std::unique_ptr<DMAnnotation> DMOrthoProsthesisAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto pieces = SplitString(" " + std::string(record.GetFields()), '\'');
    if (pieces.size() != 5)
        throw DMException(DMOrthoTemplateErrorCode::INVALID_ANNOTATION, "");
    const auto [mirrored] = AnnotationRecord(pieces[4]).ReadIntegers<1>();
    auto prosthesis = std::make_unique<DMOrthoProsthesisAnnotation>(mirrored != 0);
    for (int index = 0; index < GetComponentCount(); ++index) {
        const auto id = DMOrthoTemplateDataId::FromString(pieces[2 * index + 1]);
        if (!id)
            throw DMException(DMOrthoTemplateErrorCode::INVALID_ANNOTATION, "");
        if (id->IsEmpty())
            continue;
        const auto [x, y, angle] = AnnotationRecord(pieces[2 * index]).ReadReals<3>();
        const POINT position = record.GetCoordinates().ToOverlay('Y', {x, y});
        prosthesis->SetComponent(index, *id);
        prosthesis->SetComponentPlacement(index, position, static_cast<float>(angle));
    }
    return prosthesis;
}

void DMOrthoProsthesisAnnotation::WriteRecord(std::string& text, const RecordCoordinates& coordinates) const {
    text.append("\r\nY");
    for (const auto& component : components) {
        const float angle = component ? component->GetAngle() : 0;
        const std::string id = component ? component->GetTemplateData().GetId().ToString() : "";
        if (component)
            AnnotationRecord::AppendPoint(text, 'Y', component->GetPosition(), coordinates);
        else
            text.append(" 0 0");
        text.append(" " + FormatNumber(angle) + " '" + id + "'");
    }
    text.append(mirrored ? " 1" : " 0");
}

DMOrthoTemplateAnnotation* DMOrthoProsthesisAnnotation::GetComponent(int index) const {
    CheckIndex(index, DMBasicErrorCode::OUT_OF_RANGE, "Component index out of range\n");
    return components[static_cast<std::size_t>(index)].get();
}

void DMOrthoProsthesisAnnotation::SetComponent(int index, const DMOrthoTemplateDataId& id) {
    CheckIndex(index, DMBasicErrorCode::ARGUMENT_INVALID, "Invalid component\n");
    const DMOrthoTemplateData* data = DMOrthoTemplateManager::GetInstance().FindTemplate(id);
    if (!data)
        throw DMException(DMOrthoTemplateErrorCode::NOT_INSTALLED, id.Describe());
    SetComponentData(index, *data);
}

void DMOrthoProsthesisAnnotation::SetComponentData(int index, const DMOrthoTemplateData& data) {
    CheckIndex(index, DMBasicErrorCode::ARGUMENT_INVALID, "Invalid component\n");
    DMOrthoTemplateData loaded = data;
    loaded.Load();
    auto& component = components[static_cast<std::size_t>(index)];
    if (component) {
        component->SetTemplateData(std::move(loaded));
        return;
    }
    component = std::make_unique<DMOrthoTemplateAnnotation>(*this, std::move(loaded), mirrored);
    component->Calibrate(GetCalibration());
}

void DMOrthoProsthesisAnnotation::SetComponentPlacement(int index, POINT position, float angle) {
    CheckIndex(index, DMBasicErrorCode::OUT_OF_RANGE, "Template index out of range\n");
    DMOrthoTemplateAnnotation* component = GetComponent(index);
    if (!component)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid template annotation pointer\n");
    component->SetPlacement(position, angle);
}

bool DMOrthoProsthesisAnnotation::HasComponent(const DMAnnotation* annotation) const {
    return annotation && std::ranges::any_of(components, [=](const auto& own) { return own.get() == annotation; });
}

std::unique_ptr<DMAnnotation> DMOrthoProsthesisAnnotation::RemoveComponent(const DMAnnotation* annotation) {
    for (auto& component : components)
        if (component && component.get() == annotation)
            return std::move(component);
    return nullptr;
}

bool DMOrthoProsthesisAnnotation::TakeBack(std::unique_ptr<DMOrthoTemplateAnnotation> component) {
    for (auto& place : components)
        if (!place) {
            place = std::move(component);
            return true;
        }
    return false;
}

OrthoArthroplastyType DMOrthoProsthesisAnnotation::GetArthroplastyType() const {
    const auto& component = components[0] ? components[0] : components[1];
    return component ? component->GetTemplateData().GetArthroplastyType() : OrthoArthroplastyType::None;
}

bool DMOrthoProsthesisAnnotation::IsForJointOf(const DMOrthoTemplateData& data) const {
    const auto& component = components[1] ? components[1] : components[0]; // older ones may mix sides
    return component && component->GetTemplateData().GetArthroplastyType() == data.GetArthroplastyType() &&
           component->GetTemplateData().GetId().side == data.GetId().side;
}

DMAnnotation* DMOrthoProsthesisAnnotation::HitTestAnnotation(POINT point, int tolerance, const TextPlaces&) {
    DMAnnotation* hit = nullptr;
    for (const auto& component : components)
        if (component && component->HitTest(point, tolerance) && (!hit || component->IsSelected()))
            hit = component.get();
    return hit;
}

void DMOrthoProsthesisAnnotation::Move(int, int) {
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Method 'Move' is not implemented\n"); // components are moved
}

RECT DMOrthoProsthesisAnnotation::GetBoundingRect() const {
    RECT rect;
    for (const auto& component : components)
        if (component)
            rect = Unite(rect, component->GetBoundingRect());
    return rect;
}

void DMOrthoProsthesisAnnotation::ApplyCalibration() {
    for (const auto& component : components)
        if (component)
            component->Calibrate(GetCalibration());
}
