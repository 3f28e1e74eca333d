#include "WorklistViewer/QualityControl/Actions/TargetPatient.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/Person.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextCase.h"

#include <algorithm>

namespace {

std::string GetValue(const DMDicomAttributesContainer& attributes, std::uint32_t tag) {
    const auto* const attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

} // namespace

// Studies of one patient ID that tell of different people are no place for anybody.
const TargetPatient::Attributes* TargetPatient::FindStudyOfOther(const Attributes& person) const {
    const auto isOfOther = [&](const Attributes& study) {
        return std::ranges::any_of(identityTags, [&](auto tag) {
            const auto known = GetValue(study, tag), wanted = GetValue(person, tag);
            return study.HasAttribute(tag) && known != wanted &&
                   !(tag == tag::PatientName && IsNameAsFarAsKept(platform::ToUpper(known), platform::ToUpper(wanted)));
        });
    };
    const auto found = std::ranges::find_if(studies, isOfOther);
    return found == studies.end() ? nullptr : &*found;
}

// "BRANDT^HELGA" comes to the studies of "Brandt^Helga" under the name that they have.
std::string TargetPatient::WriteName(const std::string& name) const {
    std::string similar = name;
    for (const auto& study : studies) {
        const auto known = GetValue(study, tag::PatientName);
        if (known == name)
            return name;
        if (similar == name && platform::ToUpper(known) == platform::ToUpper(name))
            similar = known;
    }
    return similar;
}

std::string TargetPatient::CollectValues(std::uint32_t tag) const {
    std::string collected;
    for (const auto& study : studies)
        collected = UniteValues(collected, GetValue(study, tag));
    return collected;
}

const TargetPatient::Attributes* TargetPatient::ChooseStudy(const Order& order) const {
    const auto rank = [&](const Attributes& study) {
        const auto uid = GetValue(study, tag::StudyInstanceUID);
        if (GetValue(study, tag::AccessionNumber) != order.accessionNumber)
            return 0;
        if (!order.foundStudy.empty() && uid == order.foundStudy)
            return 3;
        const bool isOfDay = GetValue(study, tag::StudyDate) == order.date;
        if (!order.ownStudy.empty() && uid == order.ownStudy && (isOfDay || !order.accessionNumber.empty()))
            return 2;
        return isOfDay && !order.accessionNumber.empty() ? 1 : 0;
    };
    const auto best = std::ranges::max_element(studies, {}, rank);
    if (best == studies.end() || rank(*best) == 0)
        return nullptr;
    if (GetValue(*best, tag::StudyInstanceUID).empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "No Study instance UID in the study.\n");
    return &*best;
}
