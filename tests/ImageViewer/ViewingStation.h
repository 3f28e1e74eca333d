#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Thumbnails/DMThumbnailPool.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <map>

// The image viewer of the first monitor with its document. Studies come from memory in place of an archive.
class ViewingStation {
    const EmptySettings settings;
    // After the document has gone, what it still has to store is given up before the process may end.
    const struct ArchiveOperations {
        ~ArchiveOperations() { DMDicomTasking::DestroyInstance(); }
    } operations;

public:
    ViewingStation() { document.OnNewDocument(); }
    ~ViewingStation() {
        delete window;
        GetThumbnailPool().Flush(); // which is there for all that come later
    }

    // Selected in the work list, as after a query. The images themselves are still to arrive.
    std::vector<DMImage*> AddImages(const samples::Images& images);
    // Shows the viewports of the protocol, with the images that are there. Without one: a grid.
    void Hang(const DMHangingProtocol& protocol);
    void Hang(int rows = 1, int columns = 1) { Hang({{DMHangingProtocolMonitor(true, rows, columns, true)}, "Grid"}); }
    void Receive(DMImage& image);
    void ReceiveAll(); // and the load ends
    // All of it
    std::vector<DMImage*> Show(const samples::Images& images, int rows = 1, int columns = 1);

    // Where nobody corrects them
    void TakeImagesFromDisc() { document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&disc); }

    DMFrameView& GetView(int index = 0) { return *window->findChildren<DMFrameView*>().at(index); }

    DMLumedraDoc document;
    DMImageViewerFrameWnd* window = nullptr;

private:
    DMArchiveLocation disc{"Disc", "", false};
    static DMDicomTreeElement& Provide(DMDicomTreeElement& parent, const DMDataset& dataset, std::uint32_t uid);

    std::map<DMImage*, std::unique_ptr<DMDataset>> expected;
};

inline samples::Images InOneStudy(samples::Images images) {
    for (auto& makeImage : images)
        makeImage = [makeOriginal = makeImage] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_StudyInstanceUID, "1.2.3");
            return image;
        };
    return images;
}

// One series of small slices, without the localizer
inline samples::Images CtSlices(int count, int examination = 1, const std::string& date = "20240311") {
    auto images = samples::CtThorax({.number = examination, .date = date, .matrix = 64, .images = count});
    images.erase(images.begin());
    return images;
}

inline samples::Images Join(samples::Images images, const samples::Images& others) {
    images.insert(images.end(), others.begin(), others.end());
    return images;
}

inline samples::Images InSeries(const std::string& uid, samples::Images images) {
    for (auto& makeImage : images)
        makeImage = [uid, makeOriginal = makeImage] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_SeriesInstanceUID, uid.c_str());
            OFString instance;
            image->findAndGetOFString(DCM_SOPInstanceUID, instance);
            image->putAndInsertString(DCM_SOPInstanceUID, (instance + uid.substr(1)).c_str());
            return image;
        };
    return images;
}

inline samples::Images AsCaptures(const std::string& description, samples::Images images) {
    for (auto& makeImage : images)
        makeImage = [description, makeOriginal = makeImage] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_SOPClassUID, UID_SecondaryCaptureImageStorage);
            image->putAndInsertString(DCM_SeriesDescription, description.c_str());
            return image;
        };
    return images;
}

// The child of the parent to which the data set belongs
inline DMDicomTreeElement& ViewingStation::Provide(DMDicomTreeElement& parent, const DMDataset& dataset,
                                                   std::uint32_t uid) {
    std::string value;
    dataset.GetValueString(uid, value);
    for (const auto& child : parent.GetChildren())
        if (child->GetAttributeValue(uid) == value)
            return *child;
    parent.AddChild(CreateTreeElement(dataset, parent.GetLevel() - 1));
    parent.GetChildren().back()->SetAttributeValue(uid, value);
    return *parent.GetChildren().back();
}

inline std::vector<DMImage*> ViewingStation::AddImages(const samples::Images& images) {
    std::vector<DMImage*> added;
    for (const auto& make : images) {
        auto dataset = std::make_unique<DMDataset>(make());
        auto& patient = Provide(document.GetWorkList(), *dataset, tag::PatientID);
        auto& study = Provide(patient, *dataset, tag::StudyInstanceUID);
        auto& series = Provide(study, *dataset, tag::SeriesInstanceUID);
        auto image = std::make_unique<DMImage>();
        for (const auto tag : {tag::SOPInstanceUID, tag::SOPClassUID, tag::InstanceNumber}) {
            std::string value;
            dataset->GetValueString(tag, value);
            image->SetAttributeValue(tag, value);
        }
        added.push_back(image.get());
        series.AddChild(std::move(image));
        expected[added.back()] = std::move(dataset);
    }
    document.GetWorkList().SetSelected(true, false, true);
    return added;
}

inline void ViewingStation::Hang(const DMHangingProtocol& protocol) {
    auto& protocols = document.GetHangingProtocolManager();
    protocols.RemoveAllHangingProtocols();
    protocols.AddHangingProtocol(protocol);
    protocols.SelectHangingProtocol(0);
    document.GetHanging().BuildDisplaySets();
    if (window) {
        window->RebuildLayout();
    } else {
        window = new DMImageViewerFrameWnd;
        window->LoadFrame(document);
        window->resize(1000, 800);
        window->InitialUpdate(true);
    }
    for (auto* element : document.GetWorkList().GetSelectedImageElements())
        if (auto& image = dynamic_cast<DMImage&>(*element); image.IsLoaded())
            document.GetHanging().OnImageLoaded(image);
    document.GetHanging().OnLoadedImagesFiled();
}

inline void ViewingStation::Receive(DMImage& image) {
    image.SetDataset(std::move(expected.at(&image)));
    image.ValidateDataset();
    expected.erase(&image);
    if (image.IsLoaded())
        document.GetHanging().OnImageLoaded(image);
}

inline void ViewingStation::ReceiveAll() {
    while (!expected.empty())
        Receive(*expected.begin()->first);
    document.UpdateAllViews(nullptr, hint::ImagesPlaced);
}

inline std::vector<DMImage*> ViewingStation::Show(const samples::Images& images, int rows, int columns) {
    auto added = AddImages(images);
    Hang(rows, columns);
    ReceiveAll();
    return added;
}
