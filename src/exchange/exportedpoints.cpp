#include "exchange/exportedpoints.h"

#include "exchange/outcome.h"
#include "foundation/text.h"
#include "text_datamodel.h"
#include "text_exchange.h"

QString exportedCode(const CgPoint &point)
{
    static const QString noCode = CLoadStr(text::NoDescriptionCode);
    const QString code = point.hasValue_Code() ? point.getCode() : point.getDesc();
    return code == noCode ? QString() : code;
}

QString remarkOnLandXmlNames(CgPointsQM &points)
{
    QStringList changes;
    for (const int record : exportedRecords(points)) {
        const CgPointQM *point = points.pointOfRecord(record);
        const QString name = point ? point->getName() : QString();
        if (const QString written = name.contains(u' ') ? point->nameInFile() : name; written != name)
            changes << CLoadStr(text::ExchangeNameChange).arg(name, written);
    }
    return changes.isEmpty() ? QString() : CLoadStr(text::ExchangeNamesChanged).arg(shortList(changes));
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
