#pragma once

#include <string_view>

// What a hanging protocol is meant for
struct BuiltInExamination {
    std::string_view modality;
    std::string_view bodyParts; // any of these, with "\" between them; empty: all
};

// A hanging protocol as a drawing of its monitors: "|" stands between viewports side by side, "/" between the rows of a
// monitor. The words tell which images a viewport shows, and how; ViewPortWord.cpp has their meaning for each modality.
struct BuiltInProtocol {
    std::string_view name;
    BuiltInExamination examination;
    std::string_view monitors[2];
};

inline constexpr std::string_view bones = R"(LSPINE\TSPINE\EXTREMITY\FEMUR\HUMERUS\TIBIA\UPPERLEG\LOWERLEG)";

inline constexpr BuiltInExamination anyCR{"CR", ""}, breastCR{"CR", "BREAST"}, chestCR{"CR", "CHEST"},
    bonesCR{"CR", bones}, anyDX{"DX", ""}, bonesDX{"DX", bones}, anyMG{"MG", ""}, anyCT{"CT", ""}, anyMR{"MR", ""};

// In the order in which users find them
// clang-format off
inline constexpr BuiltInProtocol builtInProtocols[] = {
    // On two monitors
    {"MAMMO CRAN CAU (CR)",              breastCR, {"RCC new",                   "LCC new"}},
    {"MAMMO OBLIQUE (CR)",               breastCR, {"RMLO new",                  "LMLO new"}},
    {"MAMMO CC+OBL 1X4 (CR)",            breastCR, {"RCC new / RMLO new",        "LCC new / LMLO new"}},
    {"MAMMO OLD-NEW RIGHT CC (CR)",      breastCR, {"RCC old",                   "RCC new"}},
    {"MAMMO OLD-NEW LEFT CC (CR)",       breastCR, {"LCC old",                   "LCC new"}},
    {"MAMMO OLD-NEW RIGHT OBLIQUE (CR)", breastCR, {"RMLO old",                  "RMLO new"}},
    {"MAMMO OLD-NEW LEFT OBLIQUE (CR)",  breastCR, {"LMLO old",                  "LMLO new"}},
    {"AP-LAT (CR)",                      anyCR,    {"frontal new",               "lateral new"}},
    {"OLD-NEW LAT (CR)",                 anyCR,    {"lateral old",               "lateral new >"}},
    {"OLD-NEW-NEW-OLD (CR)",             anyCR,    {"frontal old | frontal new", "lateral new > | lateral old >"}},
    {"OLD-OLD-NEW-NEW (CR)",             anyCR,    {"frontal old | lateral old", "frontal new > | lateral new >"}},
    {"CR",                               anyCR,    {"new",                       "new"}},
    {"AP-LAT (DX)",                      anyDX,    {"frontal new",               "lateral new"}},
    {"OLD-NEW LAT (DX)",                 anyDX,    {"lateral old",               "lateral new >"}},
    {"OLD-NEW-NEW-OLD (DX)",             anyDX,    {"frontal old | frontal new", "lateral new > | lateral old >"}},
    {"OLD-OLD-NEW-NEW (DX)",             anyDX,    {"frontal old | lateral old", "frontal new > | lateral new >"}},
    {"ScoutLines (CT)",                  anyCT,    {"coronal+sagittal",          "axial"}},
    {"THORAX-MEDIASTINUM",               anyCT,    {"new axial lungs",           "new axial mediastinum"}},
    {"ScoutLines (MR)",                  anyMR,    {"coronal / sagittal",        "axial"}},
    {"ScoutLines Proton (MR)",           anyMR,    {"coronal / sagittal",        "axial proton"}},
    {"ScoutLines T1 (MR)",               anyMR,    {"coronal / sagittal",        "axial T1"}},
    {"ScoutLines T2 (MR)",               anyMR,    {"coronal / sagittal",        "axial T2"}},
    {"MR 1X2",                           anyMR,    {"new | new",                 "new | new / new | new"}},
    {"T1-T2",                            anyMR,    {"T1 new",                    "T2 new"}},

    // On a single one
    {"MAMMO 2X2 (CR) (S)",                   breastCR, {"RCC new | LCC new / RMLO new | LMLO new"}},
    {"MAMMO CRAN CAU (CR) (S)",              breastCR, {"RCC new | LCC new"}},
    {"MAMMO OBLIQUE (CR) (S)",               breastCR, {"RMLO new | LMLO new"}},
    {"MAMMO OLD-NEW RIGHT CC (CR) (S)",      breastCR, {"RCC old | RCC new"}},
    {"MAMMO OLD-NEW LEFT CC (CR) (S)",       breastCR, {"LCC old | LCC new"}},
    {"MAMMO OLD-NEW RIGHT OBLIQUE (CR) (S)", breastCR, {"RMLO old | RMLO new"}},
    {"MAMMO OLD-NEW LEFT OBLIQUE (CR) (S)",  breastCR, {"LMLO old | LMLO new"}},
    {"MAMMO 2X2 (MG) (S)",                   anyMG,    {"RCC new | LCC new / RMLO new | LMLO new"}},
    {"MAMMO CRAN CAU (MG) (S)",              anyMG,    {"RCC new | LCC new"}},
    {"MAMMO OBLIQUE (MG) (S)",               anyMG,    {"RMLO new | LMLO new"}},
    {"MAMMO OLD-NEW RIGHT CC (MG) (S)",      anyMG,    {"RCC old | RCC new"}},
    {"MAMMO OLD-NEW LEFT CC (MG) (S)",       anyMG,    {"LCC old | LCC new"}},
    {"MAMMO OLD-NEW RIGHT OBLIQUE (MG) (S)", anyMG,    {"RMLO old | RMLO new"}},
    {"MAMMO OLD-NEW LEFT OBLIQUE (MG) (S)",  anyMG,    {"LMLO old | LMLO new"}},
    {"THORAX PA-LAT (S)",                    chestCR,  {"PA new | LAT new"}},
    {"THORAX LAT-PA (S)",                    chestCR,  {"LAT new | PA new"}},
    {"AP-LAT 1x2 (CR)(S)",                   anyCR,    {"frontal new | lateral new"}},
    {"OLD-NEW AP (CR)(S)",                   anyCR,    {"frontal old | frontal new"}},
    {"OLD-NEW LAT (CR)(S)",                  anyCR,    {"lateral old | lateral new"}},
    {"OLD-NEW PA&LAT 2X2 (CR)(S)",           anyCR,    {"frontal old | lateral old / frontal new | lateral new"}},
    {"OLD-NEW-NEW-OLD 1X4 (CR)(S)",          bonesCR,  {"frontal old | frontal new | lateral new | lateral old"}},
    {"AP-LAT 1x2 (DX)(S)",                   anyDX,    {"frontal new | lateral new"}},
    {"OLD-NEW AP (DX)(S)",                   anyDX,    {"frontal old | frontal new"}},
    {"OLD-NEW LAT (DX)(S)",                  anyDX,    {"lateral old | lateral new"}},
    {"OLD-NEW PA&LAT 2X2 (DX)(S)",           anyDX,    {"frontal old | lateral old / frontal new | lateral new"}},
    {"OLD-NEW-NEW-OLD 1X4 (DX)(S)",          bonesDX,  {"frontal old | frontal new | lateral new | lateral old"}},
    {"ScoutLines 1x2 (CT) (S)",              anyCT,    {"coronal+sagittal | axial"}},
    {"THORAX-MEDIASTINUM 1X2 (S)",           anyCT,    {"new axial lungs | new axial mediastinum"}},
    {"ScoutLines 1x3 (MR) (S)",              anyMR,    {"coronal | axial | sagittal"}},
    {"ScoutLines 1x2 (MR) (S)",              anyMR,    {"coronal new | axial+sagittal new"}},
    {"ScoutLines 1x3 Proton (MR) (S)",       anyMR,    {"coronal new | sagittal new | axial proton new"}},
    {"ScoutLines 1x3 T1 (MR) (S)",           anyMR,    {"coronal new | sagittal new | axial T1 new"}},
    {"ScoutLines 1x3 T2 (MR) (S)",           anyMR,    {"coronal new | sagittal new | axial T2 new"}},
    {"T2 1X1 (S)",                           anyMR,    {"T2 new"}},
    {"T1 1X1 (S)",                           anyMR,    {"T1 new"}},
    {"T1-T2 1X2 (S)",                        anyMR,    {"T1 new | T2 new"}},
    {"PROTON DENSITY (S)",                   anyMR,    {"proton new"}},
    {"T1-T2-PROTON 1X3 (S)",                 anyMR,    {"T1 new | T2 new | proton new"}},
};
// clang-format on
