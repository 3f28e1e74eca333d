#include "DicomDataModel/Codecs/DMJpeg2000Message.h"

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/Log.h"

DMJpeg2000Message::Jpeg2000Exception::Jpeg2000Exception(std::string description, std::source_location where)
    : DMException(DMDicomErrorCode::JPEG2000_DECOMPRESSION, std::move(description), where) {}

void DMJpeg2000Message::Attach(opj_codec_t* codec) {
    opj_set_warning_handler(codec, OnWarning, this);
    opj_set_error_handler(codec, OnError, this);
}

void DMJpeg2000Message::Check(bool succeeded, std::source_location where) const {
    if (!succeeded)
        throw Jpeg2000Exception("The JPEG 2000 codec has failed. " + lastError, where);
}

void DMJpeg2000Message::OnWarning(const char* text, void* message) {
    static_cast<DMJpeg2000Message*>(message)->Log(text);
}

void DMJpeg2000Message::OnError(const char* text, void* message) {
    auto& self = *static_cast<DMJpeg2000Message*>(message);
    self.Log(text);
    self.lastError = text;
}

void DMJpeg2000Message::Log(const char* text) {
    constexpr int most = 10; // a damaged image has something to say for each of its blocks
    if (logged++ < most)
        LogTrace(LogLevel::Error, text);
}
