#pragma once

class DMLumedraDoc;

bool IsLoadingImages(const DMLumedraDoc& document); // so more may come to the monitors
