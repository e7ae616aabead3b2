#include "datamodel/tables/figuretable.h"

#include "datamodel/tables/featurecodes.h"
#include "datamodel/tables/longtext.h"
#include "foundation/files/tablefailure.h"
#include "kit/table/tableengine.h"
#include "text_datamodel.h"

#include <algorithm>

namespace {

enum Field { FigNum, NodeNum, NodeType, NodeId, Code, Desc, GrpNum, FigType, Status, CodeMore };

const std::vector<TableField> figureFields = {
    {"FIG_NUM", 'N', 16}, {"NODE_NUM", 'N', 16}, {"NODE_TYPE", 'N', 2}, {"NODE_ID", 'C', 32}, {"CODE", 'C', 32},
    {"DESC", 'C', 32}, {"GRP_NUM", 'N', 16}, {"FIG_TYPE", 'N', 2}, {"STATUS", 'N', 1},
    {"CODE_MORE", 'C', 72}, // unknown to older programs
};

std::vector<TableOrder> byFigure() { return {{{"FIG_NUM", "NODE_NUM"}, false, {}}}; }

} // namespace

FigureDB::~FigureDB() { DBClose(); }

std::optional<Failure> FigureDB::failure(TableError error) const { return tableFailure(error, m_table.path()); }

std::optional<Failure> FigureDB::bind(TableError error, const QString &path)
{
    m_places.clear();
    if (error == TableError::None) {
        for (const TableField &field : figureFields)
            m_places.push_back(m_table.field(field.name));
        if (std::any_of(m_places.begin(), m_places.begin() + CodeMore, [](int place) { return place < 0; })) {
            DBClose();
            error = TableError::NotATable;
        }
    }
    m_isDamaged = error == TableError::NotATable;
    if (error == TableError::None && m_engine)
        m_engine->setAlias("_FigureTable_", m_table);
    return tableFailure(error, path);
}

std::optional<Failure> FigureDB::DBOpen(const QString &path)
{
    DBClose();
    TableError error = m_table.open(path, byFigure());
    if (error == TableError::None && m_table.isDamaged()) {
        m_table.close();
        error = TableError::NotATable;
    }
    return bind(error, path);
}

std::optional<Failure> FigureDB::DBCreateFrom(const QString &path, const QString &damaged)
{
    FigureDB from;
    std::vector<SegmentRec> vertices;
    if (!from.bind(from.m_table.open(damaged, byFigure(), Table::Access::ReadOnly), damaged)) {
        for (bool isThere = from.RecFirst(); isThere; isThere = from.RecNext())
            vertices.push_back(from.RecGet());
    }
    if (auto failure = DBCreate(path))
        return failure;
    beginBatch();
    FEATURE_CONTROL feature;
    linear_info figure;
    segment_pnt vertex{.figure = &figure, .point = {}};
    const SegmentRec *last = nullptr;
    for (const SegmentRec &read : vertices) {
        const bool goesOn = last && last->figure == read.figure && last->number == read.number - 1LL;
        if (!goesOn) {
            feature.code = read.code;
            figure = {figure.number + 1, read.group, read.type, &feature, read.name, read.status};
        }
        vertex.number = goesOn ? vertex.number + 1 : 1;
        vertex.kind = read.kind;
        vertex.point.name = read.point;
        if (auto failure = AddSegment(vertex))
            return failure;
        last = &read;
    }
    return commitBatch();
}

std::optional<Failure> FigureDB::DBCreate(const QString &path)
{
    DBClose();
    return bind(m_table.create(path, figureFields, byFigure()), path);
}

void FigureDB::DBClose()
{
    if (m_engine)
        m_engine->forget(m_table);
    m_table.close();
    m_number = 0;
    m_record.reset();
}

std::optional<Failure> FigureDB::commitBatch()
{
    const TableError error = m_table.commitBatch();
    if (error != TableError::None)
        moveToRecord(0);
    return failure(error);
}

void FigureDB::dropBatch()
{
    m_table.dropBatch();
    moveToRecord(0);
}

bool FigureDB::moveToRecord(int number)
{
    m_record = m_table.read(number);
    m_number = m_record ? number : 0;
    return m_record.has_value();
}

// Returns nullopt if a number, the point's name or the code does not fit: cut short, it would be read as a different
// one.
std::optional<TableRecord> FigureDB::recordOf(const segment_pnt &vertex) const
{
    TableRecord record = m_table.newRecord();
    const linear_info &figure = *vertex.figure;
    const bool isWhole = record.setInteger(m_places[FigNum], figure.number)
        && record.setInteger(m_places[NodeNum], vertex.number) && record.setInteger(m_places[NodeType], vertex.kind)
        && record.setInteger(m_places[GrpNum], figure.group) && record.setInteger(m_places[FigType], figure.type)
        && record.setInteger(m_places[Status], figure.status)
        && record.setRightText(m_places[NodeId], vertex.point.name)
        && (!figure.feature || setLongText(record, m_places[Code], m_places[CodeMore], figure.feature->code));
    setFittingText(record, m_places[Desc], figure.name);
    return isWhole ? std::optional(std::move(record)) : std::nullopt;
}

std::optional<Failure> FigureDB::AddSegment(const segment_pnt &vertex)
{
    if (!isOpen())
        return failure(TableError::NotOpen);
    auto record = recordOf(vertex);
    if (!record)
        return Failure{CLoadStr(text::FigureDoesNotFit).arg(vertex.figure->name, vertex.point.name)};
    int number = 0;
    const TableError error = m_table.append(*record, &number);
    if (error == TableError::None)
        moveToRecord(number);
    return failure(error);
}

std::optional<Failure> FigureDB::RecUpdate(const segment_pnt &vertex)
{
    if (!m_record)
        return failure(TableError::NoSuchRecord);
    auto record = recordOf(vertex);
    if (!record)
        return Failure{CLoadStr(text::FigureDoesNotFit).arg(vertex.figure->name, vertex.point.name)};
    const TableError error = m_table.update(m_number, *record);
    moveToRecord(m_number);
    return failure(error);
}

std::optional<Failure> FigureDB::UpdateSegment(const segment_pnt &vertex)
{
    return RecFind(vertex.figure->number, vertex.number) ? RecUpdate(vertex) : AddSegment(vertex);
}

std::optional<Failure> FigureDB::DeleteSegment(const segment_pnt &vertex)
{
    if (!RecFind(vertex.figure->number, vertex.number))
        return failure(TableError::NoSuchRecord);
    return failure(m_table.setDeleted(m_number, true));
}

std::optional<Failure> FigureDB::DeleteFigure(int figure)
{
    TableRecord wanted = m_table.newRecord();
    if (!isOpen() || !wanted.setInteger(m_places[FigNum], figure))
        return failure(TableError::NotOpen);
    while (const int number = m_table.find(0, m_table.key(0, wanted, 1))) {
        if (auto problem = failure(m_table.setDeleted(number, true)))
            return problem;
    }
    return std::nullopt;
}

bool FigureDB::RecFind(int figure, int vertex)
{
    if (!isOpen())
        return false;
    TableRecord wanted = m_table.newRecord();
    return wanted.setInteger(m_places[FigNum], figure) && wanted.setInteger(m_places[NodeNum], vertex)
        && moveToRecord(m_table.find(0, m_table.key(0, wanted)));
}

bool FigureDB::RecFirst() { return isOpen() && moveToRecord(m_table.first(0)); }

bool FigureDB::RecNext() { return m_number > 0 && moveToRecord(m_table.next(0, m_number)); }

SegmentRec FigureDB::RecGet() const
{
    if (!m_record)
        return {};
    const TableRecord &record = *m_record;
    return {
        .figure = record.integer(m_places[FigNum]),
        .number = record.integer(m_places[NodeNum]),
        .kind = record.integer(m_places[NodeType]),
        .point = record.text(m_places[NodeId]).trimmed(),
        .name = record.text(m_places[Desc]),
        .code = longText(record, m_places[Code], m_places[CodeMore]),
        .group = record.integer(m_places[GrpNum]),
        .type = record.integer(m_places[FigType]),
        .status = record.integer(m_places[Status]),
    };
}
