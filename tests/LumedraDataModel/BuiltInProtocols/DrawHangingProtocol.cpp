#include "LumedraDataModel/BuiltInProtocols/DrawHangingProtocol.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

namespace {

using Lines = std::vector<std::string>;

Lines Describe(const DMCriteriumCollection& criteria) {
    Lines lines;
    for (const auto& criterium : criteria.GetCriteria()) {
        lines.push_back(DMDicomDictionary::GetTagName(criterium.mTag) + " " + GetOperatorName(criterium.mOperator));
        for (const auto& value : criterium.GetValues())
            lines.back() += (&value == &criterium.GetValues().front() ? " " : ", ") + value;
    }
    return lines;
}

// The overlay configuration, then what differs from the defaults.
std::string Describe(const DMViewPortPresentationState& state) {
    const auto* overlay = state.GetDicomOverlayConfiguration();
    std::string text = "[" + (overlay ? overlay->GetName() : "") + "]";
    if (state.GetImageAlignment() != ImageAlignment::Centered)
        text += " " + DMViewPortPresentationState::GetImageAlignmentName(state.GetImageAlignment());
    const auto& window = state.GetWindowLevel();
    if (window.GetWidth() != DMWindowLevel::NoWindow)
        text += " " + FormatNumber(window.GetCenter(), 0) + "/" + FormatNumber(window.GetWidth(), 0);
    if (state.IsOverlayShown(OverlayType::ScoutLines))
        text += " scout lines";
    if (!state.IsOverlayShown(OverlayType::Annotations))
        text += ", no annotations";
    return text;
}

std::string Draw(const DMHangingProtocolMonitor& monitor) {
    std::vector<Lines> viewPorts;
    std::size_t width = 0, height = 0;
    for (const auto& viewPort : monitor.GetViewPorts()) {
        auto& lines = viewPorts.emplace_back(Describe(viewPort.mDisplayCriteria));
        lines.push_back(Describe(viewPort.mViewPortPresentationState));
        height = std::max(height, lines.size());
        for (const auto& line : lines)
            width = std::max(width, line.size());
    }
    std::string border = "+";
    for (int column = 0; column < monitor.mColumns; ++column)
        border += std::string(width + 2, '-') + "+";
    std::string picture = border + "\n";
    for (std::size_t first = 0; first < viewPorts.size(); first += static_cast<std::size_t>(monitor.mColumns)) {
        for (std::size_t line = 0; line < height; ++line) {
            for (std::size_t index = first; index < first + static_cast<std::size_t>(monitor.mColumns); ++index) {
                auto text = line < viewPorts.at(index).size() ? viewPorts[index][line] : "";
                text.resize(width, ' ');
                picture += "| " + text + " ";
            }
            picture += "|\n";
        }
        picture += border + "\n";
    }
    return picture;
}

} // namespace

std::string DrawHangingProtocol(const DMHangingProtocol& protocol) {
    std::string picture;
    for (const auto& line : Describe(protocol.mMatchingCriteria))
        picture += line + "\n";
    for (const auto& monitor : protocol.GetMonitors())
        picture += Draw(monitor);
    return picture;
}
