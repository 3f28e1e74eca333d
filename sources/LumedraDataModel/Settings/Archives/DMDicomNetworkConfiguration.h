#pragma once

#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Searches/DMDicomConnectivityConfiguration.h"

// Who the workstation is on the network, and its modality work-list server. Both are the same for all users of the
// machine: what others than administrators set holds until it is loaded again. When an administrator's cannot be
// stored, these throw.
class DMDicomNetworkConfiguration {
public:
    // Takes in images from now on, under the stored title and port. When that cannot be, the user is told why.
    bool StartDicomNetwork();
    // When no archive sends images here, the stored port is left to another program that needs it.
    void StartOnAnyPort();
    bool IsOnAnyPort() const { return isOnAnyPort; }

    const DMDicomConnectivityConfiguration& GetDicomConnectivity() const { return connectivity; }
    void SetDicomConnectivity(const DMDicomConnectivityConfiguration& values);

    void LoadMwlServerLocation();
    const DMArchiveLocation& GetMwlServerLocation() const { return mwlServerLocation; }
    void SetMwlServerLocation(const DMArchiveLocation& values);

private:
    DMDicomConnectivityConfiguration connectivity{"XQZAE", 3000};
    bool isOnAnyPort = false;
    DMArchiveLocation mwlServerLocation{{}, "127.0.0.1", {}, 104, ArchiveLocationType::Archive, "C:\\SPOOL\\", false,
                                        0};
};
