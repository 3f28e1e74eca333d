#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include <string>
#include <vector>

class QListWidget;

// Edits the texts that are laid over images: which attributes they show, where and how. Several texts can be kept
// together: then they move together, on the image and in the list.
class DMDicomOverlayDialog : public platform::Dialog {
public:
    // The other configurations must have other names.
    DMDicomOverlayDialog(const DMDicomOverlayConfiguration& edited, std::vector<std::string> otherNames,
                         QWidget* parent);

    const DMDicomOverlayConfiguration& GetConfiguration() const { return configuration; }

private:
    QLayout* NewList();
    QLayout* NewFields();
    void FollowFields(); // what the user changes in them goes into the item at once
    void OnOK() override;

    DMDicomOverlayData* GetItem(); // whose values the fields show; null: there is none
    std::vector<int> GetSelectedRows() const;
    void SelectGroups(); // whoever selects a text selects all that are kept together with it
    void ListItems();
    void ShowItem();
    void SelectRow(int row);

    void AddItem();
    void ChangeAttribute();
    void DeleteItem();
    void MoveInList(int step); // what comes later is drawn over the others
    void MoveOnImage(float x, float y);
    void KeepTogether();
    void LetGo();
    void ChooseFont();
    void ChooseColour();

    const std::vector<std::string> otherNames;
    DMDicomOverlayConfiguration configuration;
    std::string name;
    QListWidget* list = nullptr;
};
