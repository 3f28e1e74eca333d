#pragma once

#include "Platform/Dialogs/Form.h"
#include "Platform/Windows/View.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

#include <array>

class DMFrameView;
class DMOrthoTemplateAnnotation;
class QButtonGroup;

// Where the surgeon chooses a prosthesis: its kind, the direction of view, the side and the device, then a size of each
// component, which the active viewport lays over its image. When he selects a prosthesis there, what it is made of is
// shown here, and what he chooses then is for that one.
class DMTemplateSelectionView : public platform::View, public platform::Form {
    Q_OBJECT

public:
    DMTemplateSelectionView(const platform::CreateContext& context, QWidget* parent);

private:
    static constexpr std::size_t componentCount = 2;

    void OnInitialUpdate() override;
    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;

    DMFrameView* GetActiveFrameView() const; // null when the active view shows no images
    void FollowSelectedTemplate();
    void ShowTemplate(const DMOrthoTemplateAnnotation* selected); // null: nothing is chosen
    void ShowSizeOfOtherDevice(std::size_t component, const DMOrthoTemplateDataId& placed);
    void ShowDeviceNames(); // of the chosen type; none of them is chosen then
    void ShowSizes();       // when all else is chosen
    void PlaceTemplate(std::size_t component, int row);

    QButtonGroup* const orientations;
    QButtonGroup* const sides;
    QWidget* const details;                                                        // all but the type
    std::array<std::vector<const DMOrthoTemplateData*>, componentCount> templates; // by the rows of the lists
    const DMOrthoTemplateAnnotation* followed = nullptr;                  // only to be compared: it may have gone
    std::array<DMOrthoTemplateDataId, componentCount> followedComponents; // of its prosthesis
    bool isPlacing = false;
};
