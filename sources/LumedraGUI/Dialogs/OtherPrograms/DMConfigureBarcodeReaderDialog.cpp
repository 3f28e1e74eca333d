#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureBarcodeReaderDialog.h"

#include "Platform/Dialogs/NumberEdit.h"

#include <QCheckBox>
#include <QLayout>
#include <QRadioButton>

namespace {

constexpr int patientIdButton = 5813, accessionNumberButton = 5783, workListServerButton = 5784;
constexpr int allButton = 5825, firstButton = 5826, firstEdit = 5654, lastButton = 5827, lastEdit = 5663;
constexpr int workListButton = 5816, imagesButton = 5814, relevantStudiesBox = 5570, dictationBox = 5573;

enum QueryType { patientId, accessionNumber, accessionNumberFromServer };

QueryType GetQueryType(const DMBarcodeReaderConfiguration& configuration) {
    if (configuration.queryWorklistServer)
        return accessionNumberFromServer;
    return configuration.queryTag == tag::AccessionNumber ? accessionNumber : patientId;
}

} // namespace

DMConfigureBarcodeReaderDialog::DMConfigureBarcodeReaderDialog(const DMBarcodeReaderConfiguration& edited,
                                                               QWidget* parent)
    : Dialog("Configure Barcode Reader", parent),
      configuration(edited),
      queryType(GetQueryType(edited)),
      barcodeUse(static_cast<int>(edited.barcodeUse)),
      viewer(edited.showWorkListViewer ? 0 : 1) {
    const int number =
        edited.numberOfCharacters > 0 ? edited.numberOfCharacters : DMBarcodeReaderConfiguration().numberOfCharacters;
    firstCharacters = lastCharacters = number;

    QWidget* const type =
        Group("The barcode is a", {New<QRadioButton>(patientIdButton, "&Patient ID"),
                                   New<QRadioButton>(accessionNumberButton, "&Accession Number"),
                                   New<QRadioButton>(workListServerButton, "Accession Number from &DMWLS"),
                                   Explanation("DMWLS: the modality worklist server tells whose number it is, and all "
                                               "studies of this patient are searched for.")});
    auto* const all = New<QRadioButton>(allButton, "&Use All");
    QLayout* const parts = Grid({
        {New<QRadioButton>(firstButton, "Use the &first"), New<platform::NumberEdit>(firstEdit), "characters",
         platform::Stretch()},
        {New<QRadioButton>(lastButton, "Use the &last"), New<platform::NumberEdit>(lastEdit), "characters",
         platform::Stretch()},
    });
    QWidget* const use = Group("Barcode Use", {all, parts});
    QWidget* const after = Group("After the query", {New<QRadioButton>(workListButton, "Show &Worklist Viewer"),
                                                     New<QRadioButton>(imagesButton, "Show &Image Viewer"),
                                                     New<QCheckBox>(relevantStudiesBox, "Show &relevant studies"),
                                                     New<QCheckBox>(dictationBox, "&Start Dictation")});
    SetContent(Column({type, use, after}));

    constexpr int longestCode = 64;
    BindChoice({patientIdButton, accessionNumberButton, workListServerButton}, queryType);
    BindChoice({allButton, firstButton, lastButton}, barcodeUse);
    Bind(firstEdit, firstCharacters, 1, longestCode);
    Bind(lastEdit, lastCharacters, 1, longestCode);
    BindChoice({workListButton, imagesButton}, viewer);
    Bind(relevantStudiesBox, configuration.showRelevantStudies);
    Bind(dictationBox, configuration.startupSpeech);
    WriteControls();
    for (const int button : {allButton, firstButton, lastButton})
        OnClick(button, [this] { EnableNumbers(); });
    EnableNumbers();
}

void DMConfigureBarcodeReaderDialog::EnableNumbers() {
    Enable({firstEdit}, Control<QRadioButton>(firstButton)->isChecked());
    Enable({lastEdit}, Control<QRadioButton>(lastButton)->isChecked());
}

DMBarcodeReaderConfiguration DMConfigureBarcodeReaderDialog::GetConfiguration() const {
    DMBarcodeReaderConfiguration edited = configuration;
    edited.showWorkListViewer = viewer == 0;
    edited.queryTag = queryType == patientId ? tag::PatientID : tag::AccessionNumber;
    edited.queryWorklistServer = queryType == accessionNumberFromServer;
    edited.barcodeUse = static_cast<BarcodeUse>(barcodeUse);
    edited.numberOfCharacters = edited.barcodeUse == BarcodeUse::FirstCharacters  ? firstCharacters
                                : edited.barcodeUse == BarcodeUse::LastCharacters ? lastCharacters
                                                                                  : 0;
    return edited;
}
