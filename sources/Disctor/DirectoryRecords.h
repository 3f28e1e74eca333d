#pragma once

#include "Disctor/RecordKinds.h"

#include <dcmtk/dcmdata/dcfilefo.h>

#include <memory>
#include <string>
#include <vector>

// A file of the disc that its DICOMDIR can have.
struct DicomFile {
    std::string path;
    std::string id; // its path on the disc, as the DICOMDIR names it
    const RecordKind* kind = nullptr;
    DcmFileFormat content;
};

// The records of a DICOMDIR while it is made: patients with their studies, series and files.
class DirectoryRecords {
public:
    explicit DirectoryRecords(DcmDirectoryRecord& root) : root{.record = &root} {}

    // The file's own record, below those of its patient, study and series, which it shares with earlier files.
    // False when the toolkit refuses one of them.
    bool AppendFileRecord(DicomFile& file);

    // Gives those records a patient ID, study ID or number that have none from their files.
    void FillMissingPatientIds();

private:
    struct Node {
        DcmDirectoryRecord* record = nullptr; // of the DICOMDIR
        E_DirRecType type = ERT_root;
        std::string key; // tells it from its siblings of this type
        long order = 0;
        const RecordKind* kind = nullptr; // of the file that made it
        std::vector<std::unique_ptr<Node>> children{};
    };

    static Node* IncludeRecord(Node& parent, E_DirRecType type, DicomFile& file);
    static Node* FindRecord(const Node& parent, E_DirRecType type, DcmItem& dataset, const std::string& key);
    static bool IsPatientOf(const Node& patient, DcmItem& file);
    static void FillMissingStudyIds(const Node& patient);
    static void FillMissingSeriesNumbers(const Node& study);
    static void FillMissingLeafNumbers(const Node& series);

    Node root;
};

// The path with its letters in upper case, and without what an ID can't have.
std::string ToDicomFileId(const std::string& path);

// Of at most 16 characters.
std::string ComposeInventedId(const std::string& prefix, unsigned long counter);
