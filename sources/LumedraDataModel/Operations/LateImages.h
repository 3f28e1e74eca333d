#pragma once

#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "LumedraDataModel/Operations/DiskNote.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/ImageChanges.h"

#include <QTimer>

#include <chrono>
#include <future>
#include <set>
#include <string>
#include <vector>

class DMDicomAttributesContainer;
class DMDicomTreeElement;
class DMImage;
class DMLumedraDoc;
class DMPACSProfile;

// What a scanner sends after its study was marked as diagnosed is in nobody's list of unread studies, and who deletes
// images may not know who has read them. So the archive is asked in the background, until it has answered some hours
// later, and whoever has marked the study is told until he has opened it again. Ending the program changes nothing.
// Likewise a scanner does not know that the study to which it sends has been moved.
class LateImages {
public:
    explicit LateImages(DMLumedraDoc& document);
    ~LateImages();

    void GoOnWithLastSession();
    // The study has just been marked, although the user knew that the archive has these changes.
    void Follow(const DMDicomTreeElement& study, const ImageChanges& known = {});
    void Forget(const DMDicomTreeElement& study);
    // By the user himself, who may have moved them into a known study
    void OnMovedOrDeleted(const std::vector<DMDicomTreeElement*>& images, const std::string& newStudy = {});
    // He has moved these images of one study to another patient, say, and given them these values. What the scanner
    // still sends comes to the former one, of which he may have been told just now.
    void FollowFormerStudy(const std::vector<DMDicomTreeElement*>& images, const std::string& newPlace,
                           const DMDicomAttributesContainer& newValues, bool isTold);
    // He has given this patient another ID, say. A device that sends one of his studies again does not know it.
    void FollowFormerPatient(const DMDicomTreeElement& patient, const DMDicomAttributesContainer& newValues);
    // Likewise this study, series or image, which has got another side, say.
    void FollowCorrected(DMDicomTreeElement& element, const DMDicomAttributesContainer& newValues);
    // For when the user turns to other images, or asks for a list. Returns at once.
    void Look();
    // The user wants to see what comes into this study, which he has read as it is listed.
    void Await(const DMDicomTreeElement& study);
    // All images of the opened studies have come, and viewports show these. Answers a late one that is not among them,
    // or its stack; without any there is no display set.
    DealtImages OnImagesShown(const std::set<const DMImage*>& shown);
    // Where the user goes on when he has seen the late images of which he was told. Null while he sees others.
    DMPACSProfile* FindInterruptedList() const;

private:
    using Clock = std::chrono::system_clock;

    struct Study {
        std::string uid;
        std::string archive;
        std::set<std::string> listed;                     // images when it was marked
        std::set<std::string> known;                      // to have come or gone since
        std::set<std::string> told;                       // to have come, when the user was told last
        std::chrono::steady_clock::time_point askedAgain; // if the user has not seen the study until then
        Clock::time_point marked;
        std::optional<DiskNote> note; // none for one that is only awaited
    };
    struct Question {
        Clock::time_point marked; // which tells the studies apart, but for one that others have moved
        DiskNote study;
        DMArchiveLocation archive;
    };
    struct Answer {
        Clock::time_point marked;
        std::string study;   // its UID
        Clock::duration age; // since it was marked, when the archive was asked
        std::string archive;
        std::optional<ImageChanges> changes;
        std::optional<NewPlace> newPlace; // of images that are gone
    };
    struct News {
        std::string text;
        std::string question;      // empty when nothing is left to show
        bool isInNewPlace = false; // what he has not seen
    };

    using Studies = std::vector<Study>;
    // Another archive may have it, too. What was corrected is followed apart from its images.
    Studies::iterator Find(const std::string& uid, const std::string& archive, bool isCorrection = false);
    Studies::iterator Find(const DMDicomTreeElement& study);
    Studies::iterator Find(const Answer& answer);
    void Forget(Studies::iterator study);
    void Follow(const DMDicomTreeElement& study, DiskNote::Fields fields);
    void FollowCorrection(const DMDicomTreeElement& study, DiskNote::Fields fields);
    void FollowNoted(DiskNote note, const DMArchiveLocation& archive);
    void FollowNewPlace(const Study& study, const NewPlace& place);
    static void AddKnown(Study& study, const std::set<std::string>& images);
    static void Renew(Study& study, DiskNote::Fields fields);
    void UpdateFormerStudies(const std::vector<DMDicomTreeElement*>& images, const DiskNote::Fields& change);
    std::string GetArchiveName() const; // of the opened studies
    static std::vector<Answer> Ask(const std::vector<Question>& questions, const std::stop_token& stop);
    bool IsOpened(const std::string& studyUid) const;
    static News Describe(const Study& study, const std::string& changes, const Answer& answer);
    void Tell();
    void TellOfLostCorrections(const std::vector<Answer>& answers);
    void Open(const std::string& study, const std::string& archive);

    DMLumedraDoc& document;
    Studies studies;
    std::string extendedStudy; // that was opened last to see late images
    platform::WeakPointer<DMPACSProfile> interruptedList;
    std::stop_source stop;
    std::future<std::vector<Answer>> answers; // until the user has been told
    bool isToLookAgain = false;               // as he has gone on before the archive had answered
    QTimer untilTold;
};
