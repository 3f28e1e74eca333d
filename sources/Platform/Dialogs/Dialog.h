#pragma once

#include "Platform/Commands/KeyTranslator.h"
#include "Platform/Dialogs/Form.h"
#include "Platform/Dialogs/MessageBox.h"

#include <QDialog>

#include <optional>

namespace platform {

struct DialogButton {
    int id;
    std::string text;
};

// A dialog with numbered controls. A class derived from it makes its controls in the constructor; see Form.
class Dialog : public QDialog, public Form, public KeyTranslator {
    Q_OBJECT

public:
    explicit Dialog(const std::string& caption, QWidget* parent = nullptr);

    // Runs the dialog and returns its result: IDOK, IDCANCEL, which Escape and the close box give too, or another
    // number given to EndDialog.
    int DoModal();
    void EndDialog(int result);

    void SetCaption(const std::string& caption) { setWindowTitle(QString::fromStdString(caption)); }
    // For settings of the machine: the user sees them, cannot change them, and reads why.
    void MarkReadOnly();
    bool IsReadOnly() const { return readOnly; }

    bool PreTranslateKey(QKeyEvent&) override { return false; }
    // Called when all events have been handled while the dialog is in front.
    virtual void OnIdle() {}
    // Called when the program ends and leaves the user no time to end the dialog.
    virtual void OnInterrupted() {}

protected:
    // Called once, before the dialog is shown. False: the focus has been set; else the first control gets it.
    virtual bool OnInitDialog();
    virtual void OnOK();
    virtual void OnCancel() { EndDialog(IDCANCEL); }

    // The content above a row of buttons, which the desktop puts in its order. The first button is the default.
    void SetContent(const FormItem& content,
                    std::initializer_list<DialogButton> buttons = {{IDOK, "OK"}, {IDCANCEL, "Cancel"}});

private:
    void OnNewControl(int id, QWidget& control) override;
    void accept() override { OnOK(); }
    void reject() override { OnCancel(); }
    void setVisible(bool visible) override;
    void keyPressEvent(QKeyEvent* event) override;
    void Initialize();

    bool initialized = false;
    bool readOnly = false;
    std::optional<int> modalResult; // none: the dialog has not been ended
};

} // namespace platform
