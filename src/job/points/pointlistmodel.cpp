#include "job/points/pointlistmodel.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointreport.h"
#include "job/points/pointstore.h"
#include "text_job_ui.h"
#include "uikit/rowmodel.h"

#include <algorithm>

namespace {

struct PositionField {
    const char *name;
    int title;
    double (CgPoint::*value)() const;
};
constexpr PositionField positionFields[] = {
    {"LAT", text::ColumnLatitude, &CgPoint::getLatitude},
    {"LON", text::ColumnLongitude, &CgPoint::getLongitude},
    {"HGT", text::ColumnHeight, &CgPoint::getHeight},
    {"LATSTDDEV", text::ColumnLatitudeDeviation, &CgPoint::getLatitudeDeviation},
    {"LONSTDDEV", text::ColumnLongitudeDeviation, &CgPoint::getLongitudeDeviation},
    {"HGTSTDDEV", text::ColumnHeightDeviation, &CgPoint::getHeightDeviation},
};

int fieldNumber(const CCgPointDBQM &table, const QString &name)
{
    for (int column = 1; column <= table.RelateFieldCount(); ++column) {
        if (table.RelateFieldName(column) == name)
            return column;
    }
    return 0;
}

} // namespace

PointListModel::PointListModel(CSvPnts &points, const JobState &job, Columns columns, QObject *parent)
    : QAbstractTableModel(parent),
      m_points(points),
      m_job(job),
      m_words(job.units),
      m_onlyWithPosition(columns == ForChoiceWithPosition)
{
    makeColumns(columns);
    refresh();
    connect(&points, &CSvPnts::pointsChanged, this, &PointListModel::follow);
    connect(&points, &CSvPnts::pointsReplaced, this, [this, columns] {
        m_search.reset();
        makeColumns(columns);
        refresh();
    });
}

void PointListModel::makeColumns(Columns columns)
{
    const bool isChoice = columns != AllFields;
    m_columns = {{"NAME", CLoadStr(isChoice ? text::ChoiceName : text::ColumnName)}};
    if (isChoice)
        m_columns.push_back({"CODE", CLoadStr(text::ChoiceCode)});
    const bool isNorthingFirst = m_job.units.coordinateOrder == NorthingFirst;
    const QString coordinates[] = {isNorthingFirst ? "NORTH" : "EAST", isNorthingFirst ? "EAST" : "NORTH", "ELEVATION"};
    // The unit is only in the heading, which leaves room for the numbers.
    const QString unit = shownLength(0, m_job.units).unit;
    for (int which = 0; which < 3; ++which)
        m_columns.push_back({coordinates[which],
            (m_job.units.GetCoordinateLabel(which, CSurveyUtility::ShortLabel) + QLatin1Char(' ') + unit).trimmed(),
            true, 0, which});
    if (columns == ForChoiceWithPosition) {
        for (const PositionField &field : positionFields)
            m_columns.push_back({field.name, CLoadStr(field.title)});
    }
    if (!isChoice) {
        const std::pair<const char *, int> shown[]
            = {{"CODE", text::ColumnCode}, {"DESC", text::ColumnDescription}, {"ROLE", text::ColumnRole},
                {"DTMATTRIB", text::ColumnSurface}, {"NOTE", text::ColumnNote}, {"TIMESTAMP", text::ColumnTime}};
        const std::pair<const char *, int> hidden[] = {{"STATE", text::ColumnState}, {"PNTREF", text::ColumnReference},
            {"PNTGEO", text::ColumnGeometry}, {"ID", text::ColumnId}, {"SURVORDER", text::ColumnOrder},
            {"PNTSURV", text::ColumnSurveyKind}, {"ZONENUMBER", text::ColumnZone},
            {"SURVHORD", text::ColumnHorizontalOrder}, {"SURVVORD", text::ColumnVerticalOrder}};
        for (const auto &[field, title] : shown)
            m_columns.push_back({field, CLoadStr(title)});
        for (const auto &[field, title] : hidden)
            m_columns.push_back({field, CLoadStr(title), false});
    }
    m_shown.clear();
    for (std::size_t i = 0; i < m_columns.size(); ++i) {
        if (m_points.collection())
            m_columns[i].number = fieldNumber(m_points.collection()->table(), m_columns[i].field);
        if (m_columns[i].isShown)
            m_shown.push_back(int(i));
    }
}

std::vector<int> PointListModel::search(const PointSearch &search) const
{
    const CgPointsQM &set = *m_points.collection();
    std::vector<int> found;
    Progress::Part work(m_points.raw().progress());
    const auto records = m_points.collection()->table().RelateRecords(m_sortField);
    work.expect(records.size());
    for (const int &record : records) {
        work.step(std::size_t(&record - records.data()), records.size());
        const CgPointQM *point = set.pointOfRecord(record);
        if (point && (!m_onlyWithPosition || point->hasGeodetic()) && search.accepts(*point))
            found.push_back(record);
    }
    return found;
}

void PointListModel::refresh()
{
    beginResetModel();
    m_records.clear();
    if (m_points.collection()) {
        m_points.ellipsoidal().readNewBases();
        m_records = m_search     ? search(*m_search)
            : m_onlyWithPosition ? search(PointSearch(m_points, {}))
                                 : m_points.collection()->table().RelateRecords(m_sortField);
    }
    endResetModel();
}

std::optional<Failure> PointListModel::find(const PointCriteria &criteria)
{
    const PointSearch wanted(m_points, criteria);
    if (wanted.failure() || !m_points.collection())
        return wanted.failure();
    m_search.emplace(wanted);
    refresh();
    return std::nullopt;
}

void PointListModel::showAll()
{
    m_search.reset();
    refresh();
}

// A changed point keeps its row until the list is sorted again: it would move away under the finger.
void PointListModel::follow(const std::vector<PointEvent> &events)
{
    const bool isChangeOnly = std::all_of(
        events.begin(), events.end(), [](const PointEvent &point) { return point.kind == PointEvent::Changed; });
    m_isStale = m_isStale || (!m_isFollowing && !isChangeOnly);
    if (!m_isFollowing)
        return;
    if (!isChangeOnly)
        return refresh();
    m_points.ellipsoidal().readNewBases();
    if (!m_records.empty())
        emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
}

void PointListModel::setFollowing(bool isFollowing)
{
    m_isFollowing = isFollowing;
    if (isFollowing && std::exchange(m_isStale, false))
        refresh();
}

CgPointQM *PointListModel::point(int row) const
{
    return row >= 0 && row < rowCount() && m_points.collection()
        ? m_points.collection()->pointOfRecord(m_records[std::size_t(row)])
        : nullptr;
}

int PointListModel::rowOf(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    const auto place = point ? std::find(m_records.begin(), m_records.end(), point->tableRecord()) : m_records.end();
    return place == m_records.end() ? -1 : int(place - m_records.begin());
}

QString PointListModel::text(const CgPointQM &point, const Column &column) const
{
    for (const PositionField &field : positionFields) {
        if (column.field == QLatin1String(field.name))
            return CCgPointDBQM::FormatFieldText(
                column.field, QString::number((point.*field.value)(), 'f', 12), m_words);
    }
    if (column.coordinate >= 0) {
        const double values[]
            = {column.field == QLatin1String("NORTH") ? point.getNorthing() : point.getEasting(), point.getElevation()};
        const QString number = shownLength(values[column.coordinate == 2], m_job.units).number;
        // An ellipsoidal height is marked, since the elevations beside it may be some 50 m lower.
        return column.coordinate == 2 && m_points.ellipsoidal().containsCached(point)
            ? CLoadStr(text::EllipsoidalInList).arg(number)
            : number;
    }
    const QString stored = m_points.collection()->table().RelateFieldData(column.number, int(point.tableRecord()));
    return CCgPointDBQM::FormatFieldText(column.field, stored, m_words);
}

QString PointListModel::icon(const CgPointQM &point) const
{
    const QString name = point.getName();
    const auto station = m_job.orientation.GetOccupiedPoint(), backsight = m_job.orientation.GetBacksightPoint();
    switch (point.GetListIcon(station && station->name == name, backsight && backsight->name == name)) {
    case 10:
        return QStringLiteral("total-station");
    case 11:
        return QStringLiteral("backsight");
    case 16:
        return QStringLiteral("stake");
    case 34:
        return QStringLiteral("pin-angle"); // a tick would look like a chosen point
    case 35:
        return QStringLiteral("flag-fill");
    case 36:
        return QStringLiteral("triangle");
    case 38:
        return QStringLiteral("calculator");
    case 39:
        return QStringLiteral("record-circle");
    case 40:
        return QStringLiteral("keyboard"); // typed; a pencil would look like a button to change it
    default:
        return QStringLiteral("dot");
    }
}

QVariant PointListModel::data(const QModelIndex &index, int role) const
{
    const CgPointQM *shown = index.isValid() ? point(index.row()) : nullptr;
    if (!shown)
        return {};
    const Column &column = m_columns[std::size_t(m_shown[std::size_t(index.column())])];
    if (role == Qt::DisplayRole)
        return text(*shown, column);
    if (role == RowModel::IconRole && index.column() == 0)
        return icon(*shown);
    if (role == Qt::TextAlignmentRole && column.coordinate >= 0)
        return int(Qt::AlignRight | Qt::AlignVCenter);
    return {};
}

QVariant PointListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole || section >= columnCount())
        return {};
    return m_columns[std::size_t(m_shown[std::size_t(section)])].title;
}

void PointListModel::sort(int column, Qt::SortOrder order)
{
    const int number
        = column >= 0 && column < columnCount() ? m_columns[std::size_t(m_shown[std::size_t(column)])].number : 0;
    const int field = order == Qt::DescendingOrder ? -number : number;
    if (number == 0 || field == m_sortField)
        return;
    Progress::Part work(m_points.raw().progress());
    work.expect(std::size_t(rowCount()));
    m_sortField = field;
    refresh();
}
