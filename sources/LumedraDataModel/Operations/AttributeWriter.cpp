#include "LumedraDataModel/Operations/AttributeWriter.h"

#include "LumedraDataModel/Operations/AttributeQueue.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/NotedArchive.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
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
    const DMArchiveLocation& location = *profile.GetArchiveLocation();
    GetQueue(location).Add(std::make_unique<AttributeChange>(element, DMDicomAttribute(tag, value), location,
                                                             std::move(known), std::move(done)));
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

std::vector<std::string> AttributeWriter::DescribeWaiting() const {
    std::vector<std::string> descriptions;
    for (const auto& queue : queues)
        std::ranges::move(queue->DescribeWaiting(), std::back_inserter(descriptions));
    return descriptions;
}

void AttributeWriter::GoOnWithLastSession(const DMVectorManager<DMArchiveLocation>& locations) {
    AttributeQueue::Changes homeless;
    for (const DiskNote& note : AttributeChange::FindLeftNotes())
        try {
            auto change = std::make_unique<AttributeChange>(note);
            if (const auto* const archive = FindPresent(change->GetLocation(), locations))
                GoOnWith(std::move(change), *archive);
            else
                homeless.push_back(std::move(change));
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            note.Done();
        }
    GiveUp(homeless);
}

void AttributeWriter::GiveUp(const std::deque<std::unique_ptr<AttributeChange>>& homeless) {
    std::string lines;
    for (const auto& change : homeless)
        if (change->GetLooks() == 0)
            lines += "\n" + change->GetDescription(change->GetLocation().GetName());
    if (!lines.empty())
        listener.OnNews({.news = OperationNews::Error,
                         .text = "These changes are not stored, as their archive has been removed from the archive "
                                 "locations. Make them again where the study is now:\n" +
                                 lines});
    for (const auto& change : homeless) // the user has read it
        change->RemoveNote();
}

void AttributeWriter::FollowArchives(const DMVectorManager<DMArchiveLocation>& locations) {
    const auto hasMoved = [&](const AttributeChange& change) {
        const auto* const present = FindPresent(change.GetLocation(), locations);
        return present && !present->IsSameArchive(change.GetLocation());
    };
    AttributeQueue::Changes moved;
    for (const auto& queue : queues) {
        std::ranges::move(queue->TakeOut(hasMoved), std::back_inserter(moved));
        queue->Follow(FindAtFormerAddress(queue->GetArchive(), locations));
    }
    for (auto& change : moved)
        GoOnWith(std::move(change), *FindPresent(change->GetLocation(), locations));
}

void AttributeWriter::GoOnWith(std::unique_ptr<AttributeChange> change, const DMArchiveLocation& archive) {
    if (!archive.IsSameArchive(change->GetLocation()))
        change->MoveTo(archive);
    GetQueue(archive).Add(std::move(change));
}

std::vector<std::string> AttributeWriter::Finish(std::chrono::milliseconds limit) {
    if (IsIdle())
        return {};
    const auto end = std::chrono::steady_clock::now() + limit;
    for (const auto& queue : queues)
        queue->ExpectEnd();
    const auto isOver = [&] {
        return std::ranges::none_of(queues, [](const auto& queue) { return queue->IsWorthWaiting(); }) ||
               std::chrono::steady_clock::now() >= end;
    };
    platform::LetUserWait(
        {.isOver = isOver,
         .getText = [&] { return "Storing changes in the archive: " + std::to_string(DescribeWaiting().size()); },
         .button = "Give Up"});
    const auto kept = KeepForNextSession();
    queues.clear();
    return kept;
}

// The user may make room for it on the disk.
std::vector<std::string> AttributeWriter::KeepForNextSession() {
    for (;;) {
        auto unconfirmed = DescribeWaiting();
        std::string lines;
        for (const auto& queue : queues)
            for (const auto& line : queue->DescribeUnkept()) {
                lines += "\n" + line;
                std::erase(unconfirmed, line);
            }
        if (lines.empty() ||
            platform::ShowMessageBox({.text = "The archive has not got these changes yet, and they cannot be kept on "
                                              "your disk until you start Lumedra again. Perhaps it is full. Make room "
                                              "and click \"Retry\", else they are lost:\n" +
                                              lines,
                                      .buttons = platform::MessageBoxButtons::RetryCancel}) != platform::IDRETRY)
            return unconfirmed;
    }
}
