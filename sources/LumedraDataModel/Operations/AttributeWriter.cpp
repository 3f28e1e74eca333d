#include "LumedraDataModel/Operations/AttributeWriter.h"

#include "LumedraDataModel/Operations/AttributeQueue.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/Settings/FindByName.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserWait.h"

AttributeWriter::AttributeWriter(OperationListener& listener) : listener(listener) {}

AttributeWriter::~AttributeWriter() = default;

AttributeQueue& AttributeWriter::GetQueue(const DMArchiveLocation& location) {
    const auto found = std::ranges::find_if(queues, [&](const auto& queue) { return queue->IsOf(location); });
    if (found != queues.end())
        return **found;
    return *queues.emplace_back(std::make_unique<AttributeQueue>(location, listener));
}

bool AttributeWriter::Store(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value,
                            const DMPACSProfile& profile, Done done, std::optional<std::string> known) {
    if (!DMLumedraWorkflow::IsOperationAllowed(profile, OperationType::SetAttributes, element.GetLevel()))
        return false;
    if (!known)
        known = GetValueToStore(element, tag);
    if (const auto* const present = element.FindAttribute(tag); present && !known)
        known = present->GetValue();
    const DMArchiveLocation& archive = *profile.GetArchiveLocation();
    GetQueue(archive).Add(std::make_shared<AttributeChange>(element, DMDicomAttribute(tag, value), known.value_or(""),
                                                            archive.GetName(), std::move(done)));
    return true;
}

std::optional<std::string> AttributeWriter::GetValueToStore(const DMDicomTreeElement& element,
                                                            std::uint32_t tag) const {
    for (const auto& queue : queues)
        if (auto value = queue->GetValueToStore(element, tag))
            return value;
    return std::nullopt;
}

void AttributeWriter::Restore(DMDicomTreeElement& tree, const DMArchiveLocation& location) {
    for (const auto& queue : queues)
        if (queue->IsOf(location))
            queue->Restore(tree);
}

bool AttributeWriter::IsIdle() const {
    return std::ranges::all_of(queues, [](const auto& queue) { return queue->IsIdle(); });
}

std::vector<std::string> AttributeWriter::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& queue : queues)
        std::ranges::move(queue->DescribeWaiting(), std::back_inserter(descriptions));
    return descriptions;
}

void AttributeWriter::GoOnWithLastSession(const DMVectorManager<DMArchiveLocation>& locations) {
    std::vector<std::shared_ptr<AttributeChange>> homeless;
    for (const DiskNote& note : AttributeChange::FindLeftNotes())
        try {
            auto change = std::make_shared<AttributeChange>(note);
            const auto* const archive = FindByName(locations, change->GetArchive());
            if (archive && archive->GetLocationType() == ArchiveLocationType::Archive)
                GetQueue(*archive).Add(std::move(change));
            else
                homeless.push_back(std::move(change));
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            note.Done();
        }
    if (homeless.empty())
        return;
    std::string text = "These changes are not stored, as their archive has been removed from the archive locations. "
                       "Make them again where the study is now:\n";
    for (const auto& change : homeless)
        text += "\n" + change->Describe();
    listener.OnNews({.news = OperationNews::Error, .text = text});
    for (const auto& change : homeless) // the user has read it
        change->RemoveNote();
}

std::vector<std::string> AttributeWriter::Finish(std::chrono::milliseconds limit) {
    if (IsIdle())
        return {};
    const auto end = std::chrono::steady_clock::now() + limit;
    for (const auto& queue : queues)
        queue->ExpectEnd();
    platform::LetUserWait(
        {.isOver = [&] { return IsIdle() || std::chrono::steady_clock::now() >= end; },
         .getText = [&] { return "Storing changes in the archive: " + std::to_string(DescribeWaiting().size()); },
         .button = "Give Up"});
    auto left = DescribeWaiting();
    queues.clear();
    return left;
}
