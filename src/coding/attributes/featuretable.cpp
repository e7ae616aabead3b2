#include "coding/attributes/featuretable.h"

#include "foundation/files/spelling.h"
#include "foundation/files/tablefailure.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/text.h"
#include "text_coding_files.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr int nameWidth = 32;

bool setValue(TableRecord &record, int field, structATTR::Kind kind, const QString &value)
{
    if (kind == structATTR::Numeric)
        return record.setNumber(field, value.isEmpty() ? undefined : value.toDouble());
    return kind == structATTR::YesNo ? record.setFlag(field, value == structATTR::yes()) : record.setText(field, value);
}

bool isSameKind(const TableField &a, const TableField &b) { return a.type == b.type || (isNumeric(a) && isNumeric(b)); }

/// Makes `field` large enough for values of `wanted`. Returns whether its width has changed.
bool widen(TableField &field, const TableField &wanted)
{
    const auto beforePoint = [](const TableField &each) { return each.width - each.decimals - (each.decimals > 0); };
    TableField wide = field;
    wide.decimals = std::max(field.decimals, wanted.decimals);
    wide.width = isNumeric(field)
        ? std::max(beforePoint(field), beforePoint(wanted)) + wide.decimals + (wide.decimals > 0)
        : std::max(field.width, wanted.width);
    return std::exchange(field, wide).width != wide.width;
}

/// Makes room for values of `wanted` in `fields`, if necessary by a new field. Returns whether anything has changed.
/// `coming` are fields that follow, whose names must stay free.
bool makeRoom(std::vector<TableField> &fields, const TableField &wanted, const std::vector<TableField> &coming)
{
    const auto namesake = std::ranges::find_if(
        fields, [&](const TableField &field) { return field.name.compare(wanted.name, Qt::CaseInsensitive) == 0; });
    if (namesake != fields.end() && isSameKind(*namesake, wanted))
        return widen(*namesake, wanted);
    if (namesake != fields.end()) {
        QSet<QString> taken;
        for (const auto *each : {&std::as_const(fields), &coming}) {
            for (const TableField &field : *each)
                taken.insert(field.name.toUpper());
        }
        int number = 1;
        namesake->name = freeFieldName(namesake->name, taken, number);
    }
    fields.push_back(wanted);
    return true;
}

bool holdsAttributes(const Table &table)
{
    if (table.field(pointNameField) != 0)
        return false;
    const bool holdsPoints = std::ranges::all_of(
        QStringList{"DESC", "NORTH", "EAST", "ELEVATION"}, [&](const QString &name) { return table.field(name) >= 0; });
    return table.fields()[0].type == 'C' && table.fields()[0].width == nameWidth && !holdsPoints;
}

/// Returns the path of the table's file. Shapefiles of the office have tables, too, which often have the names of
/// features. They stay, and the feature gets another file. A table that cannot be read may be the feature's own, so it
/// is not avoided.
QString pathOf(const QString &folder, QString name)
{
    for (;; name += QStringLiteral("_attributes")) {
        const QString path = asSpelledOnDisk(folder + name + ".dbf");
        Table table;
        if (table.open(path, {}, Table::Access::ReadOnly) != TableError::None || table.isDamaged()
            || holdsAttributes(table))
            return path;
    }
}

} // namespace

FeatureTable::FeatureTable(const QString &folder, const QString &name)
    : m_name(name.normalized(QString::NormalizationForm_C)),
      m_path(pathOf(folder, name))
{
}

bool FeatureTable::isAllowedName(const QString &name, const QString &projectName)
{
    static const QRegularExpression plain(R"(\A[^.\x00-\x20/\\:*?"<>|][^\x00-\x1f/\\:*?"<>|]*\z)");
    static const QRegularExpression ownEnding(
        R"(\A(_(figures.*|damaged.*|rebuilding|polyline))?\z)", QRegularExpression::CaseInsensitiveOption);
    const bool isOwn
        = name.startsWith(projectName, Qt::CaseInsensitive) && ownEnding.match(name.mid(projectName.size())).hasMatch();
    return plain.match(name).hasMatch() && !isOwn;
}

QStringList FeatureTable::namesIn(const QString &folder, const QString &projectName)
{
    const QDir files(folder);
    const QStringList shapes = files.entryList({QStringLiteral("*.shp")}, QDir::Files);
    QStringList names;
    for (const QString &file : files.entryList({QStringLiteral("*.dbf")}, QDir::Files)) {
        const QString name = file.chopped(4);
        Table table;
        if (isAllowedName(name, projectName) && !shapes.contains(name + ".shp", Qt::CaseInsensitive)
            && table.open(folder + file, {}, Table::Access::ReadOnly) == TableError::None && holdsAttributes(table))
            names << name;
    }
    return names;
}

bool FeatureTable::isStoredInFile(const QString &file) const
{
    return QFileInfo(m_path).fileName().compare(file, Qt::CaseInsensitive) == 0;
}

std::optional<Failure> FeatureTable::OpenTable()
{
    if (m_table.isOpen() || !QFileInfo::exists(m_path))
        return std::nullopt;
    TableError error = m_table.open(m_path);
    if (error == TableError::None && (m_table.field(pointNameField) < 0 || m_table.isDamaged()))
        error = TableError::NotATable;
    if (error != TableError::None) {
        m_table.close();
        return tableFailure(error, m_path);
    }
    listRecords();
    return std::nullopt;
}

void FeatureTable::listRecords()
{
    m_records.clear();
    for (int number = 1; number <= m_table.recordCount(); ++number) {
        if (const auto record = m_table.read(number); record && !record->isDeleted())
            m_records.insert(pointOf(*record), number);
    }
}

std::optional<Failure> FeatureTable::CreateTable(const std::vector<TableField> &fields)
{
    if (auto failure = OpenTable())
        return failure;
    std::vector<TableField> all{{pointNameField, 'C', nameWidth}};
    if (m_table.isOpen())
        all = m_table.fields();
    bool isChanged = false;
    for (const TableField &field : fields)
        isChanged |= makeRoom(all, field, fields);
    if (!m_table.isOpen())
        return tableFailure(m_table.create(m_path, all), m_path);
    if (!isChanged)
        return std::nullopt;
    if (auto failure = CommitRecords()) // records that wait still have the old fields
        return failure;
    const TableError error = m_table.changeFields(all);
    listRecords();
    return tableFailure(error, m_path);
}

bool FeatureTable::has(const QString &point) const
{
    return m_unsavedRecords.contains(point) ? !m_unsavedRecords[point].isEmpty() : m_records.contains(point);
}

// Returns nullopt if the bytes do not have the length of a record: they were meant for a table that has been replaced
// since.
std::optional<TableRecord> FeatureTable::recordOf(const QByteArray &bytes) const
{
    const auto layout = m_table.newRecord().layout();
    if (!m_table.isOpen() || bytes.size() != layout->recordLength)
        return std::nullopt;
    return TableRecord(layout, bytes);
}

std::optional<TableRecord> FeatureTable::FindRecord(const QString &point) const
{
    if (m_unsavedRecords.contains(point))
        return recordOf(m_unsavedRecords[point]);
    return has(point) ? m_table.read(m_records.value(point)) : std::nullopt;
}

std::vector<TableRecord> FeatureTable::records() const
{
    QList<int> numbers = m_records.values();
    std::ranges::sort(numbers);
    std::vector<TableRecord> records;
    for (const int number : numbers) {
        if (auto record = m_table.read(number); record && !m_unsavedRecords.contains(pointOf(*record)))
            records.push_back(std::move(*record));
    }
    for (const QByteArray &bytes : m_unsavedRecords) {
        if (auto record = recordOf(bytes))
            records.push_back(std::move(*record));
    }
    return records;
}

int FeatureTable::fieldOf(const structATTR &attribute) const
{
    const int field = m_table.field(attribute.fieldName);
    return field >= 0 && isSameKind(fields()[std::size_t(field)], attribute.field()) ? field : -1;
}

QString FeatureTable::valueOf(const TableRecord &record, int field) const
{
    const TableField &column = fields()[std::size_t(field)];
    if (column.type != 'L')
        return isNumeric(column) ? record.text(field).trimmed() : record.text(field);
    const auto flag = record.flag(field);
    return !flag ? QString() : *flag ? structATTR::yes() : structATTR::no();
}

QStringList FeatureTable::ReadRecord(const TableRecord &record, const structFEAT &feature) const
{
    QStringList values;
    for (const structATTR &attribute : feature.attributes) {
        const int field = fieldOf(attribute);
        values << (field < 0 ? QString() : valueOf(record, field));
    }
    return values;
}

QString FeatureTable::valuesText(const TableRecord &record, const structFEAT &feature) const
{
    QSet<int> known{m_table.field(pointNameField)};
    for (const structATTR &attribute : feature.attributes)
        known.insert(fieldOf(attribute));
    structFEAT whole = feature;
    for (int field = 0; field < int(fields().size()); ++field) {
        const TableField &column = fields()[std::size_t(field)];
        if (!known.contains(field))
            whole.attributes.push_back({.name = column.name,
                .fieldName = column.name,
                .kind = isNumeric(column) ? structATTR::Numeric
                    : column.type == 'L'  ? structATTR::YesNo
                                          : structATTR::Text});
    }
    return whole.valuesText(ReadRecord(record, whole));
}

Failure FeatureTable::mismatch(const QString &field) const
{
    return {CLoadStr(text::AttributeFieldMismatch).arg(m_path, field)};
}

std::optional<Failure> FeatureTable::FillRecord(
    TableRecord &record, const structFEAT &feature, const QStringList &values) const
{
    qsizetype place = 0;
    for (const structATTR &attribute : feature.attributes) {
        const int field = fieldOf(attribute);
        if (field < 0 || !setValue(record, field, attribute.kind, values.value(place++)))
            return mismatch(attribute.fieldName);
    }
    return std::nullopt;
}

std::optional<Failure> FeatureTable::setPoint(TableRecord &record, const QString &point) const
{
    if (!record.setText(m_table.field(pointNameField), point))
        return mismatch(pointNameField);
    return std::nullopt;
}

TableError FeatureTable::AppendRecord(const QString &point, const TableRecord &record)
{
    int number = 0;
    const TableError error = m_table.append(record, &number);
    m_records.insert(point, number);
    return error;
}

TableError FeatureTable::UpdateRecord(const QString &point, const TableRecord &record)
{
    return m_table.update(m_records.value(point), record);
}

TableError FeatureTable::DeleteRecord(const QString &point)
{
    while (m_records.contains(point)) {
        if (const TableError error = m_table.setDeleted(m_records.take(point), true); error != TableError::None)
            return error;
    }
    return TableError::None;
}

std::optional<Failure> FeatureTable::CommitRecords()
{
    if (m_unsavedRecords.isEmpty())
        return std::nullopt;
    if (auto failure = OpenTable())
        return failure;
    m_table.beginBatch();
    TableError error = TableError::None;
    for (auto change = m_unsavedRecords.cbegin(); change != m_unsavedRecords.cend() && error == TableError::None;
         ++change) {
        const QString &point = change.key();
        if (change->isEmpty())
            error = DeleteRecord(point);
        else if (const auto record = recordOf(*change))
            error = m_records.contains(point) ? UpdateRecord(point, *record) : AppendRecord(point, *record);
    }
    if (error == TableError::None && m_table.isOpen())
        error = m_table.commitBatch();
    else
        m_table.dropBatch();
    if (error == TableError::None)
        m_unsavedRecords.clear();
    else
        listRecords();
    return tableFailure(error, m_path);
}
