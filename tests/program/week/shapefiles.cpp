#include "readers.h"

#include <shapefil.h>

namespace week {

std::vector<Row> readDbf(const QString &path)
{
    const std::unique_ptr<DBFInfo, decltype(&DBFClose)> file(DBFOpen(qPrintable(path), "rb"), DBFClose);
    std::vector<Row> rows;
    for (int record = 0; file && record < DBFGetRecordCount(file.get()); ++record) {
        if (DBFIsRecordDeleted(file.get(), record))
            continue;
        Row &row = rows.emplace_back();
        for (int field = 0; field < DBFGetFieldCount(file.get()); ++field) {
            char name[XBASE_FLDNAME_LEN_READ + 1];
            DBFGetFieldInfo(file.get(), field, name, nullptr, nullptr);
            row[name] = QString::fromUtf8(DBFReadStringAttribute(file.get(), record, field)).trimmed();
        }
    }
    return rows;
}

std::vector<Line> readShapes(const QString &path)
{
    const std::unique_ptr<SHPInfo, decltype(&SHPClose)> file(SHPOpen(qPrintable(path), "rb"), SHPClose);
    std::vector<Line> shapes;
    for (int record = 0; file && record < file->nRecords; ++record) {
        const std::unique_ptr<SHPObject, decltype(&SHPDestroyObject)> shape(
            SHPReadObject(file.get(), record), SHPDestroyObject);
        Line &vertices = shapes.emplace_back();
        for (int i = 0; shape && i < shape->nVertices; ++i)
            vertices.push_back({shape->padfX[i], shape->padfY[i], shape->padfZ[i]});
    }
    return shapes;
}

} // namespace week
