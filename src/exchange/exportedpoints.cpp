#include "exchange/exportedpoints.h"

#include "exchange/outcome.h"
#include "foundation/text.h"
#include "text_datamodel.h"

QString exportedCode(const CgPoint &point)
{
    static const QString noCode = CLoadStr(text::NoDescriptionCode);
    const QString code = point.hasValue_Code() ? point.getCode() : point.getDesc();
    return code == noCode ? QString() : code;
}

std::vector<int> exportedRecords(CgPointsQM &points)
{
    std::vector<int> records;
    for (const int record : points.table().RelateRecords(1)) {
        const CgPointQM *point = points.pointOfRecord(record);
        if (point && point->hasValue_Easting() && point->hasValue_Northing())
            records.push_back(record);
    }
    return records;
}

QString remarkOnElevations(int text, CgPointsQM &points)
{
    QStringList names;
    for (const int record : exportedRecords(points))
        if (const CgPointQM *point = points.pointOfRecord(record); !isDefined(point->getElevation()))
            names << point->getName();
    return remarkOnPoints(text, names);
}
