#pragma once

class QDialog;

// Who still holds down the Enter key with which he has ordered something does not confirm it as well.
void IgnoreHeldEnter(QDialog& dialog);
