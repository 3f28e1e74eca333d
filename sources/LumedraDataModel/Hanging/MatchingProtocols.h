#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocol.h"

class DMDicomTreeElement;
class DMHangingProtocolManager;
class DMMonitorManager;
class DMWorkList;

// Of a series or an image, in capitals: not every device writes it so. Empty when it is not told.
std::string GetBodyPart(const DMDicomTreeElement& element);
// Also when one of them does not tell it.
bool AreOfOneBodyPart(const DMDicomTreeElement& element, const DMDicomTreeElement& other);

// Whether all that the protocol shows has a monitor now.
bool HasMonitors(const DMHangingProtocol& protocol, const DMMonitorManager& monitors);

// Which hanging protocols can show the selected series on the monitors of this workstation, in their order. When there
// is none, the plain grid does.
std::vector<DMHangingProtocol> FindMatchingProtocols(const DMWorkList& workList, DMHangingProtocolManager& protocols,
                                                     const DMMonitorManager& monitors);

// The one of them to begin with, null when there is none. The rules stand in DealDisplaySets.cpp.
const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                        const DMMonitorManager& monitors);

// Whether no study of another kind is selected.
bool AreStudiesOfOneKind(const DMWorkList& workList);

// The smallest grid with room for all selected studies, or else the largest one. Null when there is none.
const DMHangingProtocol* ChooseGrid(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                    const DMMonitorManager& monitors);
