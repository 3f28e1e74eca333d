#include "Lumedra/DMLumedraApp.h"
#include "Platform/Memory.h"

int main(int argc, char** argv) {
    platform::KeepLittleFreeMemory();
    platform::Application application(argc, argv);
    DMLumedraApp lumedra(application);
    return lumedra.InitInstance() ? lumedra.Run() : 0;
}
