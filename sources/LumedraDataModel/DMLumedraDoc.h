#pragma once

#include "LumedraDataModel/ArchiveOperations.h"
#include "LumedraDataModel/DMArchiveLocationList.h"
#include "LumedraDataModel/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/DMDisplaySetManager.h"
#include "LumedraDataModel/DMPACSProfileFolderList.h"
#include "LumedraDataModel/DMPrinterList.h"
#include "LumedraDataModel/DMSearchFilterList.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "LumedraInfrastructure/DMPerformanceTracker.h"
#include "Platform/Document.h"
#include "Platform/KeyCodes.h"
#include "StudyDataModel/DMFrameSelection.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMNavigationConfiguration.h"
#include "StudyDataModel/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/DMWindowLevelManager.h"
#include "StudyDataModel/DMWorkList.h"

#include <memory>
#include <string>
#include <vector>

class DMDataset;
class DamagedSettings;

// The one document of the program: it owns what the program knows, and its views show it. Settings are loaded when the
// program starts; most are saved as soon as they change, the others when it ends. For the user-interface thread.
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
    DMPACSProfileManager& GetPACSProfileManager() { return profileManager; }
    DMPACSProfileFolderList& GetPACSProfileFolders() { return profileFolders; }
    DMSearchFilterList& GetSearchFilters() { return searchFilters; }
    DMArchiveLocationList& GetArchiveLocations() { return archiveLocations; }
    DMDicomNetworkConfiguration& GetDicomNetwork() { return dicomNetwork; }
    DMPrinterList& GetPrinters() { return printers; }
    DMDicomOverlayConfigurationList& GetDicomOverlayConfigurations() { return overlayConfigurations; }
    DMWindowLevelManager& GetWindowLevelManager() { return windowLevelManager; }
    DMHangingProtocolManager& GetHangingProtocolManager() { return hangingProtocolManager; }
    void SaveHangingProtocols(); // to be called whenever they were edited
    const DMPictorialIndexConfiguration& GetPictorialIndexConfiguration() const { return pictorialIndex; }
    void SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration); // and saves it
    const DMNavigationConfiguration& GetNavigationConfiguration() const { return navigation; }
    void SetNavigationConfiguration(const DMNavigationConfiguration& configuration); // and saves it

    // Monitors. To map virtual ones to others, assign an edited copy of the manager: it is saved at the end.
    DMMonitorManager& GetMonitorManager() { return monitorManager; }
    // These save the change, or tell the user why it cannot be made. Without an existing monitor a new one is added.
    void AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited);
    void DeleteVirtualMonitor(const std::string& name);

    // Archive operations. Each is an observer of its own, which tells the main window of it.
    void SetMainWindow(const platform::WindowHandle& window) { operations.SetMainWindow(window); }
    const platform::WindowHandle& GetMainWindow() const { return operations.GetMainWindow(); }
    std::shared_ptr<DMLumedraDocObserver> CreateObserver() { return operations.CreateObserver(); }
    std::shared_ptr<DMLumedraDocObserver> GetLastObserver() const { return operations.GetLastObserver(); }
    std::vector<std::shared_ptr<DMLumedraDocObserver>> GetRunningOperations() const { return operations.GetRunning(); }
    bool IsIdle() const { return operations.GetQueries(workList).empty(); } // the work list has what it was asked for
    void CancelAllOperations() { operations.CancelAll(); }                  // but those that change archives
    // Returns when the archive has it, by default that of the selected profile; else throws. The user sees that he
    // waits for it, and may cancel it.
    void StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location = nullptr);
    // The way for all changes of attributes, which nobody waits for.
    AttributeWriter& GetAttributeWriter() { return operations.GetAttributeWriter(); }
    void MarkDiagnosed(DMDicomTreeElement& element);
    // For the end of the program: lets the archives finish what they are to store, copy or delete, at most that long.
    // The user may give it up. Hands back what is lost, a line for each.
    std::vector<std::string> FinishWriting(std::chrono::milliseconds limit) { return operations.FinishWriting(limit); }

    // Queries. Their results come to OnWorkListDataLoaded by way of the main window.
    void ActivatePACSProfile(DMPACSProfile* profile);
    // Asks the master archive, and returns when the work list is filled.
    void QueryWithAdHocProfile(const DMSearchFilter& searchFilter, const DMSelectionFilter& selectionFilter,
                               bool showWorkListViewer);
    bool ShowsImagesAfterQuery() const { return showsImagesAfterQuery; }
    void SetShowsImagesAfterQuery(bool show) { showsImagesAfterQuery = show; }

    // The work list as the user sees it: empty while it is being filled.
    DMWorkList& GetCurrentWorkList() { return IsWorkListBeingFilled() ? emptyWorkList : workList; }
    DMWorkList& GetWorkList() { return workList; } // as it is
    // For lists that have nothing to show: because there is nothing, or because nobody knows.
    std::string DescribeEmptyWorkList() const;
    // Asks the archive for what is below the element, if that is not known yet (true); else selects or deselects. What
    // is asked for later takes the place of what is still under way.
    bool ExpandTreeElement(DMDicomTreeElement* element, bool expand);
    bool ExpandTreeElements(const Elements& toExpand, const Elements& toCollapse);
    void OnWorkListDataLoaded(DMDicomTreeElement& element); // by a query of this element
    void OnQueryFailed(const DMLumedraDocObserver& query);  // of which the user has been told
    void ShowLoadedElements(int level); // tells the views what the work list has now, and what is selected
    void OpenStudiesFromXml(const std::string& text); // as an information system sends them
    void ClearSelection();
    void UpdateTitle();            // the selected patient's name
    int ReleaseUnselectedImages(); // the number of images that were deleted

    // Hanging protocols and what they show.
    // Those that fit the selected series, as they were found last or, with rebuild, anew.
    const std::vector<DMHangingProtocol>& FindMatchingHangingProtocols(bool rebuild);
    DMHangingProtocol* GetSelectedHangingProtocol() const {
        return hangingProtocolManager.GetSelectedHangingProtocol();
    }
    void SelectHangingProtocol(const DMHangingProtocol& protocol); // by its name
    void SelectMatchingHangingProtocol();                          // the best one of those found last, if there is any
    bool BuildDisplaySets(std::size_t maximumNumberOfMonitors);    // see DMDisplaySetManager
    DMDisplaySetManager& GetDisplaySets() { return displaySets; }
    bool MergeDisplaySets();
    Elements GetImageLoadOrder() const; // of the selected images
    void OnImageLoaded(DMImage& image);
    DMFrameSelection& GetFrameSelection() { return frameSelection; }

    // State that windows share.
    bool AreImagesShown() const { return imagesShown; } // all that are selected
    void SetImagesShown(bool shown) { imagesShown = shown; }
    bool IsLocked() const { return locked; } // the user cannot leave the images
    void SetLocked(bool isLocked) { locked = isLocked; }
    bool HasStructuredReport() const { return hasStructuredReport; } // among the loaded images
    void SetHasStructuredReport(bool has) { hasStructuredReport = has; }
    const platform::AcceleratorTable& GetDefaultAccelerator() const { return accelerators; }
    void SetDefaultAccelerator(platform::AcceleratorTable table) { accelerators = std::move(table); }
    // The view before this one, which then becomes it; null after the first one, and then the last one again.
    platform::View* GetPreviousView(platform::View*& position) const;

private:
    void LoadHangingProtocols(DamagedSettings& damage);
    void LoadVirtualMonitors();
    void SaveVirtualMonitors();
    void LoadSelectedPatient();
    void SaveSelectedPatient();
    void SaveWindowLevels();
    void SavePictorialIndexConfiguration();
    void SaveNavigationConfiguration();

    void BeforeRemoval(const DMDicomTreeElement& ancestor);
    void QueryElement(DMDicomTreeElement& element);
    bool IsWorkListBeingFilled() const;
    void TraceWorkListLoading(int level, const std::string& step);
    DMPACSProfile& PrepareAdHocProfile(bool showWorkListViewer);

    // Whatever refers to something else comes after it.
    DMMonitorManager monitorManager;
    std::vector<DMVirtualMonitor> virtualMonitorsAtStart;
    DMPACSProfileManager profileManager;
    DMSearchFilterList searchFilters{profileManager};
    DMArchiveLocationList archiveLocations{profileManager};
    DMPACSProfileFolderList profileFolders{profileManager, archiveLocations, searchFilters};
    DMDicomNetworkConfiguration dicomNetwork;
    DMPrinterList printers;
    DMHangingProtocolManager hangingProtocolManager;
    DMWindowLevelManager windowLevelManager{hangingProtocolManager};
    DMDicomOverlayConfigurationList overlayConfigurations{hangingProtocolManager};
    DMPictorialIndexConfiguration pictorialIndex;
    DMNavigationConfiguration navigation;
    bool hasBuiltInProtocols = false; // which are saved at the end

    DMWorkList workList;
    DMWorkList emptyWorkList;
    DMSearchFilter adHocSearchFilter;
    DMPerformanceTracker loadingTime{"Worklist loading performance measurement:\n"};
    bool showsImagesAfterQuery = false;

    ArchiveOperations operations;

    std::vector<DMHangingProtocol> candidateProtocols;
    DMDisplaySetManager displaySets{workList, hangingProtocolManager, pictorialIndex};
    DMFrameSelection frameSelection;

    bool imagesShown = false;
    bool locked = false;
    bool hasStructuredReport = false;
    platform::AcceleratorTable accelerators;
};
