#pragma once

class DMDataset;

// Ultrasound may show parts of the body at different scales beside each other, which no single pixel spacing measures.
// Spectra have no lengths, and any spacing fits them.
bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image);
