#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <map>
#include <string>
#include <vector>

class DMFixedToolBar;
class DMLumedraFrameWnd;
class DMQueryToolbar;
class DMSizableControlBar;
class QWidget;

// The tool bars, side bars and status bar of a window: how they are made, shown and hidden, and what the settings keep
// of them.
class FrameBars : public platform::CommandTarget {
public:
    // The name, in the settings, is the window's own: each monitor's has bars of its own.
    FrameBars(DMLumedraFrameWnd& frame, std::string nameInSettings);

    DMFixedToolBar& CreateToolBar(unsigned bitmap);
    DMFixedToolBar& CreateWorkflowToolBar(unsigned bitmap);
    DMQueryToolbar& CreateQueryToolBar(unsigned bitmap, unsigned queryCommand, unsigned label);
    void CreateControlBars(unsigned pacsProfilesBarId, unsigned hangingProtocolsBarId);
    const std::map<unsigned, DMFixedToolBar*>& GetToolBars() const { return toolBars; }           // by their pictures
    const std::map<unsigned, DMQueryToolbar*>& GetQueryToolBars() const { return queryToolBars; } // by their commands
    DMSizableControlBar& GetPacsProfilesBar() const { return *pacsProfilesBar; }

    bool LoadButtons(DMFixedToolBar& bar); // false when the bar keeps those that it has
    void LoadPlaces();
    void SavePlaces() const;
    void SaveButtons() const;

    // Bars that go and come back together.
    class Group {
    public:
        void Add(QWidget& bar, bool comesBack) { bars.push_back({&bar, comesBack}); }
        void Remember(); // which ones are visible
        void SetComesBack(const QWidget& bar, bool comesBack);
        void Hide() const;
        void Show() const; // those that were visible when they were remembered

    private:
        struct Bar {
            QWidget* widget;
            bool comesBack;
        };
        std::vector<Bar> bars;
    };
    Group hideableToolBars; // workflow and queries
    Group controlBars;

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnPacsProfilesBar();
    void OnUpdatePacsProfilesBar(platform::CommandState& state);
    void OnHangingProtocolsBar();
    void OnUpdateHangingProtocolsBar(platform::CommandState& state);
    void OnWorkflowToolBar();
    void OnUpdateWorkflowToolBar(platform::CommandState& state);
    void OnStatusBar();
    void OnUpdateStatusBar(platform::CommandState& state);
    void OnCustomize();

    std::string GetButtonsSection() const;

    DMLumedraFrameWnd& frame;
    const std::string placesSection;
    std::map<unsigned, DMFixedToolBar*> toolBars;
    std::map<unsigned, DMQueryToolbar*> queryToolBars;
    DMFixedToolBar* workflowToolBar = nullptr;
    DMSizableControlBar* pacsProfilesBar = nullptr;
    DMSizableControlBar* hangingProtocolsBar = nullptr;
};
