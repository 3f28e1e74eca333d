#include "LumedraGUI/Dialogs/Reports/DMMarkerType.h"

#include <QRadioButton>

DMMarkerType::DMMarkerType(QWidget* parent) : Dialog("Choose type", parent) {
    SetContent(Column({New<QRadioButton>(5730, "Mole / Wart"), New<QRadioButton>(5601, "Coloration"),
                       New<QRadioButton>(5842, "Scar"), New<QRadioButton>(5839, "Retraction"),
                       New<QRadioButton>(5736, "Nodule")}));
    BindChoice({5730, 5601, 5842, 5839, 5736}, chosen);
}

char DMMarkerType::GetLetter() const {
    return std::string_view("MCSRN").at(static_cast<std::size_t>(chosen));
}

void DMMarkerType::OnOK() {
    if (ReadControls() && chosen >= 0)
        EndDialog(platform::IDOK);
}
