#pragma once

#include "LumedraDataModel/Operations/DiskNote.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

// A note of work for an archive tells which one it is. Until the next session the archive may get another name or
// address, or be removed.
DiskNote::Fields NoteArchive(const DMArchiveLocation& archive);
DMArchiveLocation ReadNotedArchive(const DiskNote& note);
void KeepArchiveName(DiskNote::Fields& fields, const DiskNote& earlier); // which leads to its successor

const DMArchiveLocation* FindAtFormerAddress(const DMArchiveLocation& former,
                                             const DMVectorManager<DMArchiveLocation>& locations);
// Where it was, by whatever name, else where its name leads: somebody else may have its former address. Null when it
// has been removed.
const DMArchiveLocation* FindPresent(const DMArchiveLocation& former,
                                     const DMVectorManager<DMArchiveLocation>& locations);
