#pragma once

#include <QApplication>

#include <filesystem>
#include <fstream>
#include <iomanip>

// What the program holds at the moment.
struct Holdings {
    double megabytes = 0;
    std::ptrdiff_t threads = 0, files = 0, widgets = 0;
};

inline Holdings GetHoldings() {
    const auto countEntries = [](const char* folder) {
        return std::distance(std::filesystem::directory_iterator(folder), {});
    };
    std::ifstream file("/proc/self/statm");
    double size = 0, resident = 0;
    file >> size >> resident;
    return {resident * 4096 / (1024. * 1024), countEntries("/proc/self/task"), countEntries("/proc/self/fd"),
            QApplication::allWidgets().size()};
}

inline bool AreLevel(const Holdings& early, const Holdings& late) {
    return late.threads <= early.threads && late.files <= early.files && late.widgets <= early.widgets &&
           late.megabytes < 1.1 * early.megabytes;
}

inline std::ostream& operator<<(std::ostream& stream, const Holdings& holdings) {
    return stream << std::setw(8) << holdings.megabytes << std::setw(9) << holdings.threads << std::setw(7)
                  << holdings.files << std::setw(9) << holdings.widgets;
}
