#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "ImageViewer/Views/MouseTool.h"

#include <memory>
#include <vector>

class DMCupWearMeasurementAnnotation;
class DMOrthoProsthesisAnnotation;
class DMOrthoTemplateAnnotation;
class DMOrthoTemplateData;
class DMTotalHipMeasurementAnnotation;
class OrthoCommands;

// The viewport with all its tools and commands. Each group of commands is a class and a file of its own, in Commands/;
// the view asks them in turn. What a mouse button does from its press to its release is a MouseTool, in Tools/.
class DMFrameView : public DMFrameViewBase {
    Q_OBJECT

public:
    DMFrameView(const platform::CreateContext& context, QWidget* parent);
    ~DMFrameView() override;

    bool OnCmdMsg(unsigned id, int code, const std::any& extra) override;
    void Abandon();                        // what is under way
    void SaveChanges();                    // of the image, which may become another one
    void UpdateCursor();                   // after something has changed what the left button does
    void ShowMessage(const QString& text); // where the user sees it: in the status bar, or at the mouse without one
    void ShowMessageOnFrame(const QString& text); // likewise, until another frame is shown

    // See OrthoCommands.
    DMTotalHipMeasurementAnnotation* GetTotalHipMeasurement() const;
    DMCupWearMeasurementAnnotation* GetCupWearMeasurement() const;
    bool IsMeasured(unsigned command) const;
    const DMOrthoTemplateAnnotation* GetSelectedTemplate() const;
    DMOrthoProsthesisAnnotation* GetSelectedProsthesis() const; // to which it belongs
    void PlaceProsthesisTemplate(const DMOrthoTemplateData& data, int component);
    void ReleaseSelectedAnnotation();

protected:
    // What a special viewport can do comes before what all can do.
    template <class Commands>
    Commands& AddCommandsInFront(std::unique_ptr<Commands> commands) {
        Commands& added = *commands;
        commandGroups.insert(commandGroups.begin(), std::move(commands));
        return added;
    }

    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;
    void OnLeavingFrame() override;
    void PaintOnPicture(QPainter& painter) const override;
    bool IsHeld() const override { return tool != nullptr; }

private:
    std::unique_ptr<MouseTool> ChooseTool(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers);
    ViewportCommands* FindGroupUnderWay() const;
    POINT FindPlaceOfTool(const QMouseEvent& event) const;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* window, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void OnFrameChanged() override;

    std::vector<std::unique_ptr<ViewportCommands>> commandGroups;
    OrthoCommands* ortho;            // one of them
    std::shared_ptr<MouseTool> tool; // while a button is down
    POINT pressed;                   // where it went down
    POINT dragged;                   // how far the tool has come
    QPoint placeAtPress;             // of the view
    QString messageOnFrame;
};
