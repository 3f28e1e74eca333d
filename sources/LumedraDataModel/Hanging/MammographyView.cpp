#include "LumedraDataModel/Hanging/MammographyView.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>
#include <tuple>

namespace {

std::string GetValue(const DMDicomTreeElement& image, std::uint32_t tag) {
    return platform::ToUpper(image.GetAttributeValue(tag, Relatives::All).value_or(""));
}

std::string GetCodedView(const DMDicomTreeElement& element) {
    constexpr std::pair<std::string_view, const char*> views[] = {
        {"R-10242", "CC"}, {"399162004", "CC"}, {"R-10226", "MLO"}, {"399368009", "MLO"}};
    const auto* const image = dynamic_cast<const DMImage*>(&element);
    std::string code;
    if (image && image->GetDataset())
        image->GetDataset()->GetSequenceItemString(tag::ViewCodeSequence, tag::CodeValue, code);
    const auto* const found = std::ranges::find(views, code, &std::pair<std::string_view, const char*>::first);
    return found == std::end(views) ? code : found->second;
}

} // namespace

std::string GetSide(const DMDicomTreeElement& image) {
    for (const auto tag : {tag::ImageLaterality, tag::Laterality})
        if (const auto side = GetValue(image, tag); !side.empty())
            return side == "R" || side == "L" ? side : "";
    return {};
}

bool MammographyView::operator<(const MammographyView& other) const {
    const auto getPlace = [](const MammographyView& shown) {
        return std::tuple(shown.view != "CC", shown.view != "MLO", shown.view, shown.side != "R");
    };
    return getPlace(*this) < getPlace(other);
}

bool IsMammogram(const DMDicomTreeElement& element) {
    if (!HasModality(element, {"CR", "DX"}))
        return HasModality(element, {"MG"});
    const auto showsBreast = [](const DMDicomTreeElement& shown) {
        return GetValue(shown, tag::BodyPartExamined) == "BREAST";
    };
    return showsBreast(element) || // many archives do not tell, but the images do
           std::ranges::any_of(element.GetChildren(), [&](const auto& image) { return showsBreast(*image); });
}

bool MammographyView::IsStandard() const {
    return !side.empty() && (view == "CC" || view == "MLO");
}

MammographyView GetMammographyView(const DMDicomTreeElement& image) {
    MammographyView shown{GetSide(image), GetValue(image, tag::ViewPosition)};
    if (shown.view.empty())
        shown.view = GetCodedView(image);
    for (const std::string side : {"R", "L"}) // some detectors name both together
        for (const std::string view : {"CC", "MLO"})
            if (shown.view == side + view)
                return {side, view};
    return shown;
}

std::string GetViewModifiers(const DMImage& image) {
    std::string modifiers, code;
    DMDataset view, modifier;
    if (image.GetDataset() &&
        image.GetDataset()->GetSequenceItem(tag::ViewCodeSequence, 0, view) == DMBasicErrorCode::SUCCESS)
        for (std::size_t index = 0;
             view.GetSequenceItem(tag::ViewModifierCodeSequence, index, modifier) == DMBasicErrorCode::SUCCESS; ++index)
            if (modifier.FindString(tag::CodeValue, code) == DMBasicErrorCode::SUCCESS)
                modifiers += code + " ";
    if (modifiers.empty() && image.GetMagnification() > 1) // the code is chosen by hand
        modifiers = "magnified";
    return modifiers;
}

std::string GetKind(const DMImage& image) {
    return GetValue(image, tag::SOPClassUID) + GetValue(image, tag::ImageType) + GetViewModifiers(image);
}
