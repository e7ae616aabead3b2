#include "exchange/exportedpoints.h"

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
