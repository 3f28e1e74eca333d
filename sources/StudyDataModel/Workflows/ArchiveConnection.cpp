#include "StudyDataModel/Workflows/ArchiveConnection.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

namespace {

DicomConnectionType GetConnectionType(ArchiveLocationType type) {
    switch (type) {
    case ArchiveLocationType::DicomDir:
        return DicomConnectionType::DicomDir;
    case ArchiveLocationType::WorklistServer:
        return DicomConnectionType::Worklist;
    default:
        return DicomConnectionType::Archive;
    }
}

} // namespace

void ConnectToArchive(DMDicomCommandFacade& facade, const DMArchiveLocation& location, DicomCommandKind kind,
                      const std::string& sopClassUid) {
    LogTrace(LogLevel::Debug, location.GetConnectionString());
    facade.Connect(location.GetConnectionString(), GetConnectionType(location.GetLocationType()), kind,
                   location.GetAETitle(), location.GetImageQuality(), sopClassUid);
}
