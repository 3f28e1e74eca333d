#pragma once

#include "LumedraDataModel/Settings/Viewing/DMImageReductionConfiguration.h"

class DMPresentationStateManager;

// What a large image may be drawn with fewer pixels for.
enum class ReductionContext { None, WindowLevel, Panning, Thumbnails, Navigation };

// The user's choice when to do so, for all views. Whoever changes it also saves it.
DMImageReductionConfiguration& GetImageReductionConfiguration();

// For DMPipelineMediator::Render
int ComputeReductionLevel(const DMPresentationStateManager& state, ReductionContext context);
