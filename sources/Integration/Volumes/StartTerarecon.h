#pragma once

class DMImage;

// Starts the client that shows volumes of its own server. Its parameters get the values of this image.
void StartTerarecon(const DMImage& image);
