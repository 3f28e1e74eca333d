#pragma once

class DMWindowLevelManager;

// Adds the built-in window levels for CT.
void CreateDefaultWindowLevels(DMWindowLevelManager& windowLevels);
