#include "LumedraDataModel/Monitors/DMMonitorManager.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <numeric>
#include <ranges>

namespace {

std::string DescribePoint(LONG x, LONG y) {
    return "(" + std::to_string(x) + ", " + std::to_string(y) + ")";
}

std::string Describe(const platform::Monitor& monitor, std::size_t number) {
    const RECT& area = monitor.workArea;
    return "Monitor on display adapter " + monitor.name + ":\nNr: " + std::to_string(number) +
           ".\nName: " + monitor.name + ".\nWorkspace: " + DescribePoint(area.left, area.top) + " x " +
           DescribePoint(area.right, area.bottom) + ".\nBits per pixel: " + std::to_string(monitor.bitsPerPixel) +
           ".\nRefresh rate: " + std::to_string(monitor.refreshRate) + ".\n";
}

} // namespace

DMMonitorManager::DMMonitorManager() {
    FindMonitors();
}

void DMMonitorManager::FindMonitors() {
    monitors = platform::GetMonitors();
    for (std::size_t index = 0; index < monitors.size(); ++index)
        LogTrace(LogLevel::Debug, "Created a usable monitor.\n" + Describe(monitors[index], index));
    PlaceVirtualMonitors();
}

void DMMonitorManager::PlaceVirtualMonitors() {
    for (auto& monitor : virtualMonitors) {
        const auto place = FindPlace(monitor);
        if (!place)
            monitor.absentMonitorNumber = std::max(monitor.absentMonitorNumber.value_or(monitor.physicalMonitorNumber),
                                                   static_cast<int>(monitors.size()));
        else
            monitor.absentMonitorNumber.reset();
        monitor.physicalMonitorNumber = place.value_or(0);
        if (place && monitor.monitorName.empty())
            monitor.monitorName = monitors[static_cast<std::size_t>(*place)].name;
    }
}

// A monitor that is connected otherwise than before is known by its number, unless another one has that now.
std::optional<int> DMMonitorManager::FindPlace(const DMVirtualMonitor& monitor) const {
    const auto named = std::ranges::find(monitors, monitor.monitorName, &platform::Monitor::name);
    if (named != monitors.end())
        return static_cast<int>(named - monitors.begin());
    const int number = monitor.absentMonitorNumber.value_or(monitor.physicalMonitorNumber);
    if (number < 0 || static_cast<std::size_t>(number) >= monitors.size())
        return std::nullopt;
    const std::string& name = monitors[static_cast<std::size_t>(number)].name;
    const auto isMeant = [&](const DMVirtualMonitor& other) { return other.monitorName == name; };
    const bool isOfAnother = !monitor.monitorName.empty() && std::ranges::any_of(virtualMonitors, isMeant);
    return isOfAnother ? std::nullopt : std::optional(number);
}

const platform::Monitor& DMMonitorManager::GetMonitor(std::size_t index) const {
    if (index >= monitors.size())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid monitor index.\n");
    return monitors[index];
}

std::size_t DMMonitorManager::GetMonitorIndex(const RECT& rect) const {
    const auto monitor = platform::MonitorFromRect(rect, platform::MonitorDefault::Primary);
    auto found = monitor ? std::ranges::find(monitors, monitor->name, &platform::Monitor::name) : monitors.end();
    if (found == monitors.end())
        found = std::ranges::find_if(monitors, &platform::Monitor::isPrimary);
    return found == monitors.end() ? 0 : static_cast<std::size_t>(found - monitors.begin());
}

RECT DMMonitorManager::GetPrimaryWorkArea() {
    const auto primary = platform::MonitorFromWindow(nullptr, platform::MonitorDefault::Primary);
    return primary ? primary->workArea : RECT{};
}

void DMMonitorManager::ShowMonitorInformation() {
    std::string text;
    const auto monitors = platform::GetMonitors();
    for (std::size_t index = 0; index < monitors.size(); ++index)
        text += Describe(monitors[index], index) + "\n";
    LogTrace(LogLevel::Debug, text);
    platform::ShowMessageBox({.text = text,
                              .icon = platform::MessageBoxIcon::Information,
                              .caption = platform::LoadString(text::SystemMonitorInformation)});
}

const DMVirtualMonitor& DMMonitorManager::GetVirtualMonitor(std::size_t index) const {
    if (index >= virtualMonitors.size())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid virtual monitor index.\n");
    return virtualMonitors[index];
}

int DMMonitorManager::IndexOfVirtualMonitor(std::string_view name) const {
    const auto found = std::ranges::find(virtualMonitors, name, &DMVirtualMonitor::name);
    return found == virtualMonitors.end() ? -1 : static_cast<int>(found - virtualMonitors.begin());
}

const DMVirtualMonitor* DMMonitorManager::FindVirtualMonitor(std::string_view name) const {
    const auto found = std::ranges::find(virtualMonitors, name, &DMVirtualMonitor::name);
    return found == virtualMonitors.end() ? nullptr : &*found;
}

void DMMonitorManager::AddVirtualMonitor(const DMVirtualMonitor& monitor) {
    if (monitor.name.empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Cannot store a virtual monitor without valid name\n");
    if (!FindVirtualMonitor(monitor.name))
        virtualMonitors.push_back(monitor);
}

void DMMonitorManager::RemoveVirtualMonitor(std::string_view name) {
    if (name.empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Cannot remove a virtual monitor without valid name\n");
    std::erase_if(virtualMonitors, [&](const DMVirtualMonitor& monitor) { return monitor.name == name; });
}

bool DMMonitorManager::ReplaceVirtualMonitor(std::string_view name, const DMVirtualMonitor& replacement) {
    const auto found = std::ranges::find(virtualMonitors, name, &DMVirtualMonitor::name);
    if (found == virtualMonitors.end())
        return false;
    *found = replacement;
    return true;
}

void DMMonitorManager::CreateDefaultVirtualMonitors(std::size_t monitorsOfProtocols) {
    std::vector<int> numbers(std::max(monitors.size(), monitorsOfProtocols));
    std::iota(numbers.begin(), numbers.end(), 0);
    std::ranges::stable_sort(numbers | std::views::take(monitors.size()), {}, [this](int number) {
        const RECT& area = monitors[static_cast<std::size_t>(number)].rect;
        return std::pair(area.left, area.top);
    });
    virtualMonitors.clear();
    for (const int number : numbers)
        AddVirtualMonitor({GetDefaultVirtualMonitorName(static_cast<int>(virtualMonitors.size())), number});
    PlaceVirtualMonitors();
}

std::vector<std::string> DMMonitorManager::DescribeVirtualMonitors() const {
    std::vector<std::string> texts;
    for (const auto& monitor : virtualMonitors)
        texts.push_back("Virtual monitor name:\r\n - " + monitor.name);
    return texts;
}
