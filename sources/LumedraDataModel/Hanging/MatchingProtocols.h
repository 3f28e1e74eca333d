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

// The one of them to begin with, null when there is none: the first that is also meant for the newest study alone,
// since that is the one to be read. Of studies of one day, that is the latest or, in a list of unread ones, such a one.
// When a single image would leave its viewports empty, or when it has too few for all radiographs, a later one with
// room for them or the smallest grid takes its place, unless the user has put it first.
const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                        const DMMonitorManager& monitors);

// Whether an earlier study of the newest one's kind is selected, too: whoever opens both wants to compare them.
bool HasStudyToCompare(const DMWorkList& workList);

// Whether no study of another kind is selected.
bool AreStudiesOfOneKind(const DMWorkList& workList);

// The same for whoever wants earlier studies beside the newest one: the first that compares them and has as much room
// for the newest one as the usual protocol, or a grid with room for both. Without any it is the usual one.
const DMHangingProtocol* ChooseProtocolWithPrior(const std::vector<DMHangingProtocol>& matching,
                                                 const DMWorkList& workList, const DMMonitorManager& monitors);

// The smallest grid with room for the newest study, or else the smallest one. Null when there is none.
const DMHangingProtocol* ChooseGrid(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                    const DMMonitorManager& monitors);

// The smallest grid with room for all selected studies, or else the largest one. Null when there is none.
const DMHangingProtocol* ChooseGridForAll(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                          const DMMonitorManager& monitors);
