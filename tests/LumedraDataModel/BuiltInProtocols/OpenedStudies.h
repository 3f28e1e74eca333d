#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/Settings/Viewing/DefaultWindowLevels.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// A document with the built-in protocols whose user opens studies of one patient. As from an archive, their series are
// known at first, their images come later.
class OpenedStudies {
public:
    using Datasets = std::vector<std::unique_ptr<DMDataset>>;

    explicit OpenedStudies(Datasets images, std::size_t monitorsWithGrids = 1) {
        document.GetMonitorManager().CreateDefaultVirtualMonitors(0);
        CreateDefaultWindowLevels(document.GetWindowLevelManager());
        CreateDefaultHangingProtocols(document.GetHangingProtocolManager(), document.GetDicomOverlayConfigurations(),
                                      document.GetWindowLevelManager(), monitorsWithGrids);
        for (auto& image : images)
            Add(std::move(image));
        document.GetWorkList().SetSelected(true, false, true);
    }

    DMLumedraDoc& GetDocument() { return document; }

    const std::string& ChooseProtocol() {
        document.GetHanging().FindMatchingHangingProtocols(true);
        document.GetHanging().SelectMatchingHangingProtocol();
        return document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName();
    }

    // In the selected protocol. Images whose UIDs begin with these digits cannot be loaded.
    Deal View(const std::string& lost = "none") {
        document.GetHanging().BuildDisplaySets();
        for (auto* const element : document.GetHanging().GetImageLoadOrder()) {
            auto& image = dynamic_cast<DMImage&>(*element);
            if (image.GetAttributeValue(tag::SOPInstanceUID)->starts_with(lost))
                continue;
            if (auto dataset = std::move(datasets[&image])) {
                image.SetDataset(std::move(dataset));
                image.ValidateDataset();
            }
            if (image.IsLoaded())
                document.GetHanging().OnImageLoaded(image);
        }
        return DealDisplaySets(document.GetDisplaySets(), ImagesToCome::None);
    }

    static DMFrame GetFirstFrame(const DealtImages& images) {
        if (images.firstFrame)
            return *images.firstFrame;
        DMNavigatableFrameList sorted;
        sorted.SetSortMethod(std::shared_ptr(DMImageSortingData().CreateSortMethod()));
        sorted.AddFrames(images.displaySet->GetFrameList());
        return *sorted.GetFrame(0);
    }

private:
    void Add(std::unique_ptr<DMDataset> dataset) {
        DMDicomTreeElement* parent = &document.GetWorkList();
        for (const auto& [level, tag] : {std::pair(level::Patient, tag::PatientID),
                                         {level::Study, tag::StudyInstanceUID},
                                         {level::Series, tag::SeriesInstanceUID}}) {
            std::string uid;
            dataset->FindString(tag, uid);
            auto& element = elements[uid];
            if (!element) {
                parent->AddChild(CreateTreeElement(*dataset, level));
                element = parent->GetChildren().back().get();
                element->SetAttributeValue(tag, uid);
            }
            parent = element;
        }
        auto image = std::make_unique<DMImage>();
        for (const auto tag : {tag::SOPInstanceUID, tag::SOPClassUID, tag::InstanceNumber, tag::NumberOfFrames}) {
            std::string value;
            dataset->GetValueString(tag, value);
            image->SetAttributeValue(tag, value);
        }
        datasets[image.get()] = std::move(dataset);
        parent->AddChild(std::move(image));
    }

    DMLumedraDoc document;
    std::map<std::string, DMDicomTreeElement*> elements;           // by their UIDs
    std::map<const DMImage*, std::unique_ptr<DMDataset>> datasets; // that have not come yet
};
