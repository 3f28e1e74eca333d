#pragma once

#include "Platform/Windows/WeakPointer.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Workflows/StudyNews.h"

#include <functional>
#include <map>
#include <string>
#include <thread>

// The studies that the user has marked as diagnosed since the program began. What a scanner sends for them later is in
// no list of unread studies. For the user-interface thread.
class MarkedStudies : public platform::WeakTarget {
public:
    explicit MarkedStudies(std::function<void()> onNews) : onNews(std::move(onNews)) {}

    // Although the user knows that it has these images, too.
    void Add(const DMDicomTreeElement& study, const DMArchiveLocation& archive, std::set<std::string> knownImages);
    void Forget(const DMDicomTreeElement& study); // he sees it again
    void Look();                                  // whether any has got more images. Returns at once.
    std::string Describe() const; // "3 images have come since you marked Doe, John (4711), study of 24-12-2026."

private:
    struct Study {
        ListedStudy listed;
        DMArchiveLocation archive;
        std::string description;
        std::set<std::string> knownImages; // besides those that are listed
        std::size_t count;                 // of all that it has, also of reports, when it was looked into last
        std::size_t newImages = 0;
    };
    using Studies = std::map<std::string, Study>; // by their UIDs

    static void AskFor(Studies& studies, const std::stop_token& stop);
    void Take(const Studies& asked);

    const std::function<void()> onNews;
    Studies studies;
    std::jthread asking;
    bool isAsking = false;
};
