#include "DicomDataModel/Network/DicomOutput.h"

#include "DicomDataModel/Network/DicomIdentity.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcmetinf.h>
#include <dcmtk/dcmdata/dcostrmf.h>
#include <dcmtk/dcmdata/dcuid.h>
#include <dcmtk/dcmdata/dcwcache.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

namespace {

std::string GetUid(DcmDataset& dataset, const DcmTagKey& tag, const std::string& substitute) {
    const char* uid = nullptr;
    dataset.findAndGetString(tag, uid);
    return uid ? uid : substitute;
}

// What the system says about the last failed call.
OFCondition SystemError() {
    return OFCondition(0, static_cast<unsigned short>(errno), OF_error, std::strerror(errno));
}

OFCondition WriteMetaHeader(DcmOutputStream& stream, DcmDataset& dataset, E_TransferSyntax transferSyntax) {
    constexpr Uint8 version[] = {0, 1};
    DcmMetaInfo header;
    header.putAndInsertUint8Array(DCM_FileMetaInformationVersion, version, sizeof version);
    for (const auto& [tag, value] : {
             std::pair(DCM_MediaStorageSOPClassUID, GetUid(dataset, DCM_SOPClassUID, UID_PrivateGenericFileSOPClass)),
             std::pair(DCM_MediaStorageSOPInstanceUID, GetUid(dataset, DCM_SOPInstanceUID, GenerateUid())),
             std::pair(DCM_TransferSyntaxUID, std::string(DcmXfer(transferSyntax).getXferID())),
             std::pair(DCM_ImplementationClassUID, implementationClassUid),
             std::pair(DCM_ImplementationVersionName, std::string(implementationVersionName)),
         })
        header.putAndInsertString(tag, value.c_str());
    header.computeGroupLengthAndPadding(EGL_withGL, EPD_noChange, EXS_LittleEndianExplicit, EET_ExplicitLength);
    header.transferInit();
    const OFCondition condition = header.write(stream, EXS_LittleEndianExplicit, EET_ExplicitLength, nullptr);
    header.transferEnd();
    return condition;
}

} // namespace

OFCondition WriteDicomFile(DcmDataset& dataset, const std::string& path, E_TransferSyntax transferSyntax) {
    // Long values may still lie in the very file that is about to be replaced.
    if (const OFCondition loaded = dataset.loadAllDataIntoMemory(); loaded.bad())
        return loaded;
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    if (!file)
        return SystemError();
    DcmOutputFileStream stream(file); // closes it
    OFCondition condition = WriteMetaHeader(stream, dataset, transferSyntax);
    if (condition.good()) {
        DcmWriteCache cache;
        dataset.transferInit();
        condition = dataset.write(stream, transferSyntax, EET_UndefinedLength, &cache, EGL_recalcGL, EPD_noChange);
        dataset.transferEnd();
    }
    return condition.good() && std::fflush(file) != 0 ? SystemError() : condition;
}
