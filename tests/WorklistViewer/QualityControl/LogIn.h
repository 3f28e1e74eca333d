#pragma once

#include "Platform/Dialogs/ControlText.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include <QAbstractButton>

#include <gtest/gtest.h>

// A user logs in for quality control; the archive's policy is "Expert=Y" or "Expert=N".
inline void LogIn(test::PracticeArchive& archive, const DMArchiveLocation& location, const std::string& policy) {
    archive.Order("account anna secret " + policy);
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(20615), "anna");
        platform::SetControlText(*dialog.Control(20599), "secret");
        dialog.Control<QAbstractButton>(platform::IDOK)->click();
    }});
    EXPECT_TRUE(GetQualityControlSession().Login(location));
}
