#include "datamodel/tables/pointtable.h"

#include "datamodel/tables/longtext.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/files/tablefailure.h"
#include "kit/table/parallelfor.h"
#include "kit/table/tableengine.h"

#include <algorithm>
#include <cstdlib>
#include <span>

static const std::vector<TableField> pointFields = {
    {"NAME", 'C', 32},
    {"DESC", 'C', 32},
    {"NORTH", 'N', 16, 6},
    {"EAST", 'N', 16, 6},
    {"ELEVATION", 'N', 16, 6},
    {"CODE", 'C', 32},
    {"STATE", 'N', 4},
    {"PNTREF", 'C', 32},
    {"PNTGEO", 'N', 4},
    {"DTMATTRIB", 'N', 4},
    {"TIMESTAMP", 'C', 32},
    {"ROLE", 'N', 4},
    {"ID", 'C', 10},
    {"SURVORDER", 'C', 2},
    {"PNTSURV", 'N', 4},
    {"ZONENUMBER", 'N', 4},
    {"SURVHORD", 'C', 2},
    {"SURVVORD", 'C', 2},
    {"NOTE", 'C', 32},
};
static const char *const geodeticFields[] = {"LAT", "LON", "HGT", "LATSTDDEV", "LONSTDDEV", "HGTSTDDEV"};
static const std::vector<TableField> furtherFields
    = {{"CODE_MORE", 'C', 72}, {"NOTE_MORE", 'C', 64}, {"STAKEORDER", 'N', 9}};

static const QString alias = QStringLiteral("Alias");

static std::vector<TableOrder> byName() { return {{{"NAME"}, true, {}}}; }

CCgPointDB::~CCgPointDB() { DBClose(); }

std::optional<Failure> CCgPointDB::failure(TableError error) const { return tableFailure(error, m_table.path()); }

std::optional<Failure> CCgPointDB::DBOpen(const QString &path, Table::Access access)
{
    DBClose();
    m_error = m_table.open(path, byName(), access);
    if (m_error != TableError::None)
        return tableFailure(m_error, path);
    m_fieldMode = BindFields();
    if (m_fieldMode == 0 || m_table.isDamaged()) {
        DBClose();
        m_error = TableError::NotATable;
        return tableFailure(m_error, path);
    }
    if (m_places[StakeOrder] < 0 && access == Table::Access::ReadWrite) {
        // If the further fields cannot be added, the table still works, but refuses long texts.
        TableError error = excludeStakesFromSurfaces();
        if (error == TableError::None)
            error = m_table.addFields(furtherFields);
        if (error != TableError::None && !m_table.isOpen())
            m_table.open(path, byName());
        m_fieldMode = BindFields();
    }
    if (const auto problem = ValidateTable()) {
        DBClose();
        m_error = TableError::DuplicateKey;
        return problem;
    }
    if (m_engine)
        m_engine->setAlias(alias, m_table);
    return std::nullopt;
}

/// Marks the points to be staked out as not belonging to surfaces. Earlier versions recognised them by their role
/// alone.
TableError CCgPointDB::excludeStakesFromSurfaces()
{
    m_table.beginBatch();
    for (int number = 1; number <= m_table.recordCount(); ++number) {
        auto record = m_table.read(number);
        const int role = record && !record->isDeleted() ? record->integer(m_places[Role]) : 0;
        const bool isMarked
            = role != 0 && record->integer(m_places[DtmAttrib]) > EnumDTMAttributeType::determinebyfeature;
        if ((role != EnumSurveyRoleType::toStakeOut && role != EnumSurveyRoleType::stakedOut) || isMarked)
            continue;
        record->setInteger(m_places[DtmAttrib], EnumDTMAttributeType::donotinclude);
        if (const TableError error = m_table.update(number, *record); error != TableError::None) {
            m_table.dropBatch();
            return error;
        }
    }
    return m_table.commitBatch();
}

std::optional<Failure> CCgPointDB::DBCreate(const QString &path)
{
    DBClose();
    std::vector<TableField> fields = pointFields;
    fields.insert(fields.end(), furtherFields.begin(), furtherFields.end());
    m_error = m_table.create(path, std::move(fields), byName());
    m_fieldMode = BindFields();
    if (m_error == TableError::None && m_engine)
        m_engine->setAlias(alias, m_table);
    return tableFailure(m_error, path);
}

void CCgPointDB::DBClose()
{
    if (m_engine)
        m_engine->forget(m_table);
    m_table.close();
    m_fieldMode = 0;
    m_isInFileOrder = false;
    m_number = 0;
    m_record.reset();
    m_drafts.clear();
    m_columns.clear();
    m_view.clear();
    m_isViewStale = true;
}

int CCgPointDB::BindFields()
{
    if (!m_table.isOpen())
        return 0;
    bool hasCore = true;
    for (int i = 0; i < Lat; ++i) {
        m_places[i] = m_table.field(pointFields[i].name);
        hasCore = hasCore && m_places[i] >= 0;
    }
    bool hasGeodetic = true;
    for (int i = Lat; i <= HgtStdDev; ++i) {
        m_places[i] = m_table.field(geodeticFields[i - Lat]);
        hasGeodetic = hasGeodetic && m_places[i] >= 0;
    }
    for (int i = CodeMore; i <= StakeOrder; ++i)
        m_places[i] = m_table.field(furtherFields[i - CodeMore].name);
    m_columns.clear();
    for (int i = 0; i < static_cast<int>(m_table.fields().size()); ++i)
        if (i != m_places[CodeMore] && i != m_places[NoteMore] && i != m_places[StakeOrder])
            m_columns.push_back(i);
    return !hasCore ? 0 : hasGeodetic ? 2 : 1;
}

std::optional<Failure> CCgPointDB::commitBatch(const Table::Progress &progress)
{
    m_drafts.clear();
    const TableError error = m_table.commitBatch(progress);
    if (error != TableError::None)
        moveToRecord(0);
    return failure(error);
}

void CCgPointDB::dropBatch()
{
    m_drafts.clear();
    m_table.dropBatch();
    moveToRecord(0);
    m_isViewStale = true;
}

bool CCgPointDB::moveToRecord(int number)
{
    m_record = m_table.read(number);
    m_number = m_record ? number : 0;
    return m_record.has_value();
}

std::optional<Failure> CCgPointDB::RecAdd(const CgPoint &point)
{
    if (!m_table.isOpen())
        return failure(TableError::NotOpen);
    TableRecord record = m_table.newRecord();
    if (auto problem = WriteRecord(record, point))
        return problem;
    int number = 0;
    if (const TableError error = m_table.append(record, &number); error != TableError::None)
        return failure(error);
    m_number = number;
    m_record = std::move(record);
    m_isViewStale = true;
    return std::nullopt;
}

// Converting points to records takes most of the time, and each can be converted independently.
std::optional<Failure> CCgPointDB::RecAddAll(const std::vector<const CgPoint *> &points, std::vector<int> &numbers)
{
    if (!m_table.isOpen())
        return failure(TableError::NotOpen);
    // Records get their memory on this thread, because allocating it on the others is slow: there it grows page by
    // page.
    while (m_drafts.size() < points.size())
        m_drafts.push_back(m_table.newRecord());
    std::vector<std::optional<Failure>> problems(points.size());
    parallelFor(points.size(), [&](std::size_t i) {
        m_drafts[i].clear();
        problems[i] = WriteRecord(m_drafts[i], *points[i]);
    });
    for (const auto &problem : problems)
        if (problem)
            return problem;
    numbers.clear();
    for (const TableRecord &record : std::span(m_drafts).first(points.size())) {
        if (const TableError error = m_table.append(record, &numbers.emplace_back()); error != TableError::None)
            return failure(error);
    }
    m_isViewStale = true;
    return std::nullopt;
}

std::optional<Failure> CCgPointDB::RecUpdate(const CgPoint &point)
{
    if (!m_record)
        return failure(TableError::NoSuchRecord);
    TableRecord record = *m_record;
    if (auto problem = WriteRecord(record, point))
        return problem;
    if (const TableError error = m_table.update(m_number, record); error != TableError::None)
        return failure(error);
    m_record = std::move(record);
    m_isViewStale = true;
    return std::nullopt;
}

std::optional<Failure> CCgPointDB::RecDel()
{
    if (!m_record)
        return failure(TableError::NoSuchRecord);
    if (const TableError error = m_table.setDeleted(m_number, true); error != TableError::None)
        return failure(error);
    m_record->setDeleted(true);
    m_isViewStale = true;
    return std::nullopt;
}

bool CCgPointDB::RecFind(const QString &name)
{
    if (!m_table.isOpen())
        return false;
    TableRecord wanted = m_table.newRecord();
    return wanted.setRightText(m_places[Name], name) && moveToRecord(m_table.find(0, m_table.key(0, wanted)));
}

bool CCgPointDB::RecFirst()
{
    m_number = 0;
    return m_table.isOpen() && (m_isInFileOrder ? step(1) : moveToRecord(m_table.first(0)));
}

bool CCgPointDB::RecLast()
{
    m_number = m_table.recordCount() + 1;
    return m_table.isOpen() && (m_isInFileOrder ? step(-1) : moveToRecord(m_table.last(0)));
}

bool CCgPointDB::RecNext()
{
    return m_number > 0 && (m_isInFileOrder ? step(1) : moveToRecord(m_table.next(0, m_number)));
}

bool CCgPointDB::RecPrev()
{
    return m_number > 0 && (m_isInFileOrder ? step(-1) : moveToRecord(m_table.previous(0, m_number)));
}

bool CCgPointDB::step(int direction)
{
    int number = m_number;
    do
        number += direction;
    while (moveToRecord(number) && m_record->isDeleted());
    return m_record.has_value();
}

bool CCgPointDB::RecGoto(long number)
{
    return number > 0 && number <= m_table.recordCount() && moveToRecord(static_cast<int>(number));
}

bool CCgPointDB::RelateCreate()
{
    if (!m_table.isOpen())
        return false;
    RelateSort(1);
    return true;
}

void CCgPointDB::RelateSort(int column)
{
    m_sortColumn = column != 0 && std::abs(column) <= RelateFieldCount() ? column : 1;
    m_isViewStale = true;
}

bool CCgPointDB::RelateGoto(long row)
{
    if (row < 1 || row > RecCount())
        return false;
    const int position = static_cast<int>(row) - 1;
    const int field = m_columns[std::abs(m_sortColumn) - 1];
    if (field == m_places[Name])
        return moveToRecord(m_table.at(0, m_sortColumn > 0 ? position : static_cast<int>(RecCount()) - 1 - position));
    if (m_isViewStale) {
        m_view = m_table.sorted(field, m_sortColumn < 0);
        m_isViewStale = false;
    }
    return position < static_cast<int>(m_view.size()) && moveToRecord(m_view[position]);
}

QString CCgPointDB::RelateFieldName(int column) const
{
    return column >= 1 && column <= RelateFieldCount() ? m_table.fields()[m_columns[column - 1]].name : QString();
}

QString CCgPointDB::RelateFieldData(int column) const { return m_record ? columnText(*m_record, column) : QString(); }

QString CCgPointDB::RelateFieldData(int column, int number) const
{
    const auto record = m_table.read(number);
    return record ? columnText(*record, column) : QString();
}

QString CCgPointDB::columnText(const TableRecord &record, int column) const
{
    if (column < 1 || column > RelateFieldCount())
        return {};
    const int field = m_columns[column - 1];
    const int more = field == m_places[Code] ? m_places[CodeMore] : field == m_places[Note] ? m_places[NoteMore] : -1;
    return longText(record, field, more).trimmed();
}

std::vector<int> CCgPointDB::RelateRecords(int column) const
{
    const int count = static_cast<int>(RecCount());
    const int field
        = std::abs(column) <= RelateFieldCount() && column != 0 ? m_columns[std::abs(column) - 1] : m_places[Name];
    if (!m_table.isOpen() || field != m_places[Name])
        return m_table.isOpen() ? m_table.sorted(field, column < 0) : std::vector<int>();
    std::vector<int> records(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i)
        records[static_cast<std::size_t>(column < 0 ? count - 1 - i : i)] = m_table.at(0, i);
    return records;
}
