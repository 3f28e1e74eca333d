#include "Lumedra/DMLumedraApp.h"

int main(int argc, char** argv) {
    platform::Application application(argc, argv);
    DMLumedraApp lumedra(application);
    return lumedra.InitInstance() ? lumedra.Run() : 0;
}
