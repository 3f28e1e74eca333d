#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMGenericScpSetting.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <memory>
#include <optional>
#include <vector>

class DMImage;
class DMLumedraDocObserver;

// A program that shows volumes and receives the images by DICOM, as an archive does. For the user-interface thread,
// which never waits for it.
class DMGenericSCP {
public:
    using Images = std::vector<DMImage*>;
    using Observer = std::shared_ptr<DMLumedraDocObserver>;

    virtual ~DMGenericSCP();

    // Starts the program. It gets the images as soon as it answers, in the order of their numbers, and the observer
    // tells how that goes. What is still under way from before comes first, all of it: nobody sees that a volume lacks
    // its end. Throws when the program cannot be started.
    //
    // Without images it gets the first one of those before once more, alone, so that it does not go on showing a
    // patient whom the user has left.
    void ShowImages(const Images& images, const Observer& observer);

private:
    void ReadSettings();
    void StartProgram() const;
    void TransferImages(const Images& images, const Observer& observer);
    void BlankOut3DViewer(const Observer& observer);
    DMArchiveLocation GetReceiver() const;

    DMGenericScpConfiguration configuration;
    std::unique_ptr<DMImage> firstImage; // of those before, as a copy: the work list may have deleted them
    Observer blankOut;                   // that sends it once more
};

// The one of the program, made when it is first asked for.
DMGenericSCP& GetGenericSCP();
bool GenericSCPExists();
void DeleteGenericSCP(); // before the application ends
