#pragma once

// On which side of its position a text of the DICOM overlay lies. Settings hold the numbers.
enum class TextAlignment { Left = 0, Centered = 1, Right = 2 };
