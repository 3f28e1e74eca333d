#include "Disctor/Disctor.h"

#include "Disctor/DiscSession.h"
#include "Disctor/DiscWriter.h"
#include "Disctor/Messages.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"

#include <fstream>
#include <random>

namespace {

namespace fs = std::filesystem;

// No exception may leave the library.
int Answer(const std::function<bool()>& work) {
    try {
        return work() ? 1 : 0;
    } catch (const fs::filesystem_error& error) {
        ShowMessage(DiscMessage::CannotReachDirectory, error.path1().string());
    } catch (const std::exception& exception) {
        platform::ShowMessageBox(exception.what());
    }
    return 0;
}

bool CreateSessionFile(const DiscSession& session) {
    std::ofstream file(session.GetFile());
    const bool isCreated = file.is_open();
    file << session.GetFolder().filename().string() << "\r\n0\r\n" << std::flush;
    if (file)
        return true;
    session.Remove();
    if (isCreated)
        ShowMessage(DiscMessage::NoRoom, session.GetFolder().parent_path().string());
    else
        ShowMessage(DiscMessage::CannotCreateSessionFile);
    return false;
}

bool ReadSessionFile(const DiscSession& session) {
    std::ifstream file(session.GetFile());
    long number = 0;
    int format = 0;
    if (!file)
        ShowMessage(DiscMessage::SessionNotFound, session.GetFolder().filename().string());
    else if (!(file >> number >> format) || number != session.GetNumber())
        ShowMessage(DiscMessage::SessionFileUnreadable, session.GetFile().string());
    else if (format != 0)
        ShowMessage(DiscMessage::UnknownFormat);
    else
        return true;
    return false;
}

bool MakeFolder(const fs::path& folder, DiscMessage failure) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error == std::errc::no_space_on_device)
        ShowMessage(DiscMessage::NoRoom, folder.parent_path().string());
    else if (error)
        ShowMessage(failure);
    return !error;
}

bool BeginSession(std::int32_t& number) {
    constexpr int numbers = 32768;
    std::random_device random;
    const int first = std::uniform_int_distribution(0, numbers - 1)(random);
    for (int next = 0; next < numbers; ++next) {
        const DiscSession session((first + next) % numbers);
        if (fs::exists(session.GetFile()))
            continue;
        number = session.GetNumber();
        if (!MakeFolder(session.GetFolder().parent_path(), DiscMessage::NoTemporaryDirectory))
            return false;
        fs::remove_all(session.GetFolder()); // left from another disc
        return MakeFolder(session.GetFolder(), DiscMessage::NoSessionDirectory) &&
               MakeFolder(session.GetDicomFolder(), DiscMessage::NoDicomDirectory) && CreateSessionFile(session);
    }
    ShowMessage(DiscMessage::CannotCreateSessionFile);
    return false;
}

bool Burn(const DiscSession& session, bool endsSession) {
    if (!ReadSessionFile(session) || !WriteDisc(session))
        return false;
    if (!endsSession)
        session.Empty();
    else if (const std::error_code error = session.Remove())
        ReportRemoveFailure(session.GetFolder().string(), error);
    return true;
}

bool AddFile(const DiscSession& session, const fs::path& source, bool inRoot) {
    if (!ReadSessionFile(session))
        return false;
    std::error_code error;
    const std::uintmax_t size = DiscSession::GetSizeOnDisc(fs::file_size(source, error));
    if (error || !session.CanHave(size))
        return false;
    if (session.GetSize() + size > DiscSession::capacity && !Burn(session, false))
        return false;
    const fs::path folder = inRoot ? session.GetFolder() : session.GetDicomFolder();
    const fs::path copy = DiscSession::GetFreePath(folder / source.filename());
    if (fs::copy_file(source, copy, error))
        return true;
    fs::remove(copy, error); // half a file
    return false;
}

} // namespace

int RetrieveSessionSettings(std::int32_t* session, std::uint8_t format) {
    return Answer([&] {
        if (format == 0)
            return BeginSession(*session);
        ShowMessage(DiscMessage::UnknownFormat);
        return false;
    });
}

int AddFileToCD(std::int32_t session, const char* path, std::uint8_t inRoot) {
    return Answer([&] { return AddFile(DiscSession(session), platform::NativePath(path), inRoot != 0); });
}

int RemoveRootFile(std::int32_t session, const char* name) {
    return Answer([&] {
        const DiscSession disc(session);
        const fs::path file = fs::path(name).filename(); // nothing outside the disc
        std::error_code error;
        return ReadSessionFile(disc) && fs::is_regular_file(disc.GetFolder() / file, error) &&
               fs::remove(disc.GetFolder() / file, error);
    });
}

int BurnCDNow(std::int32_t session, std::uint8_t endsSession) {
    return Answer([&] { return Burn(DiscSession(session), endsSession != 0); });
}
