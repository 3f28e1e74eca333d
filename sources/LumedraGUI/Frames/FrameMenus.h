#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <string>
#include <vector>

class DMLumedraFrameWnd;
class QMenu;

// The menus of a window that offer what the document has: PACS profiles and hanging protocols.
class FrameMenus : public platform::CommandTarget {
public:
    explicit FrameMenus(DMLumedraFrameWnd& frame) : frame(frame) {}

    void BuildPacsProfileMenu();
    void BuildHangingProtocolMenu();
    void EnablePacsProfileMenu(bool enable);

    // An entry for each name, with commands that follow one another; without any, the text says so.
    void FillMenu(QMenu& menu, unsigned firstCommand, const std::vector<std::string>& names, unsigned noneText);

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnSelectHangingProtocol(unsigned id);
    void OnSelectHangingProtocolByKey(unsigned id);
    void OnActivatePacsProfile(unsigned id);
    void OnAskCustomQuery(unsigned id);

    QMenu* FindMenuPopup(unsigned caption) const; // null when there is none
    QMenu& GetSubMenu(unsigned caption, int position, const char* error) const;
    void SelectHangingProtocol(std::size_t index);

    DMLumedraFrameWnd& frame;
};
