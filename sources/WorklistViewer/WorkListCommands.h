#pragma once

#include "Platform/Commands/CommandTarget.h"
#include "WorklistViewer/Discs/DMCDBurnObject.h"

#include <memory>

class DMImage;
class DMLumedraDoc;
class DMLumedraDocObserver;

// What menus and buttons of the work list's window do with the selected studies, and with the work list as a whole.
class WorkListCommands : public platform::CommandTarget {
public:
    explicit WorkListCommands(DMLumedraDoc& document) : document(document), disc(document) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnUpdateViewImages(platform::CommandState& state);
    void OnUpdateViewWorkList(platform::CommandState& state);
    void OnRefresh();
    void OnAddComment();
    void OnUpdateAddComment(platform::CommandState& state);
    void OnDeleteFromArchive();
    void OnUpdateDeleteFromArchive(platform::CommandState& state);
    void OnCopyToCd();
    void OnUpdateCopyToCd(platform::CommandState& state);
    void OnShowMonitorInformation();

    DMImage* GetSelectedImage() const; // null unless it is the only one
    bool IsDeleting() const;

    DMLumedraDoc& document;
    DMCDBurnObject disc;
    std::shared_ptr<DMLumedraDocObserver> deletion; // the last one
};
