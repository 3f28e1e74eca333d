#pragma once

#include "DicomDataModel/Discs/DicomDirectory.h"
#include "DicomDataModel/Network/DMDicomConnection.h"

#include <filesystem>
#include <memory>
#include <mutex>
#include <string_view>

// A disc or folder with a DICOMDIR, used like an archive. Several commands may share it.
class DMDicomDirFile : public DMDicomConnection {
public:
    // The address is the folder as settings have it, "D:\" or "/media/disc\", or the DICOMDIR in it.
    DMDicomDirFile(std::string address, DicomService service, std::string aeTitle);

    void
    Connect(const std::string& sopClassUid = {}) override; // reads the DICOMDIR, again when the medium is a new one
    void Cancel() override;
    void Close() override;
    void Fail() override;
    bool TryReuse(const std::string& address, DicomService service, const std::string& aeTitle,
                  DicomConnectionType type, int imageQuality, const std::string& sopClassUid) override;

    // The connection of a command for media; any other throws.
    static DMDicomDirFile& From(DMDicomConnection& connection);

    // It stays valid when another medium comes. Throws before Connect.
    std::shared_ptr<const DicomDirectory> GetDicomDir() const;

    // Whether there is a medium, and the same one as was read. Waits for a drive that is still starting.
    bool ValidateMedia(bool checkUid) const;

    // The file with this ID, names in any case. Empty when there is none, or when it would lie outside the medium.
    std::filesystem::path FindFile(std::string_view fileId) const;

private:
    std::shared_ptr<const DicomDirectory> LoadDicomDir() const;
    std::filesystem::path GetFolder() const;
    void WaitForMedium() const;
    bool HasMedia(const std::string& identity) const; // any, when that is empty

    mutable std::mutex dicomDirLock; // held while a new medium is read, so that all wait for it
    std::shared_ptr<const DicomDirectory> dicomDir;
};
