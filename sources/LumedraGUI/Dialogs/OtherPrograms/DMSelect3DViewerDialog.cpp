#include "LumedraGUI/Dialogs/OtherPrograms/DMSelect3DViewerDialog.h"

#include "LumedraDataModel/Settings/OtherPrograms/DMGenericScpSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMVoxarSetting.h"
#include "LumedraGUI/Dialogs/OtherPrograms/EditIntegration.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QComboBox>
#include <QPushButton>

namespace {

constexpr int viewerList = 5603, configureButton = 5523;

template <class Setting, class Configuration>
bool IsConfigured() {
    Configuration configuration;
    Setting(configuration).Load();
    return !configuration.executable.empty();
}

struct Viewer {
    unsigned name;
    void (*configure)(QWidget* parent) = nullptr;
    bool (*isConfigured)() = nullptr;
};

constexpr Viewer viewers[] = {
    {text::No3DViewer},
    {text::Voxar, &ConfigureVoxar, &IsConfigured<DMVoxarSetting, DMVoxarConfiguration>},
    {text::Terarecon, &ConfigureTerarecon, &IsConfigured<DMTerareconSetting, DMTerareconConfiguration>},
    {text::GenericScp, &ConfigureGenericScp, &IsConfigured<DMGenericScpSetting, DMGenericScpConfiguration>},
};

} // namespace

DMSelect3DViewerDialog::DMSelect3DViewerDialog(const std::string& chosen, QWidget* parent)
    : Dialog("Select 3D Viewer", parent) {
    auto* const list = New<QComboBox>(viewerList);
    for (const Viewer& viewer : viewers)
        list->addItem(QString::fromStdString(platform::LoadString(viewer.name)));
    SetContent(Column({Row({"&3D Viewer:", list, New<QPushButton>(configureButton, "C&onfigure...")}),
                       Explanation("\"Start 3D Viewing\" hands the images to this program.")}));
    list->setCurrentIndex(std::max(list->findText(QString::fromStdString(chosen), Qt::MatchCaseSensitive), 0));
    connect(list, &QComboBox::currentIndexChanged, this, platform::Guarded([this] { EnableConfigure(); }));
    OnClick(configureButton, [this, list] { viewers[list->currentIndex()].configure(this); });
}

std::string DMSelect3DViewerDialog::GetChoice() const {
    return platform::GetControlText(*Control(viewerList));
}

// How the chosen program is configured may be seen by everybody.
void DMSelect3DViewerDialog::EnableConfigure() {
    Enable({configureButton}, viewers[Control<QComboBox>(viewerList)->currentIndex()].configure);
}

bool DMSelect3DViewerDialog::OnInitDialog() {
    EnableConfigure();
    if (IsReadOnly())
        Control(platform::IDCANCEL)->setFocus(); // the Return key closes it
    return !IsReadOnly();
}

void DMSelect3DViewerDialog::OnOK() {
    const Viewer& viewer = viewers[Control<QComboBox>(viewerList)->currentIndex()];
    if (viewer.isConfigured && !viewer.isConfigured())
        return (void)Refuse(viewerList, "Please configure " + GetChoice() + " first.");
    EndDialog(platform::IDOK);
}
