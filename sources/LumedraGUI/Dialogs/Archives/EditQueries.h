#pragma once

#include <functional>

class DMLumedraDoc;

// Lets the user edit archives, or what they are asked for. The work list follows when the selected profile asks for
// something else then: what it holds must be what the archive of the profile has, since that is asked for the images.
// It also follows when an archive did not answer, which is why its address is edited.
void EditQueries(DMLumedraDoc& document, const std::function<void()>& edit);
