#include "archive/Services/Services.h"

#include "DicomDataModel/DataSets/UidRoot.h"

#include <dcmtk/dcmdata/dctk.h>

namespace archive {

namespace {

// The storage classes are many; the table names them all by this word.
const std::string anyStorageClass = "storage";

std::string PrivateClass(int number) {
    return UidRoot + (".10001.2000." + std::to_string(number));
}

const std::vector<Service>& Services() {
    static const std::vector<Service> services = {
        {"echo", UID_VerificationSOPClass, DIMSE_C_ECHO_RQ, {}, Echo},
        {"find", UID_FINDStudyRootQueryRetrieveInformationModel, DIMSE_C_FIND_RQ, {}, FindObjects},
        {"find", UID_FINDPatientRootQueryRetrieveInformationModel, DIMSE_C_FIND_RQ, {}, FindObjects},
        {"find", PrivateClass(5), DIMSE_C_FIND_RQ, {}, FindObjects},
        {"worklist", UID_FINDModalityWorklistInformationModel, DIMSE_C_FIND_RQ, {}, FindWorklistEntries},
        {"move", UID_MOVEStudyRootQueryRetrieveInformationModel, DIMSE_C_MOVE_RQ, {}, MoveObjects},
        {"move", UID_MOVEPatientRootQueryRetrieveInformationModel, DIMSE_C_MOVE_RQ, {}, MoveObjects},
        {"store", anyStorageClass, DIMSE_C_STORE_RQ, {}, StoreObject},
        {"image", PrivateClass(16), DIMSE_N_ACTION_RQ, {0}, GetImage},
        {"annotate", PrivateClass(7), DIMSE_N_SET_RQ, {}, SetImageAttributes},
        {"set", PrivateClass(11), DIMSE_N_ACTION_RQ, {0}, SetAttributes},
        {"delete", PrivateClass(11), DIMSE_N_ACTION_RQ, {1}, DeleteImage},
        {"login", PrivateClass(13), DIMSE_N_ACTION_RQ, {1}, LogIn},
        {"policy", PrivateClass(13), DIMSE_N_ACTION_RQ, {3}, AnswerPolicy},
        {"modify", PrivateClass(8), DIMSE_N_ACTION_RQ, {0, 7, 8, 9}, StartChange},
        {"progress", PrivateClass(8), DIMSE_N_ACTION_RQ, {3}, AnswerProgress},
    };
    return services;
}

} // namespace

bool Service::CarriesImages() const {
    return command == DIMSE_C_STORE_RQ || carryOut == GetImage;
}

std::vector<const Service*> ServicesOf(const std::string& abstractSyntax) {
    const auto& wanted = dcmIsaStorageSOPClassUID(abstractSyntax.c_str(), ESSC_All) ? anyStorageClass : abstractSyntax;
    std::vector<const Service*> offered;
    for (const auto& service : Services())
        if (service.abstractSyntax == wanted)
            offered.push_back(&service);
    return offered;
}

bool IsServiceName(const std::string& name) {
    return std::ranges::any_of(Services(), [&](const Service& service) { return service.name == name; });
}

} // namespace archive
