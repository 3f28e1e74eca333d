#include "DicomDataModel/DMMethodRequest.h"

int DMMethodRequest::call() {
    if (command != nullptr)
        command->Execute(*messenger);
    return 0;
}
