#pragma once

#include "StudyDataModel/DMHangingProtocol.h"

class DMHangingProtocolManager;
class DMMonitorManager;
class DMWorkList;

// Which hanging protocols can show the selected series on the monitors of this workstation, in their order. When there
// is none, the plain grid does.
std::vector<DMHangingProtocol> FindMatchingProtocols(const DMWorkList& workList, DMHangingProtocolManager& protocols,
                                                     const DMMonitorManager& monitors);

// The one of them to begin with, null when there is none: the first that is also meant for the newest study alone,
// since that is the one to be read.
const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList);
