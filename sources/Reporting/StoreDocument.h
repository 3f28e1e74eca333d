#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"

class DMLumedraDoc;
class ImageDocument;

// Puts a document into the archive of its image. When the study has got another patient since the document was begun,
// the user is asked whether it is for him. False when he refuses. Throws when the image has gone, and whenever the
// archive has not stored it.
bool StoreDocument(ImageDocument& imageDocument, DMLumedraDoc& document);

// From the moment when the user has ended a text until the archive has it or he gives it up. When the program is cut
// off meanwhile, its next start tells the text.
class DocumentOnItsWay {
public:
    explicit DocumentOnItsWay(const ImageDocument& imageDocument);
    ~DocumentOnItsWay();
    DocumentOnItsWay(const DocumentOnItsWay&) = delete;
    DocumentOnItsWay& operator=(const DocumentOnItsWay&) = delete;

private:
    const DiskNote note;
};
void TellUnconfirmedDocuments();

// For what the user is still writing when the program ends: he reads it again when he starts it the next time.
void KeepUnstoredText(const ImageDocument& imageDocument);
