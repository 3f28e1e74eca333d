#pragma once

#include "DicomDataModel/Storage/DicomListener.h"

#include <chrono>
#include <string>
#include <string_view>

// Who the workstation is on the network: the port on which it takes in images, and its AE title. All of this may be
// called from any thread.

// Listens on the port from now on, unless it does so already. A title loses the blanks around it and is cut to 19
// characters. Port 0 stands for any free one. Throws PORT_IN_USE when the port cannot be had.
void InitDicomNetwork(int port, std::string_view aeTitle);

// Whoever asks an archive to send images here wants to know before that they cannot come. Throws PORT_IN_USE.
void CheckImagesCanCome();

int GetListenPort();
std::string GetLocalAeTitle();
std::string GetLocalAddress();

// Listens on the configured port, which is 3000 until InitDicomNetwork has been called, if nobody does so yet. Then
// waits for a peer that asks for an association, as DicomListener does.
DicomCaller WaitForCaller(std::chrono::milliseconds limit, int descriptor = -1);
