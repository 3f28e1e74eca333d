#pragma once

#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderConfiguration.h"

#include <QAbstractButton>
#include <QPointer>

#include <functional>
#include <string>

class DMLumedraDoc;
class QKeyEvent;

// A barcode scanner types like a keyboard, whatever window has the focus: a blank, a backspace, the code, and again a
// blank and a backspace. This finds the scans in all that is typed, and opens the study that the code names. Buttons
// and shortcuts get nothing of a scan: the first blank would press "Yes" in a question, a letter be some command.
class BarcodeReader : public QObject {
public:
    explicit BarcodeReader(DMLumedraDoc& document);

    bool OnKey(const QKeyEvent& event); // of any window; true: it is part of a scan, and not for the window
    void OnBarcodeKey(int character);
    void ResetBarcodeScan();

private:
    enum class State { Idle, OpeningBlank, Opened, Code, ClosingBlank };

    bool IsScanning() const { return state != State::Idle && state != State::OpeningBlank; }
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void ReleaseHeldButton();
    void DoLater(std::function<void()> work);
    void CompleteScan(const std::string& scanned);
    bool LoadBarcodeReaderSettings();
    std::string TrimBarcode(const std::string& code) const;
    // Without an ID when nobody is found
    OwnedStudy::Patient LookUpPatientByAccessionNumber(const std::string& accessionNumber);
    bool HandleBarcodeScan(const std::string& number, bool isPatientId, bool isCut); // false when nothing is opened
    // Else the user is told.
    bool IsOrderedStudyShown(const std::string& accessionNumber, const OwnedStudy::Patient& patient) const;
    bool Dictates() const; // not before a dictation system has been chosen

    DMLumedraDoc& document;
    DMBarcodeReaderConfiguration configuration;
    State state = State::Idle;
    std::string scannedCode;
    quint64 lastKeyTime = 0;
    QPointer<QAbstractButton> heldButton; // a blank was typed at it, perhaps by a scanner
};
