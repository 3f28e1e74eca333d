#pragma once

class QWidget;

// How the workstation works together with other programs and devices.
void ConfigureBarcodeReader(QWidget* parent);
void ConfigureDictation(QWidget* parent);
void Select3DViewer(QWidget* parent);
void ConfigureVoxar(QWidget* parent);
void ConfigureTerarecon(QWidget* parent);
void ConfigureGenericScp(QWidget* parent);
// What the workstation tells about itself.
void ConfigureLogLevel(QWidget* parent);
