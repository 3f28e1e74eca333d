#include "DicomDataModel/DMDicomMessenger.h"

#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "LumedraInfrastructure/DMException.h"

DMDicomMessenger::DMDicomMessenger(DMDicomTreeElement* sourceElement, std::shared_ptr<DMDicomObserver> observer)
    : sourceElement(sourceElement), observer(std::move(observer)) {
    if (!this->observer)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "");
    stop = this->observer->GetStopToken();
}
