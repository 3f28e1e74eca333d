#pragma once

#include <string>

class QWidget;

namespace test {

// Two monitors, DISPLAY1 (1600 x 1200) and to its right DISPLAY2 (1280 x 1024), that exist in memory only. To be called
// before the application object is made. QT_QPA_PLATFORM in the environment overrules it.
void UseTestDesktop();

// For a look at what was drawn: writes name.png into the folder that LUMEDRA_PICTURES names, if it is set.
void SavePicture(QWidget& window, const std::string& name);

} // namespace test
