#pragma once

#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "DicomDataModel/Tasks/DMSubjectTask.h"
#include "StudyDataModel/Searches/DMQueryProfile.h"

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>

class DMDicomTreeElement;
class DMException;

// An archive operation on one element of the tree. The archive is dealt with on a thread of the task pools; the tree
// belongs to the user-interface thread, where the observer also gets the result or the error. In between anything may
// happen to either side: when the operation is cancelled, or the element deleted that it needs, it ends without a
// result.
//
// Made on the user-interface thread.
class DMPACSWorkflow : public DMSubjectTask {
public:
    explicit DMPACSWorkflow(DMQueryProfile profile); // throws when that has no archive location

    // The observer has one pending request less afterwards, also when this one is thrown away before its turn. What is
    // cancelled does not touch the observer any more.
    void Execute(DMDicomMessenger& messenger) final;
    void Discard(DMDicomMessenger& messenger) final;

protected:
    // The steps of an operation. All but the work are taken on the user-interface thread; whatever throws ends the
    // operation as failed.
    virtual void ReadElement(const DMDicomTreeElement& /*element*/) {}
    virtual void DoWork(DMDicomMessenger& messenger) = 0;
    virtual void UpdateElement(DMDicomTreeElement& /*element*/) {}
    virtual void MarkAsFailed(DMDicomTreeElement& /*element*/, const DMException& /*reason*/) {}

    // What does not need it is done even if the work list shows something else by then.
    virtual bool NeedsElement() const { return true; }

    // For work that needs the tree in between. Throws USER_CANCELLED when the operation has nothing to do there any
    // more.
    void UseElement(const platform::WeakPointer<DMDicomTreeElement>& element,
                    const std::function<void(DMDicomTreeElement&)>& use) const;
    void DoInTree(const std::function<bool()>& work) const; // which answers whether it could be done

    void Connect(DicomCommandKind kind, const std::string& sopClassUid = {});
    void LimitSilence(std::chrono::seconds limit) { longestSilence = limit; } // of the archive, from the next time on
    DMDicomObserver& GetObserver() const { return messenger->GetObserver(); }
    bool IsCancelled() const;
    const std::stop_token& GetStopToken() const { return messenger->GetStopToken(); }

    DMQueryProfile profile;
    DMDicomCommandFacade facade;

private:
    void Run();
    void ReportError(const DMException& exception);

    DMDicomMessenger* messenger = nullptr; // of the operation that runs
    std::optional<std::chrono::seconds> longestSilence;
};
