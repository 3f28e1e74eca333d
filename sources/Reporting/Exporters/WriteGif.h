#pragma once

class QImage;
class QIODevice;

// Pictures of up to 256 colours, and so all gray ones, stay as they are. Others keep 192 shades of gray, and of each
// colour the nearest of 64. False when the file cannot be written.
bool WriteGif(const QImage& picture, QIODevice& file);
