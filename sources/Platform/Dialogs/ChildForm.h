#pragma once

#include "Platform/Commands/KeyTranslator.h"
#include "Platform/Dialogs/Form.h"

namespace platform {

// A form inside a dialog. It fills a place there, usually a group box, which several can share: the dialog shows one at
// a time, at first none. Enter and Escape go on to the dialog. The place deletes it.
class ChildForm : public QWidget, public Form, public KeyTranslator {
public:
    explicit ChildForm(QWidget& place);

    bool PreTranslateKey(QKeyEvent&) override { return false; }

protected:
    void SetContent(const FormItem& content);
};

} // namespace platform
