#include "exchange/shapefile/shapeset.h"

#include "exchange/shapefile/memoryfiles.h"
#include "kit/table/codepage.h"

#include <QDate>

namespace {

constexpr int widestField = 254;

} // namespace

ShapeSet::ShapeSet(const QString &name, Kind kind, std::vector<Field> fields)
    : m_name(name),
      m_kind(kind),
      m_fields(std::move(fields))
{
}

void ShapeSet::add(const std::vector<PntXYZ> &vertices, const QStringList &values)
{
    m_vertexCounts.push_back(int(vertices.size()));
    for (const PntXYZ &vertex : vertices) {
        m_x.push_back(vertex.x);
        m_y.push_back(vertex.y);
        m_z.push_back(isDefined(vertex.z) ? vertex.z : 0);
    }
    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        const QByteArray bytes = cutToWholeLetters(values.value(qsizetype(i)).toUtf8(), widestField);
        m_fields[i].width = std::max(m_fields[i].width, int(bytes.size()));
        m_values.append(char(bytes.size())).append(bytes);
    }
}

bool ShapeSet::writeShapes(MemoryFiles &files) const
{
    const int type = m_kind == Points ? SHPT_POINTZ : SHPT_ARCZ;
    const std::unique_ptr<SHPInfo, decltype(&SHPClose)> file(
        SHPCreateLL(MemoryFiles::name, type, files.hooks()), SHPClose);
    std::size_t first = 0;
    std::vector<double> measures;
    for (const int count : m_vertexCounts) {
        measures.resize(std::size_t(count));
        const std::unique_ptr<SHPObject, decltype(&SHPDestroyObject)> shape(
            SHPCreateObject(count ? type : SHPT_NULL, -1, 0, nullptr, nullptr, count, m_x.data() + first,
                m_y.data() + first, m_z.data() + first, measures.data()),
            SHPDestroyObject);
        if (!file || SHPWriteObject(file.get(), -1, shape.get()) < 0)
            return false;
        first += std::size_t(count);
    }
    return bool(file);
}

// The rows are put together here, because shapelib would write numbers with the decimal comma of the locale.
bool ShapeSet::writeTable(MemoryFiles &files) const
{
    const std::unique_ptr<DBFInfo, decltype(&DBFClose)> table(
        DBFCreateLL(MemoryFiles::name, "UTF-8", files.hooks()), DBFClose);
    if (!table)
        return false;
    const QDate today = QDate::currentDate();
    DBFSetLastModifiedDate(table.get(), today.year() - 1900, today.month(), today.day());
    for (const Field &field : m_fields)
        if (DBFAddNativeFieldType(table.get(), field.name.constData(), field.type, field.width, field.decimals) < 0)
            return false;
    const char *next = m_values.constData();
    for (int record = 0; record < count(); ++record) {
        QByteArray row = " "; // the first character would mark a deleted row
        for (const Field &field : m_fields) {
            const QByteArray value(next + 1, uchar(*next));
            row += field.type == 'N' ? value.rightJustified(field.width) : value.leftJustified(field.width);
            next += 1 + value.size();
        }
        if (!DBFWriteTuple(table.get(), record, row.data()))
            return false;
    }
    return true;
}

std::map<QByteArray, QByteArray> ShapeSet::files() const
{
    MemoryFiles files;
    if (!writeShapes(files) || !writeTable(files))
        return {};
    return std::move(files.byExtension);
}
