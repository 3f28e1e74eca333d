#pragma once

class QWidget;

namespace platform {
class Document;
}

// Lets the user edit the display settings of the monitors, stores them and tells the views to follow them.
void EditDisplaySettings(platform::Document& document, QWidget* parent);
