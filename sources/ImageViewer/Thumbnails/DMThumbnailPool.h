#pragma once

#include <QImage>

#include <cstddef>
#include <list>
#include <map>

class DMDicomTreeElement;
class DMFrame;
class DMImage;

// Small pictures of frames, for all windows. The ones used longest ago make room for new ones.
class DMThumbnailPool {
public:
    static constexpr int pictureSize = 160;           // pixels of the longer side
    static constexpr std::size_t capacity = 32 << 20; // bytes

    // Null when the frame has none yet.
    const QImage* GetThumbnail(const DMFrame& frame);
    void AddThumbnail(const DMFrame& frame, QImage picture);
    void Flush() { *this = {}; }
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor); // before they are deleted

private:
    using Key = std::pair<const DMImage*, int>;
    struct Entry {
        Key key;
        QImage picture;
    };

    std::list<Entry> entries; // the one used last comes first
    std::map<Key, std::list<Entry>::iterator> places;
    std::size_t size = 0;
};

DMThumbnailPool& GetThumbnailPool();

// As the frame looks when it is opened. Null when it cannot be shown.
QImage RenderThumbnail(const DMFrame& frame);
