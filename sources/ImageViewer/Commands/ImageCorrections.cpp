#include "ImageViewer/Commands/ImageCorrections.h"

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
        if (std::ranges::find(selected, view.GetCurrentImage()) != selected.end())
            return true;
        const std::string others =
            selected.size() == 1 ? "Another image is" : std::to_string(selected.size()) + " other images are";
        return platform::ShowMessageBox({.text = others + " selected, and not the one that is shown here. A click "
                                                          "selects the shown one.\nGo on with what is selected?",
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
