#pragma once

class DiscSession;

// Puts this program on the disc as a viewer, if the user wants it. False when he wants no disc without one.
bool AddViewer(const DiscSession& disc);
