#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"

#include <memory>

class QWidget;

enum class VideoOutputType { Gdi = 1, Gdiplus = 2, DirectDraw = 3, Fast = 4 };

// An output of this type for a view's window. Ask DirectDraw's whether it is valid: not every system has it.
std::unique_ptr<DMVideoOutput> CreateVideoOutput(VideoOutputType type, QWidget& window, bool onPrimaryMonitor);
