#include "DicomDataModel/Tasks/DMDicomMessenger.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"

DMDicomMessenger::DMDicomMessenger(DMDicomTreeElement* sourceElement, std::shared_ptr<DMDicomObserver> observer)
    : sourceElement(sourceElement), observer(std::move(observer)) {
    if (!this->observer)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "");
    stop = this->observer->GetStopToken();
}
