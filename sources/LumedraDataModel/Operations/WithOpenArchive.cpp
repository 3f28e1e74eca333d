#include "LumedraDataModel/Operations/WithOpenArchive.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

void WithOpenArchive(DMLumedraDoc& document, const std::function<void(const DMPACSProfile& profile)>& work) {
    DMPACSProfile profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const DMArchiveLocation* const former = profile.GetArchiveLocation();
    try {
        return work(profile);
    } catch (const DMException& exception) {
        if (!former || exception.GetErrorCode() != DMDicomErrorCode::ARCHIVE_NOT_FOUND)
            throw;
        DMArchiveLocation present = document.GetArchiveLocations().GetPresent(*former);
        if (present.IsSameArchive(*former))
            throw;
        LogException(LogLevel::Warn, exception);
        profile.SetArchiveLocation(&present);
        work(profile);
    }
}
