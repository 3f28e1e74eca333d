#pragma once

namespace platform {

// Told of each number for which LoadString has no text.
void SetMissingTextReporter(void (*reporter)(unsigned id));

} // namespace platform
