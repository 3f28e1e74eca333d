#pragma once

#include "Platform/Drawing/Geometry.h"

#include <string>

// Patient Orientation tells where the rows and columns of an image lead in the patient: "L\F" to his left and his feet.

// What an image has to tell in which these directions lead to his left and to his feet.
std::string MakePatientOrientation(PointF left, PointF feet);

// Whether the right of one is the left of the other. False when one of them does not tell.
bool AreSidesExchanged(const std::string& orientation, const std::string& other);
