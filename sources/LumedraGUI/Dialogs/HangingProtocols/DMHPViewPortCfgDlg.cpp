#include "LumedraGUI/Dialogs/HangingProtocols/DMHPViewPortCfgDlg.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMSetMatrixDialog.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/NumberEdit.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"
#include "StudyDataModel/Sorting/DMImageSortingMetaModel.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

#include <cmath>

namespace {

enum ZoomChoice { OneToOne, FitToWindow, Factor };
enum WindowChoice { ImageWindow, Preset, OwnWindow };
enum TransformationChoice { AsStored, Transformed };

constexpr int oneToOneButton = 5811, fitButton = 5805, factorButton = 5831, factorEdit = 5694;
constexpr int imageWindowButton = 5829, presetButton = 5830, ownWindowButton = 5828;
constexpr int presetList = 5622, centreEdit = 5646, widthEdit = 5693;
constexpr int asStoredButton = 5823, transformedButton = 5822;
constexpr int mirrorBox = 5559, flipBox = 5556, rotateBox = 5563, angleList = 5618;
constexpr int invertBox = 5558, cineBox = 5550, alignmentList = 5605;
constexpr int sortAttributeList = 5613, ascendingButton = 5806, descendingButton = 5807;
constexpr int tilingBox = 5554, matrixButton = 5540;
constexpr int overlayList = 5716, configurationList = 5609, selectAllButton = 5539;

// In the order of the list. The last one, the navigator, is no overlay of the image.
constexpr struct {
    unsigned name;
    int picture;
    std::optional<OverlayType> type;
} shownOverlays[] = {{text::DicomHeader, 4, OverlayType::Dicom},
                     {command::ShowModalityOverlay, 1, OverlayType::Modality},
                     {command::ShowShuttersOverlay, 2, OverlayType::Shutters},
                     {command::ShowAnnotationsOverlay, 3, OverlayType::Annotations},
                     {command::ShowScoutLinesOverlay, 5, OverlayType::ScoutLines},
                     {command::ShowPositionOverlay, 6, OverlayType::Position},
                     {command::ShowNavigator, 7, std::nullopt}};

using Entries = std::vector<std::pair<std::string, int>>;

// The places of the objects in their list stand for them.
template <class Objects>
Entries ListNames(const Objects& objects) {
    Entries entries;
    for (const auto& object : objects)
        entries.emplace_back(object->GetName(), static_cast<int>(entries.size()));
    return entries;
}

int FindPlace(const Entries& entries, const DMNamedObject* object) {
    const auto found =
        std::ranges::find_if(entries, [=](const auto& entry) { return object && object->HasName(entry.first); });
    return found == entries.end() ? 0 : found->second;
}

} // namespace

DMHPViewPortCfgDlg::DMHPViewPortCfgDlg(DMLumedraDoc& document, DMHangingProtocolMonitorViewPort edited, QWidget* parent)
    : Dialog("Configure View Port", parent),
      document(document),
      viewPort(std::move(edited)),
      state(viewPort.mViewPortPresentationState) {
    QLayout* const left = Column({NewDisplayGroup(), NewWindowLevelGroup(), NewTransformationGroup()});
    QLayout* const middle = Column({NewProcessingGroup(), NewSortingGroup(), NewTilingGroup()});
    SetContent(Row({left, middle, NewOverlayGroup()}));
    for (const int id : {oneToOneButton, fitButton, imageWindowButton, asStoredButton, transformedButton})
        OnClick(id, [this] { EnableChoices(); });
    // With a field of their own.
    for (const auto& [id, field] : {std::pair(factorButton, factorEdit), std::pair(presetButton, presetList),
                                    std::pair(ownWindowButton, centreEdit), std::pair(rotateBox, angleList)})
        OnClick(id, [this, field = field] {
            EnableChoices();
            Control(field)->setFocus(Qt::TabFocusReason);
        });
}

bool DMHPViewPortCfgDlg::OnInitDialog() {
    Dialog::OnInitDialog();
    EnableChoices();
    return true;
}

QWidget* DMHPViewPortCfgDlg::NewDisplayGroup() {
    QWidget* const group = Group("Display", {New<QRadioButton>(oneToOneButton, "1:1 Display"),
                                             New<QRadioButton>(fitButton, "Fit to Window"),
                                             Row({New<QRadioButton>(factorButton, "Zoom Factor:"),
                                                  New<platform::NumberEdit>(factorEdit), "%", platform::Stretch()}),
                                             New<QCheckBox>(cineBox, "Cine Mode")});
    const float zoom = state.GetZoomFactor();
    zoomChoice = state.IsFitToWindow() ? FitToWindow : zoom == 1 ? OneToOne : Factor;
    zoomPercent = static_cast<int>(std::lround(zoom * 100));
    isCine = state.IsAnimated();
    BindChoice({oneToOneButton, fitButton, factorButton}, zoomChoice);
    Bind(factorEdit, zoomPercent, 1, 3200);
    Bind(cineBox, isCine);
    return group;
}

QWidget* DMHPViewPortCfgDlg::NewWindowLevelGroup() {
    QWidget* const group =
        Group("Window Level", Grid({
                                  {New<QRadioButton>(imageWindowButton, "Image Default")},
                                  {New<QRadioButton>(presetButton, "Predefined:"), New<QComboBox>(presetList)},
                                  {New<QRadioButton>(ownWindowButton, "Define:"),
                                   Row({"Center:", New<QLineEdit>(centreEdit), "Width:", New<QLineEdit>(widthEdit)})},
                              }));
    const DMWindowLevel& window = state.GetWindowLevel();
    const bool hasWindow = window.GetWidth() != DMWindowLevel::NoWindow;
    windowChoice = state.GetWindowLevelPreset() ? Preset : hasWindow ? OwnWindow : ImageWindow;
    centre = hasWindow ? window.GetCenter() : 0;
    width = hasWindow ? window.GetWidth() : 0;
    BindChoice({imageWindowButton, presetButton, ownWindowButton}, windowChoice);
    Bind(centreEdit, centre);
    Bind(widthEdit, width);
    const Entries presets = ListNames(document.GetWindowLevelManager().GetManagedObjects());
    FillCombo(presetList, presets, FindPlace(presets, state.GetWindowLevelPreset()));
    return group;
}

// To flip is to mirror and to turn by half.
QWidget* DMHPViewPortCfgDlg::NewTransformationGroup() {
    QWidget* const group =
        Group("Spacial Transformation",
              {New<QRadioButton>(asStoredButton, "Image Default"), New<QRadioButton>(transformedButton, "Define:"),
               Row({New<QCheckBox>(mirrorBox, "Mirror"), New<QCheckBox>(flipBox, "Flip"),
                    New<QCheckBox>(rotateBox, "Rotate:"), New<QComboBox>(angleList)})});
    const int angle = state.GetTransformation().GetRotationAngle();
    isFlipped = state.IsMirrored() && angle == 180;
    isMirrored = state.IsMirrored() && !isFlipped;
    isRotated = angle != 0 && !isFlipped;
    transformationChoice = state.IsMirrored() || angle != 0 ? Transformed : AsStored;
    BindChoice({asStoredButton, transformedButton}, transformationChoice);
    Bind(mirrorBox, isMirrored);
    Bind(flipBox, isFlipped);
    Bind(rotateBox, isRotated);
    FillCombo(angleList, {{"0°", 0}, {"90°", 90}, {"180°", 180}, {"270°", 270}}, isRotated ? angle : 90);
    return group;
}

QWidget* DMHPViewPortCfgDlg::NewProcessingGroup() {
    constexpr unsigned pictures[] = {5077, 5080, 5104, 5078, 5079}; // by ImageAlignment
    QWidget* const group = Group("Processing", Grid({
                                                   {New<QCheckBox>(invertBox, "Invert")},
                                                   {"Alignment:", New<QComboBox>(alignmentList)},
                                               }));
    isInverted = state.IsInverted();
    Bind(invertBox, isInverted);
    Entries alignments;
    for (int code = 0; code < static_cast<int>(std::size(pictures)); ++code)
        alignments.emplace_back(DMViewPortPresentationState::GetImageAlignmentName(static_cast<ImageAlignment>(code)),
                                code);
    FillCombo(alignmentList, alignments, static_cast<int>(state.GetImageAlignment()));
    for (int code = 0; code < static_cast<int>(std::size(pictures)); ++code)
        Control<QComboBox>(alignmentList)->setItemIcon(code, platform::Picture(pictures[code]).GetIcon());
    return group;
}

QWidget* DMHPViewPortCfgDlg::NewSortingGroup() {
    QWidget* const group = Group("Image Sorting", {"Sort by DICOM Field :", New<QComboBox>(sortAttributeList),
                                                   Row({New<QRadioButton>(ascendingButton, "Ascending"),
                                                        New<QRadioButton>(descendingButton, "Descending")})});
    const DMImageSortingData& sorting = state.GetImageSortingData();
    isDescending = sorting.mSortDirection != DMImageSortingData::Ascending;
    BindChoice({ascendingButton, descendingButton}, isDescending);
    Entries attributes;
    for (const DMDicomTag* const attribute : DMImageSortingMetaModel::GetInstance().GetTagDefinitions(level::WorkList))
        attributes.emplace_back(attribute->name, static_cast<int>(attribute->tag));
    const bool isKnown = DMImageSortingMetaModel::GetInstance().FindTagDefinition(sorting.mSortAttribute);
    FillCombo(sortAttributeList, attributes, static_cast<int>(isKnown ? sorting.mSortAttribute : tag::InstanceNumber));
    return group;
}

QWidget* DMHPViewPortCfgDlg::NewTilingGroup() {
    QWidget* const group =
        Group("View Port Tiling",
              Row({New<QCheckBox>(tilingBox, "View Port Tiling"), New<QPushButton>(matrixButton, "Set Matrix")}));
    OnClick(tilingBox, [this] {
        if (Control<QCheckBox>(tilingBox)->isChecked())
            return SetTileMatrix();
        viewPort.tileMatrix = {};
        ShowTileMatrix();
    });
    OnClick(matrixButton, [this] { SetTileMatrix(); });
    ShowTileMatrix();
    return group;
}

void DMHPViewPortCfgDlg::SetTileMatrix() {
    DMSetMatrixDialog dialog(viewPort.tileMatrix, this);
    if (dialog.DoModal() == platform::IDOK)
        viewPort.tileMatrix = dialog.GetMatrix();
    ShowTileMatrix();
}

void DMHPViewPortCfgDlg::ShowTileMatrix() {
    const DMTileMatrix& matrix = viewPort.tileMatrix;
    Control<QCheckBox>(tilingBox)->setChecked(viewPort.IsTiled());
    Enable({matrixButton}, viewPort.IsTiled());
    platform::SetControlText(*Control(matrixButton), "Set Matrix (" + std::to_string(matrix.GetRows()) + " x " +
                                                         std::to_string(matrix.GetColumns()) + ")");
}

QWidget* DMHPViewPortCfgDlg::NewOverlayGroup() {
    overlays = New<QListWidget>(overlayList);
    for (const auto& [name, picture, type] : shownOverlays) {
        auto* const entry = new QListWidgetItem(platform::Picture(5004, picture).GetIcon(),
                                                QString::fromStdString(GetCommandName(name)), overlays);
        const bool isShown = type ? state.IsOverlayShown(*type) : state.IsNavigatorShown();
        entry->setCheckState(isShown ? Qt::Checked : Qt::Unchecked);
    }
    QWidget* const group = Group("Overlays", {overlays, New<QPushButton>(selectAllButton),
                                              "Dicom Overlay Configuration:", New<QComboBox>(configurationList)});
    const Entries configurations = ListNames(document.GetDicomOverlayConfigurations());
    FillCombo(configurationList, configurations, FindPlace(configurations, state.GetDicomOverlayConfiguration()));
    connect(overlays, &QListWidget::itemChanged, this, platform::Guarded([this] { OnOverlaysChanged(); }));
    OnClick(selectAllButton, [this] {
        const Qt::CheckState wanted = AreMostOverlaysShown() ? Qt::Unchecked : Qt::Checked;
        for (int row = 0; row < overlays->count(); ++row)
            overlays->item(row)->setCheckState(wanted);
    });
    OnOverlaysChanged();
    return group;
}

bool DMHPViewPortCfgDlg::IsChecked(int row) const {
    return overlays->item(row)->checkState() == Qt::Checked;
}

bool DMHPViewPortCfgDlg::AreMostOverlaysShown() const {
    int shown = 0;
    for (int row = 0; row < overlays->count(); ++row)
        shown += IsChecked(row);
    return shown >= 3;
}

void DMHPViewPortCfgDlg::OnOverlaysChanged() {
    Enable({configurationList}, IsChecked(0));
    platform::SetControlText(*Control(selectAllButton),
                             platform::LoadString(AreMostOverlaysShown() ? text::DeselectAll : text::SelectAll));
}

void DMHPViewPortCfgDlg::EnableChoices() {
    const auto isOn = [this](int id) { return Control<QAbstractButton>(id)->isChecked(); };
    Enable({factorEdit}, isOn(factorButton));
    Enable({presetButton}, Control<QComboBox>(presetList)->count() > 0);
    Enable({presetList}, isOn(presetButton));
    Enable({centreEdit, widthEdit}, isOn(ownWindowButton));
    Enable({mirrorBox, flipBox, rotateBox}, isOn(transformedButton));
    Enable({angleList}, isOn(transformedButton) && isOn(rotateBox));
}

void DMHPViewPortCfgDlg::OnOK() {
    if (!ReadControls())
        return;
    if (windowChoice == OwnWindow && !DMWindowLevel::IsValid(centre, width))
        return (void)Refuse(widthEdit, platform::LoadString(text::InvalidWindowLevel));
    state.SetAnimationMode(isCine);
    state.SetFitToWindow(zoomChoice == FitToWindow);
    state.SetZoomFactor(zoomChoice == Factor ? static_cast<float>(zoomPercent) / 100 : 1);
    state.SetInverted(isInverted);
    state.SetImageAlignment(static_cast<ImageAlignment>(GetChosen(alignmentList).value()));
    state.SetImageSortingData(DMImageSortingData(isDescending ? 0 : DMImageSortingData::Ascending,
                                                 static_cast<std::uint32_t>(GetChosen(sortAttributeList).value())));
    ReadWindowLevel();
    ReadTransformation();
    ReadOverlays();
    EndDialog(platform::IDOK);
}

void DMHPViewPortCfgDlg::ReadWindowLevel() {
    DMWindowLevel* preset = nullptr;
    if (windowChoice == Preset)
        preset = dynamic_cast<DMWindowLevel*>(
            document.GetWindowLevelManager().GetManagedObjects().at(GetChosen(presetList).value()).get());
    state.SetWindowLevelPreset(preset);
    if (preset)
        state.SetWindowLevel(preset->GetCenter(), preset->GetWidth());
    else if (windowChoice == OwnWindow)
        state.SetWindowLevel(centre, width);
    else
        state.SetWindowLevel(0, DMWindowLevel::NoWindow);
}

void DMHPViewPortCfgDlg::ReadTransformation() {
    const bool isTransformed = transformationChoice == Transformed;
    const int angle = (isRotated ? GetChosen(angleList).value() : 0) + (isFlipped ? 180 : 0);
    state.GetTransformation().SetMirrorFlag(isTransformed && isMirrored != isFlipped);
    state.SetAngle(isTransformed ? angle % 360 : 0);
}

void DMHPViewPortCfgDlg::ReadOverlays() {
    for (int row = 0; const auto& overlay : shownOverlays) {
        if (overlay.type)
            state.ShowOverlay(*overlay.type, IsChecked(row));
        else
            state.ShowNavigator(IsChecked(row));
        ++row;
    }
    if (const auto place = GetChosen(configurationList); place && IsChecked(0))
        state.SetDicomOverlayConfiguration(document.GetDicomOverlayConfigurations()[*place]);
}
