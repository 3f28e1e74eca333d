#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <QPointer>

#include <memory>

class DMFrameView;

// A change of how a frame looks in a viewport, which can be undone there, also when the viewport shows another series
// by then. It does nothing when the viewport has gone or no longer keeps the frame.
class LookCommand : public CCommand {
public:
    LookCommand(DMFrameView& view, unsigned command); // it is called in the menu as the command is

    void Execute() override { Apply(true); }
    void Unexecute() override { Apply(false); }
    bool IsThere() const override;

protected:
    // Of a frame that is not shown, the state is what the viewport remembers of it.
    virtual void Change(DMViewPortPresentationState& state, bool isDone) = 0;
    virtual void AfterChange(DMFrameView&, const DMViewPortPresentationState&) {}
    // Whether it is there to be undone: who resets the view takes it back, too.
    virtual bool IsStillSeenIn(const DMViewPortPresentationState&) const { return true; }

    const DMDisplaySet& GetDisplaySet() const { return *displaySet.lock(); } // while something changes
    DMViewPortPresentationState* FindState() const; // null when there is nothing to change any more

    const DMFrame frame;
    const QPointer<DMFrameView> view;

private:
    void Apply(bool isDone);

    const std::weak_ptr<DMDisplaySet> displaySet;
};
