#pragma once

#include "StudyDataModel/WorkList/DMManager.h"

class DMHangingProtocolManager;

// The presets of window centre and width. Viewports of hanging protocols refer to them.
class DMWindowLevelManager : public DMManager {
public:
    explicit DMWindowLevelManager(const DMHangingProtocolManager& hangingProtocols)
        : hangingProtocols(hangingProtocols) {}

    bool CopyItem(const DMNamedObject& source, DMNamedObject& target) const override;

protected:
    bool IsInUse(const DMNamedObject& object) const override;

private:
    const DMHangingProtocolManager& hangingProtocols;
};
