#pragma once

#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include <vector>

// Notes what operations tell.
class OperationLog : public OperationListener {
public:
    std::vector<OperationNews> news;
    std::vector<bool> wanted; // one for each
    std::vector<DMDicomTreeElement*> results;
    std::string errorText;

private:
    void OnNews(const DMObserverNotificationData& data) override {
        news.push_back(data.news);
        wanted.push_back(data.IsWanted());
        if (data.news == OperationNews::Result)
            results.push_back(data.element.Get());
        if (data.news == OperationNews::Error)
            errorText = data.text;
    }
};
