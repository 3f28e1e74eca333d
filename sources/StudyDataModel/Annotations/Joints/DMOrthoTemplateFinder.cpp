#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFinder.h"

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataVisitor.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

namespace {

class FindVisitor : public DMOrthoTemplateDataVisitor {
public:
    FindVisitor(const DMOrthoTemplateFinder& templateFinder, DMOrthoTemplateDataVisitor& userVisitor)
        : finder(templateFinder), visitor(userVisitor) {}

    void Visit(const DMOrthoTemplateData& data) override {
        if (finder.Matches(data))
            visitor.Visit(data);
    }

private:
    const DMOrthoTemplateFinder& finder;
    DMOrthoTemplateDataVisitor& visitor;
};

template <class Value>
bool Agrees(const Value& criterion, const Value& value) {
    return criterion == Value() || criterion == value;
}

} // namespace

void DMOrthoTemplateFinder::Find(const DMOrthoTemplateManager& manager, DMOrthoTemplateDataVisitor& visitor) const {
    FindVisitor matching(*this, visitor);
    manager.Accept(matching);
}

bool DMOrthoTemplateFinder::Matches(const DMOrthoTemplateData& data) const {
    const DMOrthoTemplateDataId& id = data.GetId();
    return Agrees(arthroplastyType, data.GetArthroplastyType()) && Agrees(deviceName, id.deviceName) &&
           Agrees(imageOrientation, id.imageOrientation) && Agrees(side, id.side);
}
