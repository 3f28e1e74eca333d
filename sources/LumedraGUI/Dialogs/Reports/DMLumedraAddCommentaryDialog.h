#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "Platform/Windows/WeakPointer.h"
#include "Reporting/StoreDocument.h"

#include <memory>
#include <optional>
#include <string>
#include <tuple>

class DMDicomTreeElement;
class DMImage;
class DMKODataset;
class DMLumedraDoc;

// Asks for a comment on an image, or on a frame of it that is not 0, and stores it in the archive. Ends with OK when
// the archive has it; then it is in the work list, too, and all views have been told. The image may go while the user
// writes.
class DMLumedraAddCommentaryDialog : public platform::Dialog {
public:
    DMLumedraAddCommentaryDialog(DMLumedraDoc& document, const DMImage& image, int frame, QWidget* parent);
    ~DMLumedraAddCommentaryDialog() override;

private:
    void OnOK() override;
    void OnCancel() override;
    void OnInterrupted() override;
    std::string GetText() const;

    DMLumedraDoc& document;
    const platform::WeakPointer<DMDicomTreeElement> study;
    std::tuple<std::string, std::string, int> content; // of the comment: text, author and title
    std::unique_ptr<DMKODataset> comment;
    std::optional<DocumentOnItsWay> sent;
};
