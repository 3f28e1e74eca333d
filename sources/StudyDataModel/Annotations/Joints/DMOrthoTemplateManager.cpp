#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"

DMOrthoTemplateManager& DMOrthoTemplateManager::GetInstance() {
    static DMOrthoTemplateManager instance;
    return instance;
}

bool DMOrthoTemplateManager::AddTemplate(std::unique_ptr<DMOrthoTemplateData> data) {
    if (!data)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid template data pointer");
    const auto id = data->GetId();
    return templates.emplace(id, std::move(data)).second;
}

const DMOrthoTemplateData* DMOrthoTemplateManager::FindTemplate(const DMOrthoTemplateDataId& id) const {
    const auto found = templates.find(id);
    return found == templates.end() ? nullptr : found->second.get();
}

void DMOrthoTemplateManager::Accept(DMOrthoTemplateDataVisitor& visitor) const {
    for (const auto& [id, data] : templates)
        visitor.Visit(*data);
}
