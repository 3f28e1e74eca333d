#include "LumedraDataModel/Hanging/IsLoadingImages.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include <algorithm>

bool IsLoadingImages(const DMLumedraDoc& document) {
    return std::ranges::any_of(document.GetRunningOperations(), [](const auto& operation) {
        return operation->GetOperationType() == OperationType::LoadImages;
    });
}
