#include "ImageViewer/Thumbnails/DMThumbnailPool.h"

#include "ImageViewer/VideoOutputs/ScaleBitmap.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "ImageViewer/Views/ImageReduction.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "Platform/Drawing/Drawing.h"

DMThumbnailPool& GetThumbnailPool() {
    static DMThumbnailPool pool;
    return pool;
}

const QImage* DMThumbnailPool::GetThumbnail(const DMFrame& frame) {
    const auto found = places.find({frame.GetImage(), frame.GetFrameNumber()});
    if (found == places.end())
        return nullptr;
    entries.splice(entries.begin(), entries, found->second);
    return &entries.front().picture;
}

void DMThumbnailPool::AddThumbnail(const DMFrame& frame, QImage picture) {
    const Key key{frame.GetImage(), frame.GetFrameNumber()};
    if (places.contains(key))
        return;
    size += static_cast<std::size_t>(picture.sizeInBytes());
    entries.push_front({key, std::move(picture)});
    places[key] = entries.begin();
    while (size > capacity && entries.size() > 1) {
        size -= static_cast<std::size_t>(entries.back().picture.sizeInBytes());
        places.erase(entries.back().key);
        entries.pop_back();
    }
}

void DMThumbnailPool::ReleaseElementsBelow(const DMDicomTreeElement& ancestor) {
    std::erase_if(entries, [&](const Entry& entry) {
        if (!entry.key.first->IsDescendantOf(ancestor))
            return false;
        size -= static_cast<std::size_t>(entry.picture.sizeInBytes());
        places.erase(entry.key);
        return true;
    });
}

QImage RenderThumbnail(const DMFrame& frame) {
    try {
        DMPresentationStateManager state(frame);
        state.SetViewPortSize({DMThumbnailPool::pictureSize, DMThumbnailPool::pictureSize});
        state.Fit();
        state.UpdateDisplayedImageArea();
        DMGdiplusBitmap bitmap;
        const int reduction = ComputeReductionLevel(state, ReductionContext::Thumbnails);
        if (!state.GetMediator().Render(state, bitmap, reduction))
            return {};
        const RECT place = state.GetTransformation().ImageToDisplayIntRect(state.GetDisplayedImageArea());
        QImage picture(std::max(place.Width(), 1), std::max(place.Height(), 1), QImage::Format_RGB32);
        ScaleBitmap(bitmap, picture, platform::ToRect(picture.rect()), Scaling::Smooth, false);
        return picture;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        return {};
    }
}
