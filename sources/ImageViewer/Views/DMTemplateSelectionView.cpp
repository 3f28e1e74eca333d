#include "ImageViewer/Views/DMTemplateSelectionView.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFinder.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

#include <QApplication>
#include <QButtonGroup>
#include <QComboBox>
#include <QGroupBox>
#include <QLayout>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QTreeWidget>

#include <set>

namespace {

constexpr int typeBox = 6501, deviceBox = 6520;
constexpr std::array componentGroups{6605, 6607}, componentLists{6604, 6606};

std::vector<const DMOrthoTemplateData*> FindTemplates(const DMOrthoTemplateFinder& finder) {
    class Collector : public DMOrthoTemplateDataVisitor {
    public:
        void Visit(const DMOrthoTemplateData& data) override { found.push_back(&data); }
        std::vector<const DMOrthoTemplateData*> found;
    } collector;
    finder.Find(DMOrthoTemplateManager::GetInstance(), collector);
    return collector.found;
}

OrthoComponentType GetComponentType(OrthoArthroplastyType type, std::size_t component) {
    if (type == OrthoArthroplastyType::Hip)
        return component == 0 ? OrthoComponentType::Cup : OrthoComponentType::Stem;
    return component == 0 ? OrthoComponentType::Femur : OrthoComponentType::Tibia;
}

// Of the prosthesis to which the template belongs. Empty where none is placed.
std::array<DMOrthoTemplateDataId, 2> GetComponents(const DMOrthoTemplateAnnotation* selected) {
    std::array<DMOrthoTemplateDataId, 2> ids;
    for (int component = 0; selected && component < DMOrthoProsthesisAnnotation::GetComponentCount(); ++component)
        if (const auto* const placed = selected->GetProsthesis().GetComponent(component))
            ids.at(static_cast<std::size_t>(component)) = placed->GetTemplateData().GetId();
    return ids;
}

// The numbers of its buttons are those of the choices; 0: none is on.
void Check(QButtonGroup& group, int number) {
    group.setExclusive(false);
    for (QAbstractButton* const button : group.buttons())
        button->setChecked(group.id(button) == number);
    group.setExclusive(true);
}

int GetChecked(const QButtonGroup& group) {
    return std::max(group.checkedId(), 0);
}

// A size that is reached with the keys is chosen, as with a click: the list never tells another one than the image has.
class SizeList : public QTreeWidget {
public:
    using QTreeWidget::QTreeWidget;

private:
    void keyPressEvent(QKeyEvent* event) override {
        const QModelIndex former = currentIndex();
        QTreeWidget::keyPressEvent(event);
        if (currentIndex() != former)
            emit clicked(currentIndex());
    }
    // The list may have scrolled since the first click, so that another size lies there now.
    void mouseDoubleClickEvent(QMouseEvent*) override {}
};

} // namespace

DMTemplateSelectionView::DMTemplateSelectionView(const platform::CreateContext& context, QWidget* parent)
    : View(context, parent),
      Form(static_cast<QWidget&>(*this)),
      orientations(new QButtonGroup(this)),
      sides(new QButtonGroup(this)),
      details(new QWidget(this)) {
    auto* const type = New<QComboBox>(typeBox);
    const auto newButton = [this](int id, const std::string& text, QButtonGroup& group, auto number) {
        auto* const button = New<QRadioButton>(id, text);
        group.addButton(button, static_cast<int>(number));
        OnClick(id, [this] { ShowSizes(); });
        return button;
    };
    const auto newOrientation = [&](int id, OrthoImageOrientation orientation) {
        return newButton(id, GetImageOrientationText(orientation), *orientations, orientation);
    };
    const auto newSide = [&](int id, OrthoSide side) { return newButton(id, GetSideText(side), *sides, side); };
    details->setLayout(Column({
        Grid({
            {"Image orientation:", newOrientation(6575, OrthoImageOrientation::AP),
             newOrientation(6576, OrthoImageOrientation::Lateral)},
            {"Side:", newSide(6591, OrthoSide::Left), newSide(6592, OrthoSide::Right)},
            {"Device name:", New<QComboBox>(deviceBox)},
        }),
        Group(componentGroups[0], "", New<SizeList>(componentLists[0])),
        Group(componentGroups[1], "", New<SizeList>(componentLists[1])),
    }));
    details->layout()->setContentsMargins({});
    QSizePolicy always = details->sizePolicy();
    always.setRetainSizeWhenHidden(true); // else the images beside it would move whenever a template is selected
    details->setSizePolicy(always);
    setMinimumHeight(1); // a low window is not made higher for it
    const bool hasTemplates = !FindTemplates(DMOrthoTemplateFinder()).empty();
    type->setEnabled(hasTemplates);
    QWidget* const reason = Explanation("There are no templates. An administrator can name their folder with "
                                        "lumedra-settings set \"Ortho/Template Directory\" FOLDER");
    reason->setHidden(hasTemplates);
    SetLayout(Column({Row({"Arthroplasty type:", type}), reason, details}));

    FillCombo(typeBox,
              {{platform::LoadString(text::HipArthroplasty), static_cast<int>(OrthoArthroplastyType::Hip)},
               {platform::LoadString(text::KneeArthroplasty), static_cast<int>(OrthoArthroplastyType::Knee)}},
              static_cast<int>(OrthoArthroplastyType::None));
    connect(type, &QComboBox::activated, this, platform::Guarded([this] { ShowDeviceNames(); }));
    auto* const devices = Control<QComboBox>(deviceBox);
    devices->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    connect(devices, &QComboBox::activated, this, platform::Guarded([this] { ShowSizes(); }));
    for (std::size_t component = 0; component < componentCount; ++component) {
        auto* const list = Control<QTreeWidget>(componentLists[component]);
        list->setHeaderLabel("Size");
        list->setRootIsDecorated(false);
        connect(list, &QTreeWidget::clicked, this,
                platform::Guarded([=, this] { PlaceTemplate(component, list->currentIndex().row()); }));
    }
}

// Also when other images are opened: the side of the former patient is not chosen for the next one.
void DMTemplateSelectionView::OnInitialUpdate() {
    followed = nullptr;
    ShowTemplate(nullptr);
}

void DMTemplateSelectionView::OnUpdate(View* sender, int hint, platform::Payload*) {
    const bool isActiveViewOther = hint == hint::ThumbnailsOutdated;
    const bool isSelectionOther = hint == hint::TemplatesOutdated && sender == GetParentFrame()->GetActiveView();
    if (isActiveViewOther || isSelectionOther || hint == hint::UndoneOrRedone)
        FollowSelectedTemplate();
}

DMFrameView* DMTemplateSelectionView::GetActiveFrameView() const {
    return dynamic_cast<DMFrameView*>(GetParentFrame()->GetActiveView());
}

// What is chosen

void DMTemplateSelectionView::ShowDeviceNames() {
    const auto type = static_cast<OrthoArthroplastyType>(GetChosen(typeBox).value_or(0));
    const bool isChosen = type != OrthoArthroplastyType::None;
    DMFrameView* const active = GetActiveFrameView();
    if (!isChosen && active && details->isAncestorOf(QApplication::focusWidget()))
        active->setFocus(); // else the first viewport gets it, and becomes the active one
    details->setVisible(isChosen);
    auto& devices = *Control<QComboBox>(deviceBox);
    devices.clear();
    devices.addItem(QString::fromStdString(platform::LoadString(text::SelectDeviceName)));
    if (type != OrthoArthroplastyType::None) {
        DMOrthoTemplateFinder finder;
        finder.arthroplastyType = type;
        std::set<std::string> names;
        for (const DMOrthoTemplateData* const data : FindTemplates(finder))
            names.insert(data->GetId().deviceName);
        for (const std::string& name : names)
            devices.addItem(QString::fromStdString(name));
        for (std::size_t component = 0; component < componentCount; ++component)
            Control<QGroupBox>(componentGroups[component])
                ->setTitle(QString::fromStdString(GetComponentTypeText(GetComponentType(type, component))));
    }
    ShowSizes();
}

void DMTemplateSelectionView::ShowSizes() {
    const auto& devices = *Control<QComboBox>(deviceBox);
    DMOrthoTemplateFinder finder;
    finder.arthroplastyType = static_cast<OrthoArthroplastyType>(GetChosen(typeBox).value_or(0));
    finder.imageOrientation = static_cast<OrthoImageOrientation>(GetChecked(*orientations));
    finder.side = static_cast<OrthoSide>(GetChecked(*sides));
    finder.deviceName = devices.currentIndex() > 0 ? devices.currentText().toStdString() : "";
    templates = {};
    if (finder.imageOrientation != OrthoImageOrientation::None && finder.side != OrthoSide::None &&
        !finder.deviceName.empty())
        for (const DMOrthoTemplateData* const data : FindTemplates(finder))
            templates.at(static_cast<std::size_t>(data->GetComponent() - 1)).push_back(data);
    for (std::size_t component = 0; component < componentCount; ++component) {
        auto& list = *Control<QTreeWidget>(componentLists[component]);
        list.clear();
        std::ranges::sort(templates[component], {}, &DMOrthoTemplateData::GetDisplayName);
        for (const DMOrthoTemplateData* const data : templates[component])
            new QTreeWidgetItem(&list, {QString::fromStdString(data->GetDisplayName())});
    }
}

// The prosthesis in the viewport

void DMTemplateSelectionView::PlaceTemplate(std::size_t component, int row) {
    if (row < 0)
        return;
    const DMOrthoTemplateData& data = *templates[component].at(static_cast<std::size_t>(row));
    const QScopedValueRollback placing(isPlacing, true);
    if (DMFrameView* const view = GetActiveFrameView())
        view->PlaceProsthesisTemplate(data, static_cast<int>(component));
}

void DMTemplateSelectionView::FollowSelectedTemplate() {
    const DMFrameView* const view = GetActiveFrameView();
    const DMOrthoTemplateAnnotation* const selected = view ? view->GetSelectedTemplate() : nullptr;
    const auto components = GetComponents(selected);
    const bool isOther = std::exchange(followed, selected) != selected;
    const bool hasOtherSize = std::exchange(followedComponents, components) != components;
    // What is chosen here is shown already, and still wanted when its image has to be calibrated first, say.
    if (isPlacing ? isOther && selected : isOther || hasOtherSize)
        ShowTemplate(selected);
}

void DMTemplateSelectionView::ShowTemplate(const DMOrthoTemplateAnnotation* selected) {
    const auto chosen = selected ? selected->GetTemplateData().GetId() : DMOrthoTemplateDataId();
    const auto ids = GetComponents(selected);
    auto& types = *Control<QComboBox>(typeBox);
    types.setCurrentIndex(
        types.findData(selected ? static_cast<int>(selected->GetProsthesis().GetArthroplastyType()) : 0));
    Check(*orientations, static_cast<int>(chosen.imageOrientation));
    Check(*sides, static_cast<int>(chosen.side));
    ShowDeviceNames();
    auto& devices = *Control<QComboBox>(deviceBox);
    devices.setCurrentIndex(std::max(0, devices.findText(QString::fromStdString(chosen.deviceName))));
    ShowSizes();
    for (std::size_t component = 0; component < componentCount; ++component) {
        if (!ids[component].IsEmpty() && ids[component].deviceName != chosen.deviceName)
            ShowSizeOfOtherDevice(component, ids[component]);
        const auto place = std::ranges::find(templates[component], ids[component], &DMOrthoTemplateData::GetId);
        auto& list = *Control<QTreeWidget>(componentLists[component]);
        list.setCurrentItem(list.topLevelItem(static_cast<int>(place - templates[component].begin())));
    }
}

// Cup and stem may be of two devices. Nobody should change that of the one by choosing a size of the other's.
void DMTemplateSelectionView::ShowSizeOfOtherDevice(std::size_t component, const DMOrthoTemplateDataId& placed) {
    DMOrthoTemplateFinder finder;
    finder.deviceName = placed.deviceName;
    templates[component] = FindTemplates(finder);
    std::erase_if(templates[component], [&](const auto* data) { return data->GetId() != placed; });
    auto& list = *Control<QTreeWidget>(componentLists[component]);
    list.clear();
    for (const DMOrthoTemplateData* const data : templates[component])
        new QTreeWidgetItem(&list, {QString::fromStdString(placed.deviceName + " " + data->GetDisplayName())});
}
