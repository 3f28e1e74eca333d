#include "LumedraGUI/Dialogs/Reports/DMMammoReportTemplateDialog.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Reporting/FindingsReports.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <algorithm>
#include <array>
#include <set>

namespace {

constexpr int commentsEdit = 5623;

// The first button of each breast; those of the other classes follow. The last one is for a breast that has been
// removed, or that nobody had to examine anew.
struct Breast {
    const char* side;
    int firstButton;
    int notExaminedButton;
    const char* title;
    unsigned question;
    unsigned doubt; // when the study has no image of it
};
constexpr Breast rightBreast{"R", 5596, 5602, "RIGHT BREAST", 5125, 6253},
    leftBreast{"L", 5591, 5601, "LEFT BREAST", 5124, 6254};

// What the report says of a choice has a number of its own.
struct Choice {
    std::string label;
    unsigned text;
};

const std::vector<Choice> classes{
    {"Negative", 5129},
    {"Benign finding", 5127},
    {"Probably benign finding", 5130},
    {"Suspicious abnormality", 5131},
    {"Highly suggestive of malignancy", 5128},
};

const Choice notExamined{"Not examined", 6243};

// Check boxes, and one more beside which the user writes
struct Proposals {
    std::vector<std::pair<int, Choice>> boxes;
    int otherBox;
    int otherEdit;
};

const Proposals proposedActions{{
                                    {5503, {"None", 5114}},
                                    {5502, {"Suspicions, forward to biopsis", 5113}},
                                    {5506, {"Forward cystepunction / Ultrasound", 5115}},
                                },
                                5504,
                                5505};

const Proposals nextRound{{
                              {5745, {"Oblique", 5240}},
                              {5746, {"Oblique+CC", 5238}},
                              {5743, {"Axillairy tail", 5242}},
                              {5744, {"Cleavage", 5239}},
                              {5749, {"Spot compression", 5241}},
                          },
                          5747,
                          5748};

bool IsOn(const platform::Form& form, int id) {
    return form.Control<QAbstractButton>(id)->isChecked();
}

std::string GetClass(const platform::Form& form, const Breast& breast) {
    for (int i = 0; i < static_cast<int>(classes.size()); ++i)
        if (IsOn(form, breast.firstButton + i))
            return platform::LoadString(classes[i].text) + "\n";
    return IsOn(form, breast.notExaminedButton) ? platform::LoadString(notExamined.text) + "\n" : "";
}

std::string GetProposals(const platform::Form& form, const Proposals& proposals) {
    std::string lines;
    for (const auto& [box, choice] : proposals.boxes)
        if (IsOn(form, box))
            lines += platform::LoadString(choice.text) + "\n";
    if (IsOn(form, proposals.otherBox))
        lines += platform::GetControlText(*form.Control(proposals.otherEdit)) + "\n";
    return lines;
}

// Of all mammograms in the study; empty when it has both, or one of them does not tell.
std::string FindOnlySide(const DMImage& mammogram) {
    std::set<std::string> sides;
    for (const auto& series : mammogram.GetAncestor(level::Study)->GetChildren())
        if (IsMammogram(*series)) {
            if (series->GetChildren().empty()) // the archive has not been asked for its images
                return "";
            for (const auto& image : series->GetChildren())
                sides.insert(GetSide(*image));
        }
    return sides.size() == 1 ? *sides.begin() : "";
}

} // namespace

DMMammoReportTemplateDialog::DMMammoReportTemplateDialog(DMLumedraDoc& document, const DMImage& image, QWidget* parent)
    : ReportDialog({.caption = "Mammo Radiologist Report",
                    .seriesDescription = 5192,
                    .refusal = 6208,
                    .settingsKey = "MammoRadioPosition",
                    .placeName = "MammoRadioPosition"},
                   document, image, std::make_unique<DMMammoSRDataset>(image), parent),
      onlySide(FindOnlySide(image)) {
    QLayout* const classification = NewClassification();
    QWidget* const comments = NewComments(commentsEdit);
    const auto newProposals = [this](const Proposals& proposals) {
        auto* const column = new QVBoxLayout;
        for (const auto& [box, choice] : proposals.boxes)
            column->addWidget(New<QCheckBox>(box, choice.label));
        auto* const otherBox = New<QCheckBox>(proposals.otherBox);
        auto* const otherEdit = New<QLineEdit>(proposals.otherEdit);
        column->addLayout(Row({otherBox, otherEdit}));
        connect(otherEdit, &QLineEdit::textEdited, otherBox, // else the report would lack what is written there
                [otherBox](const QString& text) { otherBox->setChecked(!text.isEmpty()); });
        return column;
    };
    QLayout* const actionBoxes = newProposals(proposedActions);
    QLayout* const nextRoundBoxes = newProposals(nextRound);
    SetContent(Column(
        {NewSubject(), Group("Classification", classification), "Comments", comments,
         Row({Group("Proposed actions after report:", actionBoxes), Group("Proposed Next Round:", nextRoundBoxes)})}));
}

// Both breasts on one scale
QLayout* DMMammoReportTemplateDialog::NewClassification() {
    constexpr int gap = 20;
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(gap);
    for (int column = 0; const Breast& breast : {rightBreast, leftBreast}) {
        auto* const group = new QButtonGroup(this);
        grid->addWidget(new QLabel(breast.title), 0, column);
        auto addButton = [&, row = 1](int id, const Choice& choice) mutable {
            auto* const button = New<QRadioButton>(id, choice.label);
            group->addButton(button);
            grid->addWidget(button, row++, column);
        };
        for (int i = 0; i < static_cast<int>(classes.size()); ++i)
            addButton(breast.firstButton + i, classes[i]);
        addButton(breast.notExaminedButton, notExamined);
        column += 2;
    }
    grid->addWidget(new QLabel("BIRAD"), 0, 1, Qt::AlignCenter);
    for (int i = 1; i <= static_cast<int>(classes.size()); ++i)
        grid->addWidget(new QLabel(QString("<=  %1  =>").arg(i)), i, 1, Qt::AlignCenter);
    grid->setColumnStretch(1, 1);
    return grid;
}

bool DMMammoReportTemplateDialog::IsComplete() {
    constexpr std::array breasts{rightBreast, leftBreast};
    const auto isClassified = [this](const Breast& breast) {
        return !GetClass(*this, breast).empty() || Refuse(breast.firstButton, platform::LoadString(breast.question));
    };
    const auto isMeant = [this](const Breast& breast) {
        return onlySide.empty() || onlySide == breast.side || IsOn(*this, breast.notExaminedButton) ||
               platform::ShowMessageBox({.text = platform::LoadString(breast.doubt),
                                         .buttons = platform::MessageBoxButtons::YesNo,
                                         .icon = platform::MessageBoxIcon::Question,
                                         .defaultIsNo = true}) == platform::IDYES;
    };
    return std::ranges::all_of(breasts, isClassified) && std::ranges::all_of(breasts, isMeant);
}

std::vector<std::string> DMMammoReportTemplateDialog::GetContent() const {
    return {GetClass(*this, rightBreast), GetClass(*this, leftBreast), GetComments(commentsEdit),
            GetProposals(*this, proposedActions), GetProposals(*this, nextRound)};
}
