#include "LumedraDataModel/Operations/FormerPatients.h"

#include "Platform/Dialogs/MessageBox.h"

bool ConfirmsNewPatient(const PatientChange& change, const std::string& question) {
    return platform::ShowMessageBox({.text = "In the archive this study belongs to another patient than when you "
                                             "opened it.\n\nThen: " +
                                             change.former + "\nNow: " + change.present + "\n\n" + question,
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}
