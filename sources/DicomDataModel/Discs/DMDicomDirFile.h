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

    // Whether the medium is still the one that was read. Waits for a drive that is still starting.
    bool ValidateMedia() const;

    // The file with this ID, names in any case. Empty when there is none, or when it would lie outside the disc.
    std::filesystem::path FindFile(std::string_view fileId) const;

private:
    struct Disc {
        std::filesystem::path folder; // on a stick it may lie below the top
        std::shared_ptr<const DicomDirectory> directory;
    };

    std::shared_ptr<const Disc> LoadDisc() const;
    std::shared_ptr<const Disc> GetDisc() const;
    std::filesystem::path GetFolder() const;
    void WaitForMedium() const;
    bool IsPresent(const Disc& wanted) const;

    mutable std::mutex discLock; // held while a new medium is read, so that all wait for it
    std::shared_ptr<const Disc> disc;
};
