#pragma once

#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <QTimer>

#include <optional>

// Who is logged in for quality control, and at which archive. Ends by itself when no quality control was done for the
// configured time. For the user-interface thread.
class DMQualityControlSession {
public:
    DMQualityControlSession();

    bool Login(const DMArchiveLocation& location); // asks the user; false when that ends without a login
    void Logout(bool silent);                      // else the user may say no

    bool IsLoggedIn() const { return location.has_value(); }
    bool IsLoggedIn(const DMArchiveLocation& where) const;
    bool MayImport(const DMArchiveLocation& where) const; // also where nobody can log in
    bool IsExpert() const { return expert; }
    std::string GetUserName() const; // without a login the one of the desktop
    std::string GetLocationName() const { return location ? location->GetName() : ""; }

    void CountChange() { ++changeCount; }
    int GetChangeCount() const { return changeCount; } // since the program began, whoever was logged in

    void RestartInactivityTimer(); // while somebody is logged in
    void StopInactivityTimer() { inactivityTimer.stop(); }

private:
    bool Login(const std::string& user, const std::string& password, const DMArchiveLocation& where);
    void OnInactivityTimer();

    std::optional<DMArchiveLocation> location; // none: nobody is logged in
    std::string userName;
    bool expert = false;
    int changeCount = 0;
    QTimer inactivityTimer;
};

// The one of the program, made when it is first asked for.
DMQualityControlSession& GetQualityControlSession();
void DeleteQualityControlSession(); // before the application ends
