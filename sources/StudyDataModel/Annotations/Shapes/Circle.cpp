#include "StudyDataModel/Annotations/Shapes/Circle.h"

#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMVector2d.h"

Circle Circle::Through(POINT first, POINT second, POINT third) {
    constexpr double greatestRadius = 10'000'000; // the arc of a greater circle is a straight line on any image
    const DMVector2d a(first);
    const DMVector2d b(second);
    const DMVector2d c(third);
    const double turn = (a.x - b.x) * (b.y - c.y) - (b.x - c.x) * (a.y - b.y);
    if (turn == 0)
        return {};
    const double ab = (a.Dot(a) - b.Dot(b)) / 2;
    const double bc = (b.Dot(b) - c.Dot(c)) / 2;
    const DMVector2d exact(((b.y - c.y) * ab - (a.y - b.y) * bc) / turn, ((a.x - b.x) * bc - (b.x - c.x) * ab) / turn);
    if ((exact - a).Length() > greatestRadius)
        return {};
    const POINT centre{static_cast<LONG>(exact.x + 0.5), static_cast<LONG>(exact.y + 0.5)};
    return {centre, DMAnnotation::Distance(centre, first)};
}

Circle Circle::Read(const AnnotationRecord& record) {
    return {record.ReadPoints<1>()[0], record.ReadReals<3>()[2]};
}

void Circle::AppendRecord(std::string& records, char letter, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, letter, std::array{centre}, coordinates);
    records.append(" ").append(FormatExactly(radius));
}
