#include "Reporting/DMDicomStructuredReport.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"

#include <QString>
#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmsr/dsrdoctr.h>

#include <sstream>
#include <vector>

namespace {

std::unique_ptr<DcmDataset> Copy(const DMDataset& dataset) {
    if (!dataset.GetDcmDataset())
        throw DMException(DMDicomErrorCode::NO_DATASET, "Empty Structured Report");
    return std::make_unique<DcmDataset>(*dataset.GetDcmDataset());
}

std::string GetValue(const DMDataset& dataset, std::uint32_t tag) {
    std::string value;
    dataset.FindString(tag, value);
    return value;
}

std::string Escape(const std::string& text) {
    OFString markup;
    OFStandard::convertToMarkupString(text.c_str(), markup, OFFalse, OFStandard::MM_HTML, OFTrue);
    return markup.c_str();
}

using Reader = const OFString& (*)(const OFString&, OFString&);

// Of a date, time or name
std::string MakeReadable(const DMDataset& dataset, std::uint32_t tag, Reader read) {
    OFString text;
    read(GetValue(dataset, tag).c_str(), text);
    return Escape(text.c_str());
}

std::string Join(const std::vector<std::string>& parts, const std::string& separator) {
    std::string text;
    for (const std::string& part : parts)
        if (!part.empty())
            text += (text.empty() ? "" : separator) + part;
    return text;
}

// The toolkit writes some values into its page as they are. So it gets other characters in place of those that could be
// markup there.
constexpr char16_t markup[] = {u'<', u'>', u'&', u'"'};
constexpr char16_t standIns = 0xE000; // Unicode leaves them to each program

void HideMarkup(DcmDataset& values) {
    for (DcmStack position; values.nextObject(position, OFTrue).good();) {
        auto* const element = dynamic_cast<DcmByteString*>(position.top());
        OFString stored;
        if (!element || element->getOFStringArray(stored).bad())
            continue;
        QString value = QString::fromUtf8(stored.data(), static_cast<qsizetype>(stored.size()));
        for (const char16_t character : markup)
            value.replace(QChar(character), QChar(standIns + character));
        element->putOFStringArray(value.toUtf8().constData());
    }
}

std::string RestoreMarkup(const std::string& page) {
    QString text = QString::fromStdString(page);
    for (const char16_t character : markup)
        text.replace(QChar(standIns + character), QString(QChar(character)).toHtmlEscaped());
    return text.toStdString();
}

std::string MakeRow(unsigned label, const std::string& value) {
    return "<tr>\n<td><b>" + platform::LoadString(label) + "</b></td>\n<td>" + value + "</td>\n</tr>\n";
}

} // namespace

DMDicomStructuredReport::DMDicomStructuredReport(const DMDataset& dataset) : report(Copy(dataset)) {
    report.SetValue(tag::SpecificCharacterSet, "ISO_IR 192");
    Check();
}

void DMDicomStructuredReport::Check() const {
    const std::string sopClass = GetValue(report, tag::SOPClassUID);
    if (!sopClass.empty() && DSRTypes::sopClassUIDToDocumentType(sopClass.c_str()) == DSRTypes::DT_invalid)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "SOP Class UID does not match one of the known SR document classes");
    const std::string modality = GetValue(report, tag::Modality);
    if (!modality.empty() && modality != "SR")
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Modality does not match 'SR' for structured reporting");
}

std::string DMDicomStructuredReport::RenderHtml() const {
    const std::string name = Escape(FormatPersonName(GetValue(report, tag::PatientName))); // in all its writings
    const std::string patient =
        Join({name, GetText(tag::PatientID), GetText(tag::AccessionNumber), GetDate(tag::StudyDate)}, "&nbsp;&nbsp;");
    return "<html><head><style>a { color: silver; text-decoration: none }</style></head>\n"
           "<body style=\"background: black; color: white\">\n"
           "<center><b>" +
           platform::LoadString(18039) + "</b></center><br>\n" + patient + "<br>\n<hr>\n" + RenderTable() +
           "<br>\n<hr>\n" + RenderContent() + "</body></html>";
}

std::string DMDicomStructuredReport::RenderTable() const {
    std::string rows;
    const auto add = [&](unsigned label, const std::string& value) { rows += MakeRow(label, value); };
    const auto addIfKnown = [&](unsigned label, const std::string& value) {
        if (!value.empty())
            add(label, value);
    };
    const std::string completion = GetText(tag::CompletionFlag);
    const std::string verification = GetText(tag::VerificationFlag);
    addIfKnown(18032, DescribePatient());
    add(18044, GetText(tag::StudyDescription));
    add(18018, GetText(tag::AccessionNumber));
    addIfKnown(18027, GetText(tag::Manufacturer));
    add(18020, completion.empty() ? "PARTIAL" : completion);
    addIfKnown(18021, GetText(tag::CompletionFlagDescription));
    add(18045, verification.empty() ? "UNVERIFIED" : verification);

    DMDataset observer;
    for (std::size_t index = 0;
         report.GetSequenceItem(tag::VerifyingObserverSequence, index, observer) == DMBasicErrorCode::SUCCESS; ++index)
        if (!GetValue(observer, tag::VerificationDateTime).empty())
            add(18046, Join({MakeReadable(observer, tag::VerificationDateTime, DSRTypes::dicomToReadableDateTime),
                             MakeReadable(observer, tag::VerifyingObserverName, DSRTypes::dicomToReadablePersonName),
                             Escape(GetValue(observer, tag::VerifyingOrganization))},
                            ", "));

    addIfKnown(18000, GetDateTime(tag::ContentDate, tag::ContentTime));
    addIfKnown(18043, GetDateTime(tag::StudyDate, tag::StudyTime));
    add(18036, GetName(tag::ReferringPhysicianName));

    DMDataset author;
    report.GetSequenceItem(tag::VerifyingObserverSequence, 0, author);
    const std::string creation = MakeReadable(author, tag::ObservationDateTime, DSRTypes::dicomToReadableDateTime);
    add(18038, creation.empty() ? GetDateTime(tag::ContentDate, tag::ContentTime) : creation);
    add(18037, MakeReadable(author, tag::VerifyingObserverName, DSRTypes::dicomToReadablePersonName));
    return "<table cellspacing=\"4\">\n" + rows + "</table>\n";
}

// The toolkit goes on past what it does not understand.
std::string DMDicomStructuredReport::RenderContent() const {
    const std::string sopClass = GetValue(report, tag::SOPClassUID);
    DSRDocumentTree tree(sopClass.empty() ? DSRTypes::DT_BasicTextSR
                                          : DSRTypes::sopClassUIDToDocumentType(sopClass.c_str()));
    const std::size_t flags = DSRTypes::RF_acceptUnknownRelationshipType | DSRTypes::RF_ignoreContentItemErrors;
    DcmDataset values(*report.GetDcmDataset());
    HideMarkup(values);
    ThrowDicomConditionError(tree.read(values, tree.getDocumentType(), flags), "Bad Structure Report Document");
    std::ostringstream content;
    std::ostringstream annex;
    ThrowDicomConditionError(tree.renderHTML(content, annex, 0), "Bad Structure Report Document");
    return RestoreMarkup(annex.str().empty() ? content.str() : content.str() + "<h1>Annex</h1>\n" + annex.str());
}

std::string DMDicomStructuredReport::GetText(std::uint32_t tag) const {
    return Escape(GetValue(report, tag));
}

std::string DMDicomStructuredReport::GetName(std::uint32_t tag) const {
    const std::string latin = MakeReadable(report, tag, DSRTypes::dicomToReadablePersonName);
    return latin.empty() ? Escape(FormatPersonName(GetValue(report, tag))) : latin;
}

std::string DMDicomStructuredReport::GetDate(std::uint32_t tag) const {
    return MakeReadable(report, tag, DSRTypes::dicomToReadableDate);
}

std::string DMDicomStructuredReport::GetDateTime(std::uint32_t dateTag, std::uint32_t timeTag) const {
    return Join({GetDate(dateTag), MakeReadable(report, timeTag, DSRTypes::dicomToReadableTime)}, ", ");
}

std::string DMDicomStructuredReport::DescribePatient() const {
    constexpr std::pair<std::string_view, unsigned> sexes[] = {{"M", 18026}, {"F", 18023}, {"O", 18028}};
    std::string sex = GetText(tag::PatientSex);
    for (const auto& [code, name] : sexes)
        if (sex == code)
            sex = platform::LoadString(name);
    const std::string birthDate = GetDate(tag::PatientBirthDate);
    const std::string id = GetText(tag::PatientID);
    const std::string details = Join({sex, birthDate.empty() ? "" : "*" + birthDate, id.empty() ? "" : "#" + id}, ", ");
    const std::string name = GetName(tag::PatientName);
    return name.empty() || details.empty() ? name : name + " (" + details + ")";
}
