#include "DicomDataModel/DataSets/DMDicomDictionary.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "Platform/Texts/StringTable.h"

#include <dcmtk/dcmdata/dcdicent.h>
#include <dcmtk/dcmdata/dcdict.h>
#include <dcmtk/dcmdata/dcobject.h>
#include <dcmtk/dcmdata/dctag.h>

#include <optional>

namespace {

using VR = DMValueRepresentation;

struct Representation {
    VR code;
    DcmEVR toolkit;
    bool isString;
    bool isNumeric;
};

// In the order of their codes.
constexpr Representation representations[] = {
    {VR::CS, EVR_CS, true, false}, {VR::DA, EVR_DA, true, false}, {VR::DT, EVR_DT, true, false},
    {VR::DS, EVR_DS, true, true},  {VR::IS, EVR_IS, true, true},  {VR::LO, EVR_LO, true, false},
    {VR::LT, EVR_LT, true, false}, {VR::UT, EVR_UT, true, false}, {VR::PN, EVR_PN, true, false},
    {VR::SH, EVR_SH, true, false}, {VR::SL, EVR_SL, false, true}, {VR::SS, EVR_SS, false, true},
    {VR::ST, EVR_ST, true, false}, {VR::TM, EVR_TM, true, false}, {VR::UI, EVR_UI, true, false},
    {VR::UL, EVR_UL, false, true}, {VR::US, EVR_US, false, true}, {VR::SQ, EVR_SQ, false, false},
    {VR::AS, EVR_AS, true, false}, {VR::AE, EVR_AE, true, false}, {VR::FL, EVR_FL, false, true},
    {VR::FD, EVR_FD, false, true},
};

const Representation& Find(VR code) {
    return representations[static_cast<std::size_t>(code)];
}

struct PrivateTag {
    std::uint32_t tag;
    VR representation;
    unsigned nameId;
};

constexpr PrivateTag privateTags[] = {
    {tag::PrivateCreator2E15, VR::LO, 18011},
    {tag::MaximumNumberOfMatches, VR::US, 18007},
    {tag::Diagnosed, VR::ST, 3114},
    {tag::StudyType, VR::ST, 3251},
    {tag::GraphAttribute, VR::ST, 3134},
    {tag::Transforms, VR::ST, 3250},
    {tag::PixPm, VR::ST, 3188},
    {tag::DiskNumber, VR::US, 3116},
    {tag::FileName, VR::ST, 3130},
    {tag::Archived, VR::ST, 3094},
    {tag::FeedbackSequence, VR::SQ, 3129},
    {tag::FeedbackItemName, VR::CS, 3127},
    {tag::FeedbackItemDescription, VR::LT, 3126},
    {tag::FeedbackItemValue, VR::US, 3128},
    {tag::ActionParameter1, VR::LT, 3210},
    {tag::ActionParameter2, VR::LT, 3211},
    {tag::PrivateCreator2E17, VR::LO, 18012},
    {tag::ReceptionDate, VR::DA, 3195},
    {tag::ReceptionTime, VR::TM, 3196},
    {tag::ImagePlane, VR::CS, 3141},
    {tag::ObservationDateTime, VR::DT, 18010}, // of the standard, but newer than some dictionaries
};

// Runs before main, so that no data set is ever read without these. The toolkit, a shared library, is ready by then.
const bool toolkitIsPrepared = [] {
    // Values stay as they were sent: the toolkit would take blanks out of UIDs, which then match nothing any more.
    dcmEnableAutomaticInputDataCorrection.set(OFFalse);
    // Known mistakes of some scanners that would otherwise make their files unreadable.
    dcmReplaceWrongDelimitationItem.set(OFTrue);
    dcmConvertVOILUTSequenceOWtoSQ.set(OFTrue);
    for (const auto& [tag, representation, nameId] : privateTags)
        DMDicomDictionary::AddDicomTag(tag, representation, platform::LoadString(nameId));
    return true;
}();

DcmTagKey KeyOf(std::uint32_t tag) {
    return DcmTagKey(static_cast<Uint16>(tag >> 16), static_cast<Uint16>(tag));
}

} // namespace

bool IsStringRepresentation(VR representation) {
    return Find(representation).isString;
}

bool IsNumericRepresentation(VR representation) {
    return Find(representation).isNumeric;
}

void DMDicomDictionary::AddDicomTag(std::uint32_t tag, VR representation, const std::string& name) {
    const DcmTagKey key = KeyOf(tag);
    auto& dictionary = dcmDataDict.wrlock();
    if (!dictionary.findEntry(key, nullptr))
        dictionary.addEntry(new DcmDictEntry(key.getGroup(), key.getElement(), DcmVR(Find(representation).toolkit),
                                             name.c_str(), 1, 1, "VELTO", OFTrue, nullptr));
    dcmDataDict.wrunlock();
}

std::optional<VR> DMDicomDictionary::FindValueRepresentation(std::uint32_t tag) {
    const auto* entry = dcmDataDict.rdlock().findEntry(KeyOf(tag), nullptr);
    const DcmEVR toolkit = entry ? entry->getEVR() : EVR_UNKNOWN;
    dcmDataDict.rdunlock();
    const auto* found = std::ranges::find(representations, toolkit, &Representation::toolkit);
    return found == std::end(representations) ? std::nullopt : std::optional(found->code);
}

VR DMDicomDictionary::GetValueRepresentation(std::uint32_t tag) {
    const auto representation = FindValueRepresentation(tag);
    if (!representation)
        ThrowDMException(DMDicomErrorCode::TAG_ERROR, "DMDicomDictionary::GetValueRepresentation", tag);
    return *representation;
}

std::string DMDicomDictionary::GetTagName(std::uint32_t tag) {
    return DcmTag(KeyOf(tag)).getTagName();
}
