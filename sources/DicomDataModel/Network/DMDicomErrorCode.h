#pragma once

#include "LumedraInfrastructure/Errors/DMErrorCode.h"

// The codes of module 1. Handlers compare the codes; the texts come from the string table.
struct DMDicomErrorCode {
    static constexpr DMErrorCode TAG_NOT_FOUND{1, 0, 18013u};
    static constexpr DMErrorCode ILLEGAL_CALL{1, 1, 18005u};
    static constexpr DMErrorCode NO_DATASET{1, 2, 18008u};
    static constexpr DMErrorCode NO_VALUE{1, 3, 18009u};
    static constexpr DMErrorCode VR_MISMATCH{1, 4, 18017u};
    static constexpr DMErrorCode END_OF_SEQUENCE{1, 5, 18002u};
    static constexpr DMErrorCode ARCHIVE_NOT_FOUND{1, 6, 18015u};
    static constexpr DMErrorCode ARCHIVE_TIMEOUT{1, 7, 18014u};
    static constexpr DMErrorCode TAG_ERROR{1, 8, 18004u};
    static constexpr DMErrorCode COMMAND_FAILED{1, 9, 18001u};
    static constexpr DMErrorCode USER_CANCELLED{1, 10, 18016u};
    static constexpr DMErrorCode DUMP_FAILED{1, 11, 18003u};
    static constexpr DMErrorCode DICOMDIR_MOVED{1, 12, 18048u};
    static constexpr DMErrorCode PORT_IN_USE{1, 13, 18049u};
    static constexpr DMErrorCode INVALID_PRESENTATION_CONTEXT{1, 14, 18050u};
    static constexpr DMErrorCode IMAGE_OFFLINE{1, 15, 18051u};
    static constexpr DMErrorCode JPEG2000_DECOMPRESSION{1, 16, 18052u};
    static constexpr DMErrorCode ASSOCIATION_REJECTED{1, 17, 18053u};
    static constexpr DMErrorCode OBJECT_NOT_FOUND{1, 18, 18054u}; // the archive does not have what it is asked about
};
