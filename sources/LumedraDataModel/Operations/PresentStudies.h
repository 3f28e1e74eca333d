#pragma once

#include "Platform/Windows/WeakPointer.h"

#include <functional>
#include <memory>
#include <vector>

class DMDicomObserver;
class DMDicomTreeElement;
class DMLumedraDoc;

// The selected studies, which may have been listed long ago, as their archive has them now. It is asked in the
// background. What is not known when this goes is not wanted any more.
class PresentStudies : public platform::WeakTarget {
public:
    // Gets each study once it is known: as it is listed, and as the archive has it.
    using Take = std::function<void(DMDicomTreeElement& listed, DMDicomTreeElement& present)>;

    explicit PresentStudies(DMLumedraDoc& document, Take take = {}, std::function<void()> onEnd = {});
    ~PresentStudies();

    bool IsAsking() const;
    bool AreKnown() const; // else the archive has not told, or not all
    bool AreStillSelected() const;
    // What has come since the studies were listed. Where the user has chosen among series or images, no others join
    // them.
    bool HasNewImages() const { return !FindNewElements().empty(); } // or reports and the like
    struct News {
        std::size_t images = 0;
        std::size_t reports = 0; // and comments
    };
    News CountNews() const;
    void ListNewImages();                                // with all else; selects them
    void LeaveAsListed(const DMDicomTreeElement& study); // has no new images from now on
    // Open images that their archive seems to have moved to another patient, or not to have any more.
    std::vector<const DMDicomTreeElement*> FindMovedImages() const;

private:
    class Answers;

    struct Study {
        platform::WeakPointer<DMDicomTreeElement> listed;
        DMDicomTreeElement* present = nullptr;
        bool isKnown = false;
        bool isLeftAsListed = false;
    };
    struct NewElement {
        DMDicomTreeElement* parent; // in the work list
        DMDicomTreeElement* element;
    };

    void OnKnown(const DMDicomTreeElement& present);
    std::vector<NewElement> FindNewElements() const;
    static void AddNewElements(DMDicomTreeElement& listed, const DMDicomTreeElement& present,
                               std::vector<NewElement>& found);

    DMLumedraDoc& document;
    const Take take;
    const std::function<void()> onEnd;
    std::unique_ptr<DMDicomTreeElement> patient; // beside the work list
    std::vector<Study> studies;
    std::shared_ptr<DMDicomObserver> answers;
};

// Where the user has chosen among series or images, or an information system has, no others join them.
bool IsWantedWhole(const DMDicomTreeElement& study);

// For images that are to leave this workstation: lists those, too, that have come since. False when the user gives it
// up because the archive does not tell them, or not soon.
bool ListNewImages(DMLumedraDoc& document, PresentStudies::Take take = {});
