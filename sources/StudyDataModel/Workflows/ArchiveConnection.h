#pragma once

#include "DicomDataModel/Requests/DMDicomCommandFacade.h"

class DMArchiveLocation;

// Opens the kind of connection that the location needs, or takes over an idle one.
void ConnectToArchive(DMDicomCommandFacade& facade, const DMArchiveLocation& location, DicomCommandKind kind,
                      const std::string& sopClassUid = {});
