#pragma once

#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

class DMImage;
class DMLumedraDoc;

// What follows when archive operations report: the document gets what has come, and the user is told how it went.
class OperationReports : public OperationListener {
public:
    explicit OperationReports(DMLumedraDoc& document) : document(document) {}

    void OnNews(const DMObserverNotificationData& data) override;

private:
    void OnResult(const DMObserverNotificationData& data);
    void OnImageLoaded(DMImage& image, DMLumedraDocObserver& operation);
    void ShowNewName();
    void OnEnded(DMLumedraDocObserver& operation);
    void ShowImages();
    void ShowError(const std::string& text);

    DMLumedraDoc& document;
    std::vector<std::string> errors; // that wait for the user to close the box before
    bool isErrorShown = false;
};
