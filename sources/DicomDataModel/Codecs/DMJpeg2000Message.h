#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"

#include <openjpeg.h>

#include <string>

// Takes what the JPEG 2000 library has to say during one call of the codec: warnings and errors go to the log.
class DMJpeg2000Message {
public:
    class Jpeg2000Exception : public DMException {
    public:
        explicit Jpeg2000Exception(std::string description,
                                   std::source_location where = std::source_location::current());
    };

    void Attach(opj_codec_t* codec);

    // Turns the answer of a library function into an exception with the error that led to it.
    void Check(bool succeeded, std::source_location where = std::source_location::current()) const;

private:
    static void OnWarning(const char* text, void* message);
    static void OnError(const char* text, void* message);
    void Log(const char* text);

    std::string lastError;
    int logged = 0;
};
