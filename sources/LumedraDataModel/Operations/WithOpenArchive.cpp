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
        try {
            work(profile);
        } catch (const DMException& answer) {
            if (answer.GetErrorCode() != DMDicomErrorCode::OBJECT_NOT_FOUND)
                throw;
            throw exception; // another archive has got the name, and the images are still in the one that is off
        }
    }
}
