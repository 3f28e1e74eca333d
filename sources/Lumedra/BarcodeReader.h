#pragma once

#include "LumedraDataModel/Settings/DMBarcodeReaderConfiguration.h"

#include <QObject>

#include <functional>
#include <string>

class DMLumedraDoc;
class QKeyEvent;

// A barcode scanner types like a keyboard, whatever window has the focus: a blank, a backspace, the code, and again a
// blank and a backspace. This finds the scans in all that is typed, and opens the study that the code names.
class BarcodeReader : public QObject {
public:
    explicit BarcodeReader(DMLumedraDoc& document) : document(document) {}

    void OnKey(const QKeyEvent& event); // of any window
    void OnBarcodeKey(int character);
    void ResetBarcodeScan();

private:
    enum class State { Idle, OpeningBlank, Opened, Code, ClosingBlank };

    void DoLater(std::function<void()> work);
    void CompleteScan(const std::string& scanned);
    bool LoadBarcodeReaderSettings();
    std::string TrimBarcode(const std::string& code) const;
    std::string LookUpPatientIdByAccessionNumber(const std::string& accessionNumber); // empty when nobody is found
    void HandleBarcodeScan(const std::string& number, bool isPatientId);

    DMLumedraDoc& document;
    DMBarcodeReaderConfiguration configuration;
    State state = State::Idle;
    std::string scannedCode;
    quint64 lastKeyTime = 0;
};
