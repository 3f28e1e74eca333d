#include "DicomDataModel/DMDicomMessenger.h"

#include "LumedraInfrastructure/DMException.h"

DMDicomMessenger::DMDicomMessenger(DMDicomTreeElement* sourceElement, DMDicomObserver* observer)
    : sourceElement(sourceElement), observer(observer) {
    if (observer == nullptr)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "");
}
