#include "WorklistViewer/QualityControl/DMQCAction.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

namespace {

DMImage& ToImage(DMDicomTreeElement* element) {
    if (auto* image = dynamic_cast<DMImage*>(element))
        return *image;
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Image is invalid.\n");
}

DMQCAction::Images FindImages(DMImage& image, int actionLevel) {
    if (actionLevel == level::Patient)
        return {&image};
    if (actionLevel < level::Image || actionLevel > level::Patient)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "QC level is out of range for modifications.\n");
    const bool onlyLoaded = actionLevel == level::Image;
    auto* ancestor = image.GetAncestor(onlyLoaded ? level::Patient : actionLevel);
    if (!ancestor)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Ancestor is invalid.\n");
    DMQCAction::Images images;
    for (auto* element : ancestor->GetDescendants(level::Image))
        if (auto& found = ToImage(element); !onlyLoaded || found.IsLoaded())
            images.push_back(&found);
    return images;
}

// For the middle of a sentence.
std::string Describe(const DMException& exception) {
    const bool isCancelled = exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED;
    auto reason = (isCancelled ? platform::LoadString(text::ArchiveNotAwaited) : "") + exception.GetDescription();
    reason.erase(reason.find_last_not_of(". \n") + 1);
    return reason;
}

} // namespace

std::string GetStoredValue(const DMDicomTreeElement& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

DMQCAction::DMQCAction(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level)
    : DMReversableCommand(description), location(location), actionLevel(level) {
    for (auto* found : FindImages(image, level))
        sources.emplace_back(found);
}

DMQCAction::DMQCAction(const std::string& description, const DMArchiveLocation& location, const Images& images)
    : DMReversableCommand(description),
      sources(images.begin(), images.end()),
      location(location),
      actionLevel(level::Image) {}

void DMQCAction::Execute() {
    EnsureValid();
    if (GetTransactionCount() == 0)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "There are no transactions left.\n");
    SetResult(0, "");
    try {
        RunTransaction();
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        const auto message = platform::FormatString(text::QualityControlFailed, {Describe(exception)});
        logText += message + '\n';
        failedTransactionCount += GetTransactionCount();
        DropTransactions();
        SetResult(0, "");
        platform::ShowMessageBox(message, platform::MessageBoxIcon::Error);
    }
    WriteAuditRecord();
}

void DMQCAction::EnsureValid() const {
    if (!IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Action cannot be performed:\n" + hint);
}

DMQCAction::Images DMQCAction::GetSources() const {
    Images images;
    for (const auto& source : sources) {
        images.push_back(source.Get());
        if (!images.back())
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image is invalid.\n");
    }
    return images;
}

DMImage& DMQCAction::GetFirstSource() const {
    if (sources.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "There are no source images.\n");
    if (auto* image = sources.front().Get())
        return *image;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "The source image is invalid.\n");
}

void DMQCAction::LogOutcome(const std::string& text) {
    logText += text;
    WriteAuditRecord();
}

void DMQCAction::LoadHint(unsigned stringId, std::initializer_list<std::string_view> values) {
    if (!platform::FindString(stringId))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed to load the requested resource");
    hint = platform::FormatString(stringId, values);
}

void DMQCAction::Refuse(const std::string& reason) {
    hint = reason;
    valid = false;
}

void DMQCAction::AddToLog(unsigned stringId, std::initializer_list<std::string_view> values) {
    logText.insert(0, platform::FormatString(stringId, values));
}

void DMQCAction::SetResult(int status, const std::string& id) {
    requestStatus = status;
    transactionId = id;
}

void DMQCAction::WriteAuditRecord() {
    const auto& user = GetQualityControlSession().GetUserName();
    LogTrace(LogLevel::Audit, DMTrace("User " + user + " performed following action:\n" + logText));
    logText.clear();
}
