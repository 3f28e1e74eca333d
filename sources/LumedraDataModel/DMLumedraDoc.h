#pragma once

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Windows/Document.h"

#include <memory>
#include <set>
#include <string>

class ArchiveOperations;
class DMArchiveLocation;
class DMArchiveLocationList;
class DMDataset;
class DMDicomNetworkConfiguration;
class DMDicomOverlayConfigurationList;
class DMDicomTreeElement;
class DMDisplaySetManager;
class DMFrameSelection;
class DMHangingProtocolManager;
class DMMonitorManager;
class DMNavigationConfiguration;
class DMPACSProfileFolderList;
class DMPACSProfileManager;
class DMPictorialIndexConfiguration;
class DMPrinterList;
class DMSearchFilterList;
class DMWindowLevelManager;
class DMWorkList;
class DocumentSettings;
class ImageHanging;
class MarkedStudies;
class WorkListQueries;

// The one document of the program: it owns what the program knows, and its views show it. Settings are loaded when the
// program starts; most are saved as soon as they change, the others when it ends. For the user-interface thread.
//
// Its parts each do the work of one group of operations. Who uses what these return includes its header.
class DMLumedraDoc : public platform::Document {
public:
    DMLumedraDoc();
    ~DMLumedraDoc() override;

    // Loads all settings, puts defaults where there are none, and starts the DICOM network. Settings that cannot be
    // read are kept under another name, and the user is told.
    bool OnNewDocument() override;
    // What has not been saved when it changed. Saves as much as it can, throws the first failure, and may be called
    // again.
    void SaveSettings();
    void OnCloseDocument() override; // ends all archive operations and lets go of the images

    // What the user has configured, and the part that saves it.
    DocumentSettings& GetSettings() { return *settings; }
    DMPACSProfileManager& GetPACSProfileManager();
    DMPACSProfileFolderList& GetPACSProfileFolders();
    DMSearchFilterList& GetSearchFilters();
    DMArchiveLocationList& GetArchiveLocations();
    DMDicomNetworkConfiguration& GetDicomNetwork();
    DMPrinterList& GetPrinters();
    DMDicomOverlayConfigurationList& GetDicomOverlayConfigurations();
    DMWindowLevelManager& GetWindowLevelManager();
    DMHangingProtocolManager& GetHangingProtocolManager();
    const DMPictorialIndexConfiguration& GetPictorialIndexConfiguration() const;
    const DMNavigationConfiguration& GetNavigationConfiguration() const;
    DMMonitorManager& GetMonitorManager();

    // Whatever archives are asked to do.
    ArchiveOperations& GetOperations() { return *operations; }
    // Returns when the archive has it, by default that of the selected profile; else throws. The user sees that he
    // waits for it, and may cancel it.
    void StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location = nullptr);
    bool HasStored(const std::string& uid) const { return storedObjects.contains(uid); } // since the program started
    void MarkDiagnosed(DMDicomTreeElement& study, bool isDiagnosed = true, const std::function<void()>& onStored = {});

    MarkedStudies& GetMarkedStudies() { return *markedStudies; }

    // The work list, and the part that fills it.
    WorkListQueries& GetQueries() { return *queries; }
    DMWorkList& GetCurrentWorkList(); // as the user sees it: empty while it is being filled
    DMWorkList& GetWorkList() { return *workList; }
    void UpdateTitle(); // the selected patient's name

    // What is opened, and the part that hangs it.
    ImageHanging& GetHanging() { return *hanging; }
    DMDisplaySetManager& GetDisplaySets() { return *displaySets; }
    DMFrameSelection& GetFrameSelection() { return *frameSelection; }

    // State that windows share.
    bool AreImagesShown() const { return imagesShown; } // all that are selected
    void SetImagesShown(bool shown) { imagesShown = shown; }
    bool AreImagesShownOrComing() const;
    bool IsLocked() const { return locked; } // the user cannot leave the images
    void SetLocked(bool isLocked) { locked = isLocked; }
    // Dialogs hold its elements: whoever comes from outside must not replace them.
    bool IsWorkListInUse() const { return workListInUse; }
    void SetWorkListInUse(bool isInUse) { workListInUse = isInUse; }
    const platform::AcceleratorTable& GetDefaultAccelerator() const { return accelerators; }
    void SetDefaultAccelerator(platform::AcceleratorTable table) { accelerators = std::move(table); }

private:
    void BeforeRemoval(const DMDicomTreeElement& ancestor);
    void ShowMarks();

    const std::unique_ptr<DocumentSettings> settings;
    const std::unique_ptr<ArchiveOperations> operations;
    const std::unique_ptr<DMWorkList> workList;
    const std::unique_ptr<DMWorkList> emptyWorkList;
    const std::unique_ptr<DMDisplaySetManager> displaySets;
    const std::unique_ptr<DMFrameSelection> frameSelection;
    const std::unique_ptr<ImageHanging> hanging;
    const std::unique_ptr<WorkListQueries> queries;
    const std::unique_ptr<MarkedStudies> markedStudies;
    std::set<std::string> storedObjects; // the UIDs of reports, say, that the user has written here
    bool imagesShown = false;
    bool locked = false;
    bool workListInUse = false;
    platform::AcceleratorTable accelerators;
};
