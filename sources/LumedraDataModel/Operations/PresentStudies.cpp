#include "LumedraDataModel/Operations/PresentStudies.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/FormerPatients.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/ExaminationRecord.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include <map>
#include <set>

namespace {

std::string GetUid(const DMDicomTreeElement& element) {
    return element
        .GetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(element.GetLevel()), Relatives::None, ValueForm::Stored)
        .value_or("");
}

std::unique_ptr<DMDicomTreeElement> CopyPatient(const DMDicomTreeElement& listed) {
    auto patient = std::make_unique<DMDicomTreeElement>(level::Patient);
    patient->SetCharacterSet("");
    patient->ReadTextsAnew(listed.FindMissingCharacterSet()); // for the answers
    for (const auto& [tag, attribute] : listed.GetAttributes())
        patient->SetAttribute(attribute);
    return patient;
}

bool IsWhollySelected(const DMDicomTreeElement& element) {
    return element.IsSelected() &&
           std::ranges::all_of(element.GetChildren(), [](const auto& child) { return IsWhollySelected(*child); });
}

bool IsListedEnough() {
    return platform::ShowMessageBox({.text = "The archive does not tell whether more images have come since this study "
                                             "was listed.\n\nGo on with those that are listed?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .defaultIsNo = true}) == platform::IDYES;
}

} // namespace

// Nobody is told when the archive does not answer.
class PresentStudies::Answers : public DMDicomObserver {
public:
    explicit Answers(PresentStudies& studies) : studies(&studies) {}

private:
    void OnResult(DMDicomTreeElement*) override {}
    void OnError(const DMException&, DMDicomTreeElement*) override {}
    void ProgressStart() override {}
    void ProgressStep() override {}
    void ProgressEnd() override {}
    void SetIdle() override {
        DMDicomObserver::SetIdle();
        platform::PostToUserInterfaceThread([studies = studies] {
            if (const auto* const present = studies.Get(); present && present->onEnd)
                present->onEnd();
        });
    }

    const platform::WeakPointer<PresentStudies> studies;
};

PresentStudies::PresentStudies(DMLumedraDoc& document, Take take, std::function<void()> onEnd)
    : document(document), take(std::move(take)), onEnd(std::move(onEnd)), answers(std::make_shared<Answers>(*this)) {
    const DMWorkList& workList = document.GetWorkList();
    if (!FindSharedArchive(document) || !workList.HasSelectedPatient())
        return;
    patient = CopyPatient(*workList.GetSelectedPatient());
    for (auto* const listed : workList.GetSelectedPatient()->GetSelectedChildren()) {
        auto present = std::make_unique<DMDicomTreeElement>(level::Study);
        present->SetAttributeValue(tag::StudyInstanceUID, GetUid(*listed));
        studies.push_back({listed, present.get()});
        patient->AddChild(std::move(present));
    }
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    DMPACSWorkflowProxy::FindPresentStudies(
        *patient, answers,
        {profile.GetArchiveLocation(), &profile.GetQueryFilter(), DMSelectionFilter(), profile.ShowsQueryResultsOnly()},
        [studies = platform::WeakPointer(this)](const auto& present) {
            if (auto* const known = studies.Get())
                known->OnKnown(present);
        });
}

PresentStudies::~PresentStudies() = default;

void PresentStudies::OnKnown(const DMDicomTreeElement& present) {
    const auto study = std::ranges::find(studies, &present, &Study::present);
    study->isKnown = true;
    auto* const listed = study->listed.Get();
    if (!listed)
        return;
    listed->SetOtherPatients(present.GetOtherPatients());
    if (take)
        take(*listed, *study->present);
}

bool PresentStudies::IsAsking() const {
    return answers->IsPending();
}

bool PresentStudies::AreKnown() const {
    return std::ranges::all_of(studies, &Study::isKnown);
}

bool PresentStudies::AreStillSelected() const {
    std::vector<DMDicomTreeElement*> listed;
    std::ranges::transform(studies, std::back_inserter(listed), [](const Study& study) { return study.listed.Get(); });
    return listed == document.GetWorkList().GetSelectedStudies();
}

void PresentStudies::AddNewElements(DMDicomTreeElement& listed, const DMDicomTreeElement& present,
                                    std::vector<NewElement>& found) {
    std::map<std::string, DMDicomTreeElement*> known;
    for (const auto& child : listed.GetChildren())
        known.emplace(GetUid(*child), child.get());
    const bool isWholeWanted = IsWhollySelected(listed);
    for (const auto& child : present.GetChildren()) {
        const auto same = known.find(GetUid(*child));
        const bool isEmpty = child->GetLevel() == level::Series && child->GetChildren().empty();
        if (same != known.end())
            AddNewElements(*same->second, *child, found);
        else if (isWholeWanted && !isEmpty)
            found.push_back({&listed, child.get()});
    }
}

std::vector<PresentStudies::NewElement> PresentStudies::FindNewElements() const {
    std::vector<NewElement> found;
    if (document.GetWorkList().IsFromOrder())
        return found;
    for (const Study& study : studies)
        if (auto* const listed = study.listed.Get(); listed && study.isKnown && !study.isLeftAsListed)
            AddNewElements(*listed, *study.present, found);
    return found;
}

PresentStudies::News PresentStudies::CountNews() const {
    News news;
    for (const auto& [parent, element] : FindNewElements()) {
        const auto& series = element->GetLevel() == level::Series ? *element : *parent;
        const auto images = element->GetDescendants(level::Image);
        if (HasModality(series, {"KO", "SR"}))
            news.reports += static_cast<std::size_t>(std::ranges::count_if(images, [](const auto* report) {
                return !IsExaminationRecord(dynamic_cast<const DMImage&>(*report));
            }));
        else if (!HasModality(series, {"PR"}))
            news.images += images.size();
    }
    return news;
}

void PresentStudies::ListNewImages() {
    const auto elements = FindNewElements();
    if (elements.empty())
        return;
    for (const auto& [parent, element] : elements) {
        parent->AddChild(element->GetParent()->ReleaseChild(*element));
        element->SetSelected(true, false, true);
        if (parent->HasAttribute(tag::NumberOfSeriesRelatedInstances))
            parent->SetAttributeValue(tag::NumberOfSeriesRelatedInstances,
                                      std::to_string(parent->GetChildren().size()));
    }
    document.GetHanging().FollowSelection();
    DMDicomHint hint(level::Study);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

void PresentStudies::LeaveAsListed(const DMDicomTreeElement& study) {
    for (Study& each : studies)
        each.isLeftAsListed |= each.listed.Get() == &study;
}

std::vector<const DMDicomTreeElement*> PresentStudies::FindMovedImages() const {
    const auto getPatientId = [](const DMDicomTreeElement& study) {
        return study.GetAttributeValue(tag::PatientID, Relatives::Ancestors, ValueForm::Stored).value_or("");
    };
    std::vector<const DMDicomTreeElement*> moved;
    for (const Study& study : studies) {
        auto* const listed = study.listed.Get();
        if (!listed || !study.isKnown)
            continue;
        std::set<std::string> present;
        if (getPatientId(*study.present) == getPatientId(*listed))
            for (const auto* const image : study.present->GetDescendants(level::Image))
                present.insert(GetUid(*image));
        std::ranges::copy_if(GetOpenImages(*listed), std::back_inserter(moved),
                             [&](const auto* image) { return !present.contains(GetUid(*image)); });
    }
    return moved;
}

bool IsWantedWhole(const DMDicomTreeElement& study) {
    const auto* const workList = dynamic_cast<const DMWorkList*>(study.GetAncestor(level::WorkList));
    return workList && !workList->IsFromOrder() && IsWhollySelected(study);
}

bool ListNewImages(DMLumedraDoc& document, PresentStudies::Take take) {
    PresentStudies studies(document, std::move(take));
    if (!platform::LetUserWait(
            {.isOver = [&] { return !studies.IsAsking(); }, .getText = [] { return "Looking for new images..."; }}))
        return false;
    if (!studies.AreKnown() && !document.GetWorkList().IsFromOrder() && !IsListedEnough())
        return false;
    studies.ListNewImages();
    return true;
}
