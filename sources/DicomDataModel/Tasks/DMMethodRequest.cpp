#include "DicomDataModel/Tasks/DMMethodRequest.h"

DMMethodRequest::~DMMethodRequest() {
    if (command != nullptr && !called)
        command->Discard(*messenger);
}

int DMMethodRequest::call() {
    called = true;
    if (command != nullptr)
        command->Execute(*messenger);
    return 0;
}
