#pragma once

// What others ask of the main window. They never wait for its dialogs.
namespace message {

inline constexpr unsigned EditHangingProtocol = 0x909D; // wParam: its place in the list
inline constexpr unsigned EditPacsProfile = 0x90A5;     // wParam: the DMPACSProfile
inline constexpr unsigned AskCustomQuery = 0x90DA;      // wParam: the DMPACSProfile whose query the user completes

} // namespace message
