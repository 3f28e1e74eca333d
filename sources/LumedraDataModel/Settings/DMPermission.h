#pragma once

// What the user may do. It is found out once: a change of rights needs a restart of the program.
class DMPermission {
public:
    DMPermission();

    bool IsAdministrator() const { return administrator; } // may write the settings of the machine

private:
    const bool administrator;
};

const DMPermission& GetPermission();
void DestroyPermission(); // when the program ends; the next question finds out anew
