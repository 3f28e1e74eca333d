#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "Support/Sandbox.h"

#include <fstream>

// A template whose outline is a square, with the size in millimetres as its side. It is for left hips or knees, seen
// from the front.
inline const DMOrthoTemplateData& InstallTemplate(OrthoComponentType component, int size,
                                                  const std::string& device = "Square") {
    const std::string name = std::to_string(size), side = name + "00";
    // These programs know no folder of templates, so the file's name is its whole path.
    const auto file = test::SandboxFolder() / ("template" + name);
    std::ofstream(file, std::ios::binary) << "Square\r\npolygons=1\r\nrot.x=0\r\nrot.y=0\r\n"
                                             "0.x=0\r\n0.y=0\r\n1.x=" +
                                                 side + "\r\n1.y=0\r\n2.x=" + side + "\r\n2.y=" + side +
                                                 "\r\n3.x=0\r\n3.y=" + side + "\r\n4.x=0\r\n4.y=0\r\n* points\r\n";
    const DMOrthoTemplateDataId id{file.relative_path().string(), device, component, OrthoSide::Left,
                                   OrthoImageOrientation::AP};
    DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(id, name));
    return *DMOrthoTemplateManager::GetInstance().FindTemplate(id);
}
