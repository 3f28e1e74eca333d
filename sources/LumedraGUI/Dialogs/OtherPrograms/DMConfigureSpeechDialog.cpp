#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureSpeechDialog.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <charconv>

namespace {

constexpr int noSystemButton = 5796, insButton = 5797, g2Button = 5798, dictaphoneButton = 5799;
constexpr int behaviourList = 5606, behaviourDescription = 5659, attributeList = 5608, valuesEdit = 5649;

constexpr const char* systems[] = {"NO_SPEECH_SYSTEM", "INS", "G2", "DICTAPHONE"}; // as the buttons stand

constexpr struct {
    unsigned name, description;
} behaviours[] = {{5269, 5264}, {5270, 5265}, {5271, 5266}, {5272, 5267}, {5273, 5268}};

// Attributes with a name, and their values that usually mean "diagnosed".
constexpr struct {
    DWORD tag;
    const char* name;
    const char* values;
} attributes[] = {{tag::Diagnosed, "DCM_QORDiagnosed", "Y,y"}, {tag::StudyType, "DCM_QORType", "i,r,R"}};

int GetSystem(const std::string& type) {
    const auto* const found = std::ranges::find(systems, type);
    return found == std::end(systems) ? 0 : static_cast<int>(found - systems);
}

std::string GetAttributeText(DWORD tag) {
    if (tag == 0)
        return attributes[0].name;
    for (const auto& attribute : attributes)
        if (attribute.tag == tag)
            return attribute.name;
    return QString("%1").arg(tag, 8, 16, QChar('0')).toUpper().toStdString();
}

// A name, or a tag in any usual form: 00080050, 0008,0050 or (0008,0050). 0: neither.
DWORD ParseAttribute(std::string text) {
    for (const auto& attribute : attributes)
        if (text == attribute.name)
            return attribute.tag;
    std::erase_if(text, [](char letter) { return std::string_view("(,) ").find(letter) != std::string_view::npos; });
    constexpr std::size_t digits = 8;
    DWORD tag = 0;
    const char* const end = text.data() + text.size();
    return text.size() == digits && std::from_chars(text.data(), end, tag, 16).ptr == end ? tag : 0;
}

} // namespace

DMConfigureSpeechDialog::DMConfigureSpeechDialog(const DMSpeechConfiguration& edited, QWidget* parent)
    : Dialog("Configure Dictation", parent),
      configuration(edited),
      system(GetSystem(edited.type)),
      attribute(GetAttributeText(edited.diagnosedTag)) {
    if (configuration.diagnosedValues.empty())
        configuration.diagnosedValues = DMSpeechConfiguration().diagnosedValues;
    QWidget* const choice =
        Group("Select a Dictation System", {New<QRadioButton>(noSystemButton, "Do &not use a dictation system"),
                                            New<QRadioButton>(insButton, "&INS"), New<QRadioButton>(g2Button, "&G2"),
                                            New<QRadioButton>(dictaphoneButton, "&Dictaphone")});
    SetContent(Column({choice, NewBehaviour(), NewDiagnosedStatus()}));
    BindChoice({noSystemButton, insButton, g2Button, dictaphoneButton}, system);
    WriteControls();
    for (const int button : {noSystemButton, insButton, g2Button, dictaphoneButton})
        OnClick(button, [this] { EnableFields(); });
    EnableFields();
}

QWidget* DMConfigureSpeechDialog::NewBehaviour() {
    auto* const list = New<QComboBox>(behaviourList);
    auto* const description = New<QLabel>(behaviourDescription);
    std::vector<std::pair<std::string, int>> entries;
    for (const auto& behaviour : behaviours)
        entries.emplace_back(platform::LoadString(behaviour.name), static_cast<int>(entries.size()));
    FillCombo(behaviourList, entries, configuration.behaviour);

    constexpr int letters = 60, lines = 4; // of the longest description
    description->setWordWrap(true);
    description->setAlignment(Qt::AlignTop);
    description->setMinimumSize(letters * fontMetrics().averageCharWidth(), lines * fontMetrics().lineSpacing());
    connect(list, &QComboBox::currentIndexChanged, this, platform::Guarded([this] { DescribeBehaviour(); }));
    DescribeBehaviour();
    return Group("Select behaviour", {list, description});
}

void DMConfigureSpeechDialog::DescribeBehaviour() {
    const std::string description = platform::LoadString(behaviours[*GetChosen(behaviourList)].description);
    Control<QLabel>(behaviourDescription)->setText(QString::fromStdString(description).simplified());
}

QWidget* DMConfigureSpeechDialog::NewDiagnosedStatus() {
    auto* const list = New<QComboBox>(attributeList);
    list->setEditable(true);
    list->setInsertPolicy(QComboBox::NoInsert); // the Return key confirms the dialog
    for (const auto& known : attributes)
        list->addItem(known.name);
    if (list->findText(QString::fromStdString(attribute)) < 0)
        list->addItem(QString::fromStdString(attribute));
    auto* const values = New<QLineEdit>(valuesEdit);
    Bind(attributeList, attribute);
    Bind(valuesEdit, configuration.diagnosedValues);

    const std::string stored = configuration.diagnosedValues;
    // Another attribute has other values, but those that the user has typed stay.
    connect(list, &QComboBox::activated, this, platform::Guarded([=](int index) {
                const bool isKnown = index < static_cast<int>(std::size(attributes));
                if (!values->isModified())
                    values->setText(QString::fromStdString(isKnown ? attributes[index].values : stored));
            }));
    connect(list->lineEdit(), &QLineEdit::textEdited, this, platform::Guarded([=] {
                if (!values->isModified())
                    values->clear();
            }));
    return Group("Select diagnosed status attribute",
                 {Grid({{"&Attribute:", list}, {"&Values:", values}}),
                  Explanation("A study is diagnosed when this attribute has one of the values, separated by "
                              "commas. Another attribute is entered by its tag, for example 0032000A.")});
}

void DMConfigureSpeechDialog::EnableFields() {
    Enable({behaviourList, behaviourDescription, attributeList, valuesEdit},
           !Control<QRadioButton>(noSystemButton)->isChecked());
}

void DMConfigureSpeechDialog::OnOK() {
    if (!ReadControls())
        return;
    const DWORD tag = ParseAttribute(attribute);
    if (system > 0 && tag == 0)
        return (void)Refuse(attributeList, "Please choose an attribute, or enter its tag: eight digits or letters A "
                                           "to F.");
    if (system > 0 && configuration.diagnosedValues.find_first_not_of(" ,") == std::string::npos)
        return (void)Refuse(valuesEdit, "Please enter at least one value.");
    configuration.type = systems[system];
    configuration.behaviour = GetChosen(behaviourList).value_or(0);
    configuration.diagnosedTag = tag != 0 ? tag : configuration.diagnosedTag;
    EndDialog(platform::IDOK);
}
