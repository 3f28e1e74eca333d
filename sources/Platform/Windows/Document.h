#pragma once

#include "Platform/Windows/WeakPointer.h"

#include <string>
#include <vector>

namespace platform {

class View;

// Base of what goes with a hint to the views.
class Payload {
public:
    virtual ~Payload() = default;
};

// The data that several views show. Views enter and leave its list by themselves.
class Document : public WeakTarget {
public:
    Document() = default;
    virtual ~Document();
    Document(const Document&) = delete;
    Document& operator=(const Document&) = delete;

    virtual bool OnNewDocument();
    virtual void OnCloseDocument() {}

    const std::string& GetTitle() const { return title; }
    void SetTitle(const std::string& newTitle); // and that of the windows that show the document
    virtual bool IsModified() const { return modified; }
    virtual void SetModifiedFlag(bool isModified = true) { modified = isModified; }

    // In the order in which they were made.
    const std::vector<View*>& GetViews() const { return views; }

    // Tells every view but the sender, one after the other. A view that throws does not keep the others from being
    // told: the first exception leaves when all have been.
    void UpdateAllViews(View* sender, int hint = 0, Payload* payload = nullptr);

private:
    friend class View;
    void AddView(View& view);
    void RemoveView(View& view);

    std::string title;
    bool modified = false;
    std::vector<View*> views;
};

} // namespace platform
