#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"

#include <memory>

enum class VideoOutputType { Gdi, Gdiplus, Fast };

std::unique_ptr<DMVideoOutput> CreateVideoOutput(VideoOutputType type);
