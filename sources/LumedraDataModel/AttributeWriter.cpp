#include "LumedraDataModel/AttributeWriter.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/DMLumedraDocObserver.h"
#include "LumedraDataModel/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/DMPACSProfile.h"
#include "LumedraInfrastructure/DMException.h"
#include "LumedraInfrastructure/DMRegistryRecord.h"
#include "Platform/HandlerGuard.h"
#include "Platform/UserWait.h"
#include "StudyDataModel/DMPACSMetaModel.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

using namespace std::chrono_literals;

namespace {

constexpr const char* promisesKey = "Promised Changes";

std::string GetAttributeName(std::uint32_t tag) {
    switch (tag) {
    case tag::GraphAttribute:
        return "annotations";
    case tag::Transforms:
        return "orientation";
    case tag::PixPm:
        return "calibration";
    default:
        return DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("a value");
    }
}

// "Doe, John, study of 2024-05-17: annotations (archive Local)"
std::string Describe(const DMDicomTreeElement& element, std::uint32_t tag, const DMArchiveLocation& location) {
    const auto date = element.GetAttributeValue(tag::StudyDate, Relatives::Ancestors).value_or("");
    return element.GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or("") +
           (date.empty() ? "" : ", study of " + date) + ": " + GetAttributeName(tag) + " (archive " +
           location.GetName() + ")";
}

// How the archive finds the element.
std::unique_ptr<DMDicomTreeElement> CopyKey(const DMDicomTreeElement& element) {
    auto copy = std::make_unique<DMDicomTreeElement>(element.GetLevel());
    for (const auto* relative = &element; relative && relative->GetLevel() < level::WorkList;
         relative = relative->GetParent())
        if (const auto* const key = relative->FindAttribute(DMPACSMetaModel::GetUniqueKeyTag(relative->GetLevel())))
            copy->SetAttribute(*key);
    return copy;
}

} // namespace

// An element that has got a value before the archive has it
struct AttributeWriter::RestoredElement {
    platform::WeakPointer<DMDicomTreeElement> element;
    std::optional<DMDicomAttribute> former; // as the archive has told it
};

struct AttributeWriter::Value {
    platform::WeakPointer<DMDicomTreeElement> element;
    std::unique_ptr<DMDicomTreeElement> key;
    DMDicomAttribute attribute;
    Merge merge;
    DMArchiveLocation location;
    std::string description;
    std::vector<Done> done = {}; // here and below, also of older values that this one has replaced
    std::vector<RestoredElement> restored = {};
    bool isPromised = false; // the user has been told that it will be stored later

    bool IsFor(const DMDicomTreeElement& other, const DMArchiveLocation& otherLocation) const {
        const auto keyTag = DMPACSMetaModel::GetUniqueKeyTag(key->GetLevel());
        return key->GetLevel() == other.GetLevel() &&
               key->GetAttributeValue(keyTag) == other.GetAttributeValue(keyTag) &&
               location.GetConnectionString() == otherLocation.GetConnectionString();
    }
    bool HasSameTarget(const Value& other) const {
        return attribute.HasTag(other.attribute.GetTag()) && IsFor(*other.key, other.location);
    }
    void Replace(const Value& older) {
        done.insert(done.begin(), older.done.begin(), older.done.end());
        restored.insert(restored.begin(), older.restored.begin(), older.restored.end());
        isPromised |= older.isPromised;
    }
    void Restore(DMDicomTreeElement& target) {
        const bool isKnown =
            std::ranges::any_of(restored, [&](const RestoredElement& known) { return known.element.Get() == &target; });
        if (!isKnown) {
            const auto* const former = target.FindAttribute(attribute.GetTag());
            restored.push_back({&target, former ? std::optional(*former) : std::nullopt});
        }
        target.SetAttribute(attribute);
    }
    void TakeBack() const {
        for (const auto& [reference, former] : restored)
            if (auto* const target = reference.Get(); target && former)
                target->SetAttribute(*former);
            else if (target)
                target->RemoveAttribute(attribute.GetTag());
    }
};

// The first value on its way.
class AttributeWriter::Request : public DMLumedraDocObserver {
public:
    explicit Request(AttributeWriter& writer) : writer(writer) {
        SetWindow(writer.window);
        StartOperation(OperationType::SetAttributes);
    }

    void OnResult(DMDicomTreeElement*) override { writer.OnEnd(nullptr); }
    void OnError(const DMException& exception, DMDicomTreeElement* element) override {
        const bool isUnreachable = exception.GetErrorCode() == DMDicomErrorCode::ARCHIVE_NOT_FOUND;
        if (!isUnreachable) {
            Tell("The archive has not stored this change:\n", exception, element);
            return writer.OnEnd(&exception);
        }
        if (!std::exchange(writer.values.front()->isPromised, true)) {
            writer.RememberPromises();
            Tell("This change will be stored as soon as the archive can be reached:\n", exception, element);
        }
        writer.PutOff();
    }

private:
    void Tell(const std::string& what, const DMException& reason, DMDicomTreeElement* element) {
        const std::string text = what + writer.values.front()->description + "\n\n" + reason.GetDescription();
        DMLumedraDocObserver::OnError(DMException(reason.GetErrorCode(), text), element);
    }

    AttributeWriter& writer;
};

AttributeWriter::AttributeWriter(platform::WindowHandle window) : window(std::move(window)) {
    nextTry.setSingleShot(true);
    nextTry.setInterval(3s);
    QObject::connect(&nextTry, &QTimer::timeout, &nextTry, platform::Guarded([this] { StoreNext(); }));
}

AttributeWriter::~AttributeWriter() {
    if (request)
        request->Cancel(); // it reports nothing any more
}

bool AttributeWriter::Store(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value,
                            const DMPACSProfile& profile, Done done, Merge merge) {
    if (!DMLumedraWorkflow::IsOperationAllowed(profile, OperationType::SetAttributes, element.GetLevel()))
        return false;
    const DMArchiveLocation& location = *profile.GetArchiveLocation();
    auto newest = std::make_unique<Value>(&element, CopyKey(element), DMDicomAttribute(tag, value), std::move(merge),
                                          location, Describe(element, tag, location));
    const auto waiting = std::ranges::find_if(values.begin() + (request ? 1 : 0), values.end(),
                                              [&](const auto& older) { return older->HasSameTarget(*newest); });
    newest->done.push_back(std::move(done));
    if (waiting != values.end()) {
        newest->Replace(**waiting);
        *waiting = std::move(newest);
    } else {
        values.push_back(std::move(newest));
    }
    StoreNext();
    return true;
}

void AttributeWriter::StoreNext() {
    if (request || values.empty())
        return;
    const Value& next = *values.front();
    const auto current = request = std::make_shared<Request>(*this); // it may end at once
    try {
        DMPACSWorkflowProxy::Set(*next.key, next.attribute.GetTag(), next.attribute.GetValue(), current,
                                 {&next.location, nullptr, DMSelectionFilter()}, next.merge);
    } catch (const DMException& exception) {
        current->OnError(exception, nullptr);
    }
}

void AttributeWriter::OnEnd(const DMException* failure) {
    const auto value = std::move(values.front());
    values.pop_front();
    request.reset();
    if (value->isPromised)
        RememberPromises();
    StoreNext();
    if (failure)
        value->TakeBack();
    else if (auto* const element = value->element.Get())
        element->SetAttribute(*value->key->FindAttribute(value->attribute.GetTag())); // as it was stored
    for (const auto& done : value->done)
        if (done)
            done(failure);
}

// Perhaps the archive has just been started anew. Others have their turn meanwhile.
void AttributeWriter::PutOff() {
    auto value = std::move(values.front());
    values.pop_front();
    request.reset();
    const auto newer = std::ranges::find_if(values, [&](const auto& other) { return other->HasSameTarget(*value); });
    if (newer == values.end())
        values.push_back(std::move(value));
    else
        (*newer)->Replace(*value);
    nextTry.start();
}

void AttributeWriter::Restore(DMDicomTreeElement& tree, const DMArchiveLocation& location) {
    for (const auto& value : values)
        for (DMDicomTreeElement* const element : tree.GetDescendants(value->key->GetLevel()))
            if (value->IsFor(*element, location))
                value->Restore(*element);
}

std::vector<std::string> AttributeWriter::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& value : values)
        descriptions.push_back(value->description);
    return descriptions;
}

void AttributeWriter::RememberPromises() const {
    std::vector<std::string> promises;
    for (const auto& value : values)
        if (value->isPromised)
            promises.push_back(value->description);
    if (promises.empty())
        DMRegistry(promisesKey, {}, true).DeleteKey();
    else
        DMRegistryRecord::Save(promisesKey, true, [&](auto& record) { record.Exchange("Texts", promises); });
}

std::vector<std::string> AttributeWriter::TakeBrokenPromises() {
    std::vector<std::string> promises;
    DMRegistryRecord::Load(promisesKey, true, [&](auto& record) { record.Exchange("Texts", promises); });
    if (!promises.empty())
        DMRegistry(promisesKey, {}, true).DeleteKey();
    return promises;
}

std::vector<std::string> AttributeWriter::Finish(std::chrono::milliseconds limit) {
    if (IsIdle())
        return {};
    const auto end = std::chrono::steady_clock::now() + limit;
    for (const auto& value : values)
        value->isPromised = true; // "later" is no comfort any more: the caller tells what is lost
    RememberPromises();           // or the next start does, when the program is killed meanwhile
    platform::LetUserWait(
        {.isOver = [&] { return IsIdle() || std::chrono::steady_clock::now() >= end; },
         .getText = [&] { return "Storing changes in the archive: " + std::to_string(values.size()); },
         .button = "Give Up"});
    const auto lost = DescribeWaiting();
    if (request)
        std::exchange(request, nullptr)->Cancel();
    values.clear();
    RememberPromises();
    return lost;
}
