#include "ImageViewer/Commands/ImageCorrections.h"

#include "ImageViewer/Commands/StudyQuestions.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "WorklistViewer/QualityControl/QualityControlCommands.h"

#include <set>

namespace {

class ShownImageCommands : public QualityControlCommands {
public:
    explicit ShownImageCommands(DMFrameView& view) : QualityControlCommands(view.GetLumedraDocument()), view(view) {}

private:
    DMImage* FindImage(int /*level*/) const override { return view.GetCurrentImage(); }

    Images GetSelectedImages() const override {
        Images images = document.GetFrameSelection().GetSelectedImages();
        std::set<DMImage*> found; // each once, however many of its frames are marked
        std::erase_if(images, [&](DMImage* image) { return !found.insert(image).second; });
        return images;
    }

    // What was clicked stays selected when the user scrolls on.
    bool AreMeant(const Images& selected) const override {
        const bool isShownOneSelected = std::ranges::find(selected, view.GetCurrentImage()) != selected.end();
        const std::string others =
            selected.size() == 1 ? "Another image is" : std::to_string(selected.size()) + " other images are";
        return (isShownOneSelected || Confirms(others, "what is selected")) && IsSelectionComplete(document);
    }

    bool IsFoundOneMeant(int level) const override {
        return IsShownOneMeant(level) &&
               (level != level::Image ||
                AreOpenedImagesLoaded(*view.GetCurrentImage()->GetAncestor(level::Patient), document.GetDisplaySets()));
    }

    // What was clicked may be on another monitor than the menu.
    bool IsShownOneMeant(int level) const {
        const bool isPatient = level == level::Patient || level == level::Image; // all his loaded images
        const int common = isPatient ? level::Patient : level;
        const auto* const shown = view.GetCurrentImage()->GetAncestor(common);
        const Images selected = GetSelectedImages();
        const auto isOfShown = [&](const DMImage* image) { return image->GetAncestor(common) == shown; };
        if (selected.empty() || std::ranges::any_of(selected, isOfShown))
            return true;
        const std::string name = isPatient ? "patient" : common == level::Study ? "study" : "series";
        return Confirms("Another " + name + " is", "the " + name + " that is shown here");
    }

    static bool Confirms(const std::string& othersAre, const std::string& concerned) {
        return platform::ShowMessageBox({.text = othersAre +
                                                 " selected, and not the one that is shown here. A click "
                                                 "selects the shown one.\nGo on with " +
                                                 concerned + "?",
                                         .buttons = platform::MessageBoxButtons::YesNo,
                                         .defaultIsNo = true}) == platform::IDYES;
    }

    void PrepareChange() override { view.SaveChanges(); }

    DMFrameView& view;
};

} // namespace

ImageCorrections::ImageCorrections(DMFrameView& view) : ViewportCommands(view) {
    AddCommandGroup(std::make_unique<ShownImageCommands>(view));
}
