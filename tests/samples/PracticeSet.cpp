#include "samples/PracticeSet.h"

#include <cstdio>

namespace samples {

namespace {

struct Line {
    int patient;
    int number;
    int daysAgo;
    const char* time;
    int images; // 0: as many as usual
    Images (*make)(const Examination&);
    bool onDisc;
};

const std::vector<Patient> patients{
    {"SAMPLE01", "Brandt^Helga", "19580212", "F", "ISO_IR 100"},
    {"SAMPLE02", "Müller^Jürgen^^Dr.", "19490803", "M", "ISO_IR 100"},
    {"SAMPLE03", "Suzuki^Hanako=鈴木^花子=すずき^はなこ", "19670930", "F", "\\ISO 2022 IR 87"},
    {"SAMPLE04", "Иванова^Анна", "19810115", "F", "ISO_IR 144"},
    {"SAMPLE05", "Παππάς^Γιώργος", "19551127", "M", "ISO_IR 126"},
    {"SAMPLE06", "Kim^Minji=金^敏智=김^민지", "19900421", "F", "\\ISO 2022 IR 149"},
    {"SAMPLE07", "خوري^سامي", "19730606", "M", "ISO_IR 192"},
    {"SAMPLE08", "Lindqvist^Märta", "19520919", "F", "ISO_IR 100"},
    {"SAMPLE09", "O'Brien^Patrick", "19440317", "M", "ISO_IR 100"},
};

constexpr Line lines[]{
    {1, 4, 0, "083000", 0, CtThorax, false},    {1, 3, 65, "171500", 60, CtThorax, true},
    {1, 2, 190, "141500", 75, CtThorax, false}, {1, 1, 402, "101000", 0, CrThorax, false},
    {2, 2, 0, "091200", 0, DxThorax, false},    {2, 1, 371, "152400", 0, DxThorax, false},
    {3, 2, 0, "100500", 0, Mammography, false}, {3, 1, 728, "095000", 0, Mammography, false},
    {4, 3, 1, "163000", 0, MrBrain, false},     {4, 2, 30, "080500", 0, MrBrain, true},
    {4, 1, 183, "131000", 0, MrBrain, false},   {5, 1, 1, "081500", 0, Angiography, false},
    {6, 1, 0, "113000", 0, Ultrasound, false},  {7, 2, 1, "112000", 0, CrThorax, false},
    {7, 1, 95, "074500", 0, CrThorax, false},   {8, 1, 0, "134000", 0, DxPelvis, false},
    {9, 1, 0, "140500", 0, DxWornHips, false},
};

std::string DaysBefore(std::chrono::year_month_day today, int days) {
    const std::chrono::year_month_day date = std::chrono::sys_days(today) - std::chrono::days(days);
    char text[16];
    std::snprintf(text, sizeof text, "%04d%02u%02u", static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                  static_cast<unsigned>(date.day()));
    return text;
}

} // namespace

std::vector<PracticeStudy> PracticeSet(std::chrono::year_month_day today) {
    std::vector<PracticeStudy> studies;
    for (const Line& line : lines)
        studies.push_back({{.patient = patients.at(static_cast<std::size_t>(line.patient - 1)),
                            .number = line.number,
                            .date = DaysBefore(today, line.daysAgo),
                            .time = line.time,
                            .matrix = 0,
                            .images = line.images},
                           line.make,
                           line.onDisc});
    return studies;
}

} // namespace samples
