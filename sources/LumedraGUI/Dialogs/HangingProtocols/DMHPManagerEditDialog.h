#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

class DMLumedraDoc;
class QListWidget;

// Lists the hanging protocols: the user makes, edits, copies, deletes and moves them. The document's own stay as they
// are until the caller takes the edited ones over.
class DMHPManagerEditDialog : public platform::Dialog {
public:
    DMHPManagerEditDialog(DMLumedraDoc& document, QWidget* parent);

    const DMHangingProtocolManager& GetHangingProtocolManager() const { return protocols; } // after OK

private:
    void OnOK() override;

    void FillList(std::size_t selected);
    void EnableButtons();

    void EditProtocol();
    void CopyProtocol();
    void DeleteProtocol();
    void MoveProtocol(int step);

    void Add(const DMHangingProtocol& protocol); // as the user has edited it, unless he cancels
    std::size_t GetSelected() const;

    DMLumedraDoc& document;
    DMHangingProtocolManager protocols;
    QListWidget* list;
};

// Has the user edit one of the protocols. False: cancelled.
bool EditHangingProtocol(DMLumedraDoc& document, DMHangingProtocolManager& protocols, std::size_t index,
                         QWidget* parent);
// Likewise one of the document's, which then is saved.
void EditHangingProtocol(DMLumedraDoc& document, std::size_t index, QWidget* parent);
