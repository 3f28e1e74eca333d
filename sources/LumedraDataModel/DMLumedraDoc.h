#pragma once

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Windows/Document.h"

#include <chrono>
#include <memory>
#include <string>
#include <vector>

class ArchiveOperations;
class AttributeWriter;
class DMArchiveLocation;
class DMArchiveLocationList;
class DMDataset;
class DMDicomNetworkConfiguration;
class DMDicomOverlayConfigurationList;
class DMDicomTreeElement;
class DMDisplaySetManager;
class DMFrameSelection;
class DMHangingProtocol;
class DMHangingProtocolManager;
class DMImage;
class DMLumedraDocObserver;
class DMMonitorManager;
class DMNavigationConfiguration;
class DMPACSProfile;
class DMPACSProfileFolderList;
class DMPACSProfileManager;
class DMPictorialIndexConfiguration;
class DMPrinterList;
class DMSearchFilterList;
class DMWindowLevelManager;
class DMWorkList;
class DocumentSettings;
class ImageHanging;
class WorkListQueries;
struct DMVirtualMonitor;
struct UnfinishedWriting;

namespace platform {
class WindowHandle;
}

// The one document of the program: it owns what the program knows, and its views show it. Settings are loaded when the
// program starts; most are saved as soon as they change, the others when it ends. For the user-interface thread.
//
// Its parts each do the work of one group of operations. Who uses what these return includes its header.
class DMLumedraDoc : public platform::Document {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    DMLumedraDoc();
    ~DMLumedraDoc() override;

    // Loads all settings, puts defaults where there are none, and starts the DICOM network. Settings that cannot be
    // read are kept under another name, and the user is told.
    bool OnNewDocument() override;
    // What has not been saved when it changed. Saves as much as it can, throws the first failure, and may be called
    // again.
    void SaveSettings();
    void OnCloseDocument() override; // ends all archive operations and lets go of the images

    // What the user has configured.
    DMPACSProfileManager& GetPACSProfileManager();
    DMPACSProfileFolderList& GetPACSProfileFolders();
    DMSearchFilterList& GetSearchFilters();
    DMArchiveLocationList& GetArchiveLocations();
    DMDicomNetworkConfiguration& GetDicomNetwork();
    DMPrinterList& GetPrinters();
    DMDicomOverlayConfigurationList& GetDicomOverlayConfigurations();
    DMWindowLevelManager& GetWindowLevelManager();
    void SaveWindowLevels();
    DMHangingProtocolManager& GetHangingProtocolManager();
    void SaveHangingProtocols(); // to be called whenever they were edited
    const DMPictorialIndexConfiguration& GetPictorialIndexConfiguration() const;
    void SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration); // and saves it
    const DMNavigationConfiguration& GetNavigationConfiguration() const;
    void SetNavigationConfiguration(const DMNavigationConfiguration& configuration); // and saves it

    // Monitors. To map virtual ones to others, assign an edited copy of the manager and save them.
    DMMonitorManager& GetMonitorManager();
    // These save the change, or tell the user why it cannot be made. Without an existing monitor a new one is added.
    void AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited);
    bool MayDeleteVirtualMonitor(const std::string& name) const;
    void DeleteVirtualMonitor(const std::string& name);
    void FollowMonitors();      // when monitors have come or gone
    void SaveVirtualMonitors(); // what ordinary users change lasts until the program ends

    // Archive operations. Each is an observer of its own.
    void SetMainWindow(const platform::WindowHandle& window);
    const platform::WindowHandle& GetMainWindow() const;
    std::shared_ptr<DMLumedraDocObserver> CreateObserver();
    std::shared_ptr<DMLumedraDocObserver> GetLastObserver() const;                   // null when there is none
    std::vector<std::shared_ptr<DMLumedraDocObserver>> GetRunningOperations() const; // the newest first
    void CancelAllOperations(); // but those that change archives
    // Returns when the archive has it, by default that of the selected profile; else throws. The user sees that he
    // waits for it, and may cancel it.
    void StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location = nullptr);
    // The way for all changes of attributes, which nobody waits for.
    AttributeWriter& GetAttributeWriter();
    void MarkDiagnosed(DMDicomTreeElement& element);
    // For the end of the program: lets the archives finish what they are to store, copy or delete, at most that long.
    // The user may give it up. Hands back what is lost, a line for each.
    UnfinishedWriting FinishWriting(std::chrono::milliseconds limit);

    // The work list, and the part that fills it.
    WorkListQueries& GetQueries() { return *queries; }
    DMWorkList& GetCurrentWorkList(); // as the user sees it: empty while it is being filled
    DMWorkList& GetWorkList() { return *workList; }
    void UpdateTitle(); // the selected patient's name

    // Hanging protocols and what they show.
    // Those that fit the selected series, as they were found last or, with rebuild, anew.
    const std::vector<DMHangingProtocol>& FindMatchingHangingProtocols(bool rebuild);
    void ForgetMatchingHangingProtocols();
    DMHangingProtocol* GetSelectedHangingProtocol() const;
    void SelectHangingProtocol(const DMHangingProtocol& protocol); // by its name
    void SelectMatchingHangingProtocol();                          // the best one of those found last, if there is any
    void SelectHangingProtocolWithPrior();                         // likewise, to see earlier studies beside the newest
    bool BuildDisplaySets(); // for the selected protocol, as far as its monitors are there
    DMDisplaySetManager& GetDisplaySets();
    bool MergeDisplaySets();
    Elements GetImageLoadOrder() const; // of the selected images
    void OnImageLoaded(DMImage& image);
    DMFrameSelection& GetFrameSelection();

    // State that windows share.
    bool AreImagesShown() const { return imagesShown; } // all that are selected
    void SetImagesShown(bool shown) { imagesShown = shown; }
    bool IsLocked() const { return locked; } // the user cannot leave the images
    void SetLocked(bool isLocked) { locked = isLocked; }
    // Dialogs hold its elements: whoever comes from outside must not replace them.
    bool IsWorkListInUse() const { return workListInUse; }
    void SetWorkListInUse(bool isInUse) { workListInUse = isInUse; }
    void ForgetReports(); // they are told of anew when they are loaded
    const platform::AcceleratorTable& GetDefaultAccelerator() const { return accelerators; }
    void SetDefaultAccelerator(platform::AcceleratorTable table) { accelerators = std::move(table); }

private:
    void BeforeRemoval(const DMDicomTreeElement& ancestor);

    const std::unique_ptr<DocumentSettings> settings;
    const std::unique_ptr<ArchiveOperations> operations;
    const std::unique_ptr<DMWorkList> workList;
    const std::unique_ptr<DMWorkList> emptyWorkList;
    const std::unique_ptr<WorkListQueries> queries;
    const std::unique_ptr<ImageHanging> hanging;
    bool imagesShown = false;
    bool locked = false;
    bool workListInUse = false;
    platform::AcceleratorTable accelerators;
};
