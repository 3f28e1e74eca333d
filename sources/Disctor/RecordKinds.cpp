#include "Disctor/RecordKinds.h"

#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcitem.h>
#include <dcmtk/dcmdata/dcuid.h>

namespace {

const std::vector<RecordKind>& GetRecordKinds() {
    static const std::vector<RecordKind> kinds = {
        {.type = ERT_Image,
         .sopClasses = {UID_RETIRED_DetachedPatientManagementSOPClass}, // and all of images
         .number = DCM_InstanceNumber,
         .isNumberInvented = true,
         .values = {DCM_InstanceNumber},
         .valuesIfPresent = {DCM_ImageType, DCM_ReferencedImageSequence}},
        {.type = ERT_Overlay,
         .sopClasses = {UID_RETIRED_StandaloneOverlayStorage},
         .number = DCM_RETIRED_OverlayNumber,
         .isNumberInvented = true,
         .values = {DCM_RETIRED_OverlayNumber}},
        {.type = ERT_ModalityLut,
         .sopClasses = {UID_RETIRED_StandaloneModalityLUTStorage},
         .number = DCM_RETIRED_LUTNumber,
         .isNumberInvented = true,
         .values = {DCM_RETIRED_LUTNumber}},
        {.type = ERT_VoiLut,
         .sopClasses = {UID_RETIRED_StandaloneVOILUTStorage},
         .number = DCM_RETIRED_LUTNumber,
         .isNumberInvented = true,
         .values = {DCM_RETIRED_LUTNumber}},
        {.type = ERT_Curve,
         .sopClasses = {UID_RETIRED_StandaloneCurveStorage, "1.2.840.10008.5.1.4.1.1.129"},
         .number = DCM_RETIRED_CurveNumber,
         .isNumberInvented = true,
         .values = {DCM_RETIRED_CurveNumber}},
        {.type = ERT_SRDocument,
         .sopClasses = {UID_BasicTextSRStorage, UID_EnhancedSRStorage, UID_ComprehensiveSRStorage,
                        UID_Comprehensive3DSRStorage, UID_ProcedureLogStorage, UID_MammographyCADSRStorage,
                        UID_ChestCADSRStorage, UID_ColonCADSRStorage, UID_XRayRadiationDoseSRStorage,
                        UID_EnhancedXRayRadiationDoseSRStorage, UID_RadiopharmaceuticalRadiationDoseSRStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_CompletionFlag, DCM_VerificationFlag, DCM_ContentDate, DCM_ContentTime},
         .valuesIfPresent = {DCM_ConceptNameCodeSequence},
         .required = {DCM_InstanceNumber, DCM_CompletionFlag, DCM_VerificationFlag, DCM_ContentDate, DCM_ContentTime,
                      DCM_ConceptNameCodeSequence}},
        {.type = ERT_Presentation,
         .sopClasses = {UID_GrayscaleSoftcopyPresentationStateStorage, UID_ColorSoftcopyPresentationStateStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_ContentLabel, DCM_ContentDescription, DCM_PresentationCreationDate,
                    DCM_PresentationCreationTime, DCM_ContentCreatorName},
         .valuesIfPresent = {DCM_ReferencedSeriesSequence},
         .required = {DCM_InstanceNumber, DCM_ContentLabel, DCM_PresentationCreationDate, DCM_PresentationCreationTime,
                      DCM_ReferencedSeriesSequence}},
        {.type = ERT_Waveform,
         .sopClasses = {UID_TwelveLeadECGWaveformStorage, UID_GeneralECGWaveformStorage,
                        UID_AmbulatoryECGWaveformStorage, UID_HemodynamicWaveformStorage,
                        UID_CardiacElectrophysiologyWaveformStorage, UID_BasicVoiceAudioWaveformStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_ContentDate, DCM_ContentTime},
         .required = {DCM_InstanceNumber, DCM_ContentDate, DCM_ContentTime}},
        {.type = ERT_RTDose,
         .sopClasses = {UID_RTDoseStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = true,
         .values = {DCM_InstanceNumber, DCM_DoseSummationType},
         .valuesIfPresent = {DCM_DoseComment, DCM_IconImageSequence},
         .required = {DCM_DoseSummationType}},
        {.type = ERT_RTStructureSet,
         .sopClasses = {UID_RTStructureSetStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = true,
         .values = {DCM_InstanceNumber, DCM_StructureSetLabel, DCM_StructureSetDate, DCM_StructureSetTime},
         .required = {DCM_StructureSetLabel}},
        {.type = ERT_RTPlan,
         .sopClasses = {UID_RTPlanStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = true,
         .values = {DCM_InstanceNumber, DCM_RTPlanLabel, DCM_RTPlanDate, DCM_RTPlanTime},
         .required = {DCM_RTPlanLabel}},
        {.type = ERT_RTTreatRecord,
         .sopClasses = {UID_RTBeamsTreatmentRecordStorage, UID_RTBrachyTreatmentRecordStorage,
                        UID_RTTreatmentSummaryRecordStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_TreatmentDate, DCM_TreatmentTime},
         .required = {DCM_InstanceNumber}},
        {.type = ERT_StoredPrint,
         .sopClasses = {UID_RETIRED_StoredPrintStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = true,
         .values = {DCM_InstanceNumber},
         .valuesIfPresent = {DCM_IconImageSequence}},
        {.type = ERT_KeyObjectDoc,
         .sopClasses = {UID_KeyObjectSelectionDocumentStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_ContentDate, DCM_ContentTime},
         .valuesIfPresent = {DCM_ConceptNameCodeSequence},
         .required = {DCM_InstanceNumber, DCM_ContentDate, DCM_ContentTime}},
        {.type = ERT_EncapDoc,
         .sopClasses = {UID_EncapsulatedPDFStorage},
         .number = DCM_InstanceNumber,
         .isNumberInvented = false,
         .values = {DCM_InstanceNumber, DCM_ContentDate, DCM_ContentTime, DCM_DocumentTitle,
                    DCM_ConceptNameCodeSequence, DCM_MIMETypeOfEncapsulatedDocument},
         .required = {DCM_InstanceNumber, DCM_MIMETypeOfEncapsulatedDocument}},
    };
    return kinds;
}

} // namespace

const RecordKind* FindRecordKind(const std::string& sopClassUid) {
    const std::vector<RecordKind>& kinds = GetRecordKinds();
    for (const RecordKind& kind : kinds)
        if (std::ranges::find(kind.sopClasses, sopClassUid) != kind.sopClasses.end())
            return &kind;
    return dcmIsImageStorageSOPClassUID(sopClassUid.c_str()) ? &kinds.front() : nullptr;
}

bool HasValue(DcmItem& item, const DcmTagKey& tag) {
    return item.tagExistsWithValue(tag);
}

std::string ValueOf(DcmItem& item, const DcmTagKey& tag) {
    OFString value;
    item.findAndGetOFStringArray(tag, value);
    return value.c_str();
}
