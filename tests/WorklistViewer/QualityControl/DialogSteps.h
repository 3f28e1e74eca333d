#pragma once

#include "Platform/Dialogs/ControlText.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"

#include <QAbstractButton>

#include <gtest/gtest.h>

// What the user does in the dialogs of quality control.
namespace quality_control {

// Controls; those of attributes are in the order of the configuration.
enum Controls {
    listOfDeleted = 20500,
    matches,
    backButton,
    searchByAccessionNumber = 20504,
    searchByPatientId,
    accessionNumberToFind = 20512,
    patientIdToFind,
    findButton,
    newPatientId = 20563,
    newPatientName,
    newAccessionNumber = newPatientId + 6,
    newStudyDescription = newPatientId + 7,
    newPatientOrientation = newPatientId + 1000,
    nextButton = 20583,
    transferOriginal,
    firstOriginal = 20585,
    commandText = 20600,
    patientToFind = 20602,
    studyToFind,
    workListServer = 20605,
    archiveToSearch,
    writeButton = 20619
};

using Step = test::ScriptedDialogs::Step;

inline Step Click(int button) {
    return [=](platform::Dialog& dialog) { dialog.Control<QAbstractButton>(button)->click(); };
}

inline Step Enter(int control, const std::string& text, int button) {
    return [=](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(control), text);
        Click(button)(dialog);
    };
}

// The progress dialog closes by itself.
inline void WaitForEnd(platform::Dialog& dialog) {
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !dialog.isVisible(); }));
}

} // namespace quality_control
