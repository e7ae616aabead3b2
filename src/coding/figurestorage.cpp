// Saves and loads the figures. The table has one record per vertex, which also holds all data of the figure.
#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "coding/older/olderfigures.h"
#include "datamodel/roads/alignment.h"
#include "drawing/runs.h"
#include "foundation/files/freename.h"
#include "foundation/files/tablefailure.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_answers.h"
#include "text_coding.h"
#include "text_coding_files.h"
#include "text_datamodel.h"

#include <QFile>
#include <QFileInfo>
#include <QSet>

#include <algorithm>

namespace {

/// The data of a figure in the form that the table needs.
struct FigureHeader {
    explicit FigureHeader(const figure_rec &figure)
    {
        coded.code = figure.code;
        info = {.number = figure.id,
            .group = figure.index,
            .type = figure.type,
            .feature = &coded,
            .name = figure.name,
            .status = figure.status};
    }
    segment_pnt record(const figure_rec &figure, std::size_t index) const
    {
        const PathVertex &vertex = figure.vertices[index];
        return {.figure = &info, .point = vertex.point, .kind = vertex.kind, .number = int(index) + 1};
    }
    FEATURE_CONTROL coded;
    linear_info info;
};

bool hasSameHeader(const figure_rec &a, const figure_rec &b)
{
    return a.isAsRecorded && a.id == b.id && a.index == b.index && a.type == b.type && a.status == b.status
        && a.code == b.code && a.name == b.name;
}

bool isSameRecord(const PathVertex &a, const PathVertex &b) { return a.kind == b.kind && a.point.name == b.point.name; }

QString codeOrNone(const QString &code)
{
    const bool isNone
        = code.isEmpty() || code == CLoadStr(text::NoDescriptionCode) || code == CLoadStr(text::NoDescription);
    return isNone ? QStringLiteral("NODESC") : code;
}

/// Gives a new id to figures whose id is invalid or used twice, since the table identifies a figure only by its id.
void makeIdsDistinct(const std::vector<std::unique_ptr<figure_rec>> &figures)
{
    QSet<int> taken;
    std::vector<figure_rec *> others;
    for (const auto &figure : figures) {
        if (figure->id < 1 || figure->id > CFigures::highestId || taken.contains(figure->id))
            others.push_back(figure.get());
        else
            taken.insert(figure->id);
    }
    int id = 0;
    for (figure_rec *figure : others) {
        do
            figure->id = ++id;
        while (taken.contains(id));
    }
}

std::optional<Failure> SaveAllToTable(
    const QString &path, const std::vector<std::unique_ptr<figure_rec>> &figures, const FigureProgress &progress)
{
    ConversionStage stage(progress, CLoadStr(text::SavingFiguresTitle), figures.size());
    FigureDB table;
    if (auto failure = table.DBCreate(path))
        return failure;
    table.beginBatch();
    for (const auto &figure : figures) {
        const FigureHeader header(*figure);
        auto failure = stage.advance(1);
        for (std::size_t i = 0; i < figure->vertices.size() && !failure; ++i)
            failure = table.AddSegment(header.record(*figure, i));
        if (failure) {
            table.dropBatch();
            return failure;
        }
    }
    return table.commitBatch();
}

} // namespace

std::optional<Failure> CFigures::Open(const QString &table, scene::Key segment)
{
    close();
    m_segment = segment;
    m_tablePath = table;
    if (!QFileInfo::exists(table)) {
        if (QFileInfo::exists(Table::codePagePath(table)) && m_points.GetCount() > 0)
            m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::FigureTableLost).arg(table));
        const QString older = olderFigureFileOf(table);
        if (older.isEmpty())
            return m_table.DBCreate(table);
        if (const auto failure = convertOlderFile(older))
            return Failure{CLoadStr(text::FiguresNotOpened).arg(failure->text)};
    }
    auto problem = m_table.DBOpen(table);
    if (problem && m_table.isDamaged()
        && m_questions.confirmAction(CLoadStr(text::FiguresTitle), CLoadStr(text::MendFiguresQuestion).arg(table),
            {text::AnswerMend, text::AnswerCancel}))
        problem = repairTable();
    if (problem)
        return Failure{CLoadStr(text::FiguresNotOpened).arg(problem->text)};
    if (const auto failure = LoadFromTable())
        return failure;
    if (recoverFromJournal())
        return std::nullopt;
    // The journal only fits the figures as they are now. They are closed, so that no change makes it useless.
    m_table.DBClose();
    RemoveAll();
    return Failure{CLoadStr(text::FiguresNotOpened).arg(QString())};
}

// The new table gets its name only when it is complete, so a conversion that was cut off is repeated at the next
// opening.
std::optional<Failure> CFigures::convertOlderFile(const QString &older)
{
    std::vector<std::unique_ptr<figure_rec>> figures;
    OlderFigureReader reader(m_points, m_questions, showProgress);
    if (auto failure = reader.read(older, figures))
        return failure;
    if (!reader.missing().isEmpty())
        ReportMissingPoint(reader.missing().join(QStringLiteral(", ")));
    reader.lookup().lookup_showError(m_questions, CLoadStr(text::OlderFiguresTitle));
    std::erase_if(figures, [](const auto &figure) { return figure->vertices.empty(); });
    if (figures.size() > highestId)
        return Failure{CLoadStr(text::TooManyFigures)};
    makeIdsDistinct(figures);
    const QString aside = m_tablePath.chopped(4) + QStringLiteral("_converting.dbf");
    QFile::remove(aside);
    if (auto failure = SaveAllToTable(aside, figures, showProgress)) {
        QFile::remove(aside);
        QFile::remove(Table::codePagePath(aside));
        return failure;
    }
    return tableFailure(Table::move(aside, m_tablePath) ? TableError::None : TableError::WriteFailed, m_tablePath);
}

// The raw data file has no lines, so only what is still readable can be restored.
std::optional<Failure> CFigures::repairTable()
{
    const QString aside = m_tablePath.chopped(4) + QStringLiteral("_rebuilding.dbf");
    QFile::remove(aside);
    auto failure = m_table.DBCreateFrom(aside, m_tablePath);
    m_table.DBClose();
    if (failure)
        return failure;
    if (!Table::move(m_tablePath, freeCopyName(QStringLiteral("_damaged"))) || !Table::move(aside, m_tablePath))
        return tableFailure(TableError::WriteFailed, m_tablePath);
    return m_table.DBOpen(m_tablePath);
}

QString CFigures::freeCopyName(const QString &ending) const
{
    const QFileInfo table(m_tablePath);
    return freeName(table.path() + '/', table.completeBaseName() + ending + QStringLiteral(".dbf"));
}

void CFigures::close()
{
    if (!m_staleInTable.isEmpty())
        m_hasJournal = false; // the journal file stays for the next opening
    m_staleInTable.clear();
    m_tablePath.clear();
    m_table.DBClose();
    RemoveAll();
    m_segment = 0;
    m_codeSegments.clear();
}

void CFigures::RemoveAll()
{
    const bool hadFigures = !m_figures.empty();
    m_active = nullptr;
    m_picked = 0;
    m_formerLines.clear();
    m_step.clear();
    m_followed.clear();
    m_moved.clear();
    m_movedFigures.clear();
    m_figuresByPoint.clear();
    m_byId.clear();
    m_figures.clear();
    m_hasPendingSignals = hadFigures;
    emitPendingSignals();
}

// Vertices without a point stay for now, because the raw data file may still restore the point.
std::optional<Failure> CFigures::LoadFromTable()
{
    Progress::Part loading(m_points.raw().progress());
    const std::size_t count = std::size_t(m_table.RecCount());
    loading.expect(count);
    std::size_t read = 0;
    figure_rec *figure = nullptr;
    for (bool isThere = m_table.RecFirst(); isThere; isThere = m_table.RecNext()) {
        loading.step(read++, 2 * count); // the other half of the work is drawing
        SegmentRec record = m_table.RecGet();
        if (record.figure < 1)
            continue;
        if (!figure || figure->id != record.figure) {
            figure = m_figures.emplace_back(AllocFigure()).get();
            figure->id = record.figure;
            figure->index = record.group;
            figure->type = record.type;
            figure->code = record.code;
            figure->name = record.name;
            figure->status = record.status;
            m_byId.insert(figure->id, figure);
        }
        // An arc has its kind at its middle vertex, which needs a start before it.
        const bool hasStart = figure->last() && !isArcKind(figure->last()->kind);
        const int kind = isArcKind(record.kind) && !hasStart ? Straight : record.kind;
        PathVertex vertex{.point = {}, .kind = kind, .id = ++m_lastVertexId};
        if (const CgPointQM *point = m_points.FindPoint(record.point))
            point->ToPnt(vertex.point);
        else
            vertex.point.name = record.point;
        figure->vertices.push_back(std::move(vertex));
        figure->isAsRecorded &= record.number == int(figure->vertices.size()) && kind == record.kind;
        figure->recorded = record.number;
    }
    for (const auto &loaded : m_figures) {
        read += loaded->vertices.size();
        loading.reach(double(read) / double(2 * count));
        remember(*loaded, 0);
        draw(*loaded);
    }
    m_hasPendingSignals = !m_figures.empty();
    emitPendingSignals();
    return std::nullopt;
}

// The vertices are removed from the table as well. Otherwise a new point of the same name would join the old line.
void CFigures::finishOpening()
{
    const auto isLost = [this](FigureVertex vertex) {
        return vertex && !crds_xyDefined(vertex->point) && !m_points.PointExists(vertex->point.name);
    };
    int lost = 0;
    for (std::size_t i = m_figures.size(); i-- > 0;) {
        figure_rec &figure = *m_figures[i];
        std::vector<VertexId> gone;
        for (FigureVertex vertex = figure.first(); vertex; vertex = vertex.next()) {
            lost += isLost(vertex);
            // An arc without its start or end is removed, too, unless it is the last segment and can still get a new
            // end.
            const bool hasLostEnd = isLost(vertex.next()) && vertex.next().next();
            if (isLost(vertex) || (isArcKind(vertex->kind) && (isLost(vertex.previous()) || hasLostEnd)))
                gone.push_back(vertex->id);
        }
        if (gone.empty())
            continue;
        touch(figure);
        std::erase_if(figure.vertices,
            [&](const PathVertex &vertex) { return std::binary_search(gone.begin(), gone.end(), vertex.id); });
        if (figure.vertices.empty())
            drop(figure);
    }
    // One missing point is normal if the program was cut off while storing it. Several mean that the point table is
    // damaged.
    if (lost > 1)
        copyTableBeforeLoss();
    finish();
    matchPointGeometry();
}

void CFigures::copyTableBeforeLoss()
{
    const QString copy = freeCopyName(QStringLiteral("_before"));
    const bool isKept = QFile::copy(m_tablePath, copy);
    QFile::copy(Table::codePagePath(m_tablePath), Table::codePagePath(copy));
    m_questions.tell(CLoadStr(text::FiguresTitle),
        isKept ? CLoadStr(text::FiguresLostPoints).arg(copy) : CLoadStr(text::FiguresLostPointsForGood));
}

void CFigures::matchPointGeometry()
{
    enum { OnLine = 1, OnCurve = 2 };
    std::vector<char> uses; // how lines use each point, by the identifier of the point
    for (const auto &figure : m_figures) {
        for (const PathVertex &vertex : figure->vertices) {
            if (isAboutCentre(vertex.kind))
                continue; // the line does not run through the centre
            const auto id = static_cast<std::size_t>(vertex.point.id);
            if (uses.size() <= id)
                uses.resize(2 * id + 1);
            // Readers of the file take a curve point as the middle of an arc in every line through it. So a point is
            // one only if all its lines bend there. A smooth line has no such arcs.
            uses[id] |= char(vertex.kind == ArcThrough ? OnCurve : OnLine);
        }
    }
    QHash<QString, int> differing;
    for (std::size_t id = 1; id < uses.size(); ++id) {
        const int geometry = uses[id] == OnCurve ? EnumPointGeometryType::curve : EnumPointGeometryType::point;
        const CgPointQM *point = uses[id] == 0 ? nullptr : m_points.PointFromHandle(static_cast<long>(id));
        if (point && point->getPointGeometry() != geometry)
            differing.insert(point->getName(), geometry);
    }
    if (differing.isEmpty())
        return;
    const auto failure = m_points.EditPoints(
        differing.keys(), [&](CgPointQM &point) { point.setPointGeometry(differing.value(point.getName())); });
    if (failure)
        m_questions.tell(CLoadStr(text::FiguresTitle), failure->text);
}

// Records are deleted first, so that a figure can take the id of one that the same step deletes.
std::optional<Failure> CFigures::writeStep(const Step &step)
{
    for (const int id : std::as_const(m_staleInTable)) {
        if (auto failure = m_table.DeleteFigure(id))
            return failure;
        const figure_rec *figure = FindFigureById(id);
        if (auto failure = figure ? writeRecords(*figure, nullptr, 0) : std::nullopt)
            return failure;
    }
    for (const auto &[figure, change] : step) {
        const figure_rec *before = change.before ? change.before.get() : figure->isAsRecorded ? nullptr : figure;
        if (!before)
            continue;
        const bool isGone = change.removed || before->id != figure->id;
        if (auto failure = eraseRecords(*before, isGone ? 0 : static_cast<int>(figure->vertices.size())))
            return failure;
    }
    Progress::Part work(m_points.raw().progress(), 0.6);
    std::size_t written = 0;
    for (const auto &[figure, change] : step) {
        work.reach(double(written++) / double(step.size()));
        if (change.removed)
            continue;
        const bool isWhole = change.before || !figure->isAsRecorded;
        if (auto failure = writeRecords(*figure, change.before.get(), isWhole ? 0 : change.kept))
            return failure;
    }
    return std::nullopt;
}

std::optional<Failure> CFigures::writeRecords(const figure_rec &figure, const figure_rec *before, std::size_t from)
{
    const FigureHeader header(figure);
    const std::size_t present = before && hasSameHeader(*before, figure) ? before->vertices.size() : 0;
    for (std::size_t i = from; i < figure.vertices.size(); ++i) {
        if (i < present && isSameRecord(before->vertices[i], figure.vertices[i]))
            continue;
        if (auto failure = m_table.UpdateSegment(header.record(figure, i)))
            return failure;
    }
    return std::nullopt;
}

/// Deletes the records of vertices with higher numbers than `last`.
std::optional<Failure> CFigures::eraseRecords(const figure_rec &figure, int last)
{
    // The records may have any numbers. All are deleted, and writeRecords() writes the whole figure again.
    if (!figure.isAsRecorded)
        return m_table.DeleteFigure(figure.id);
    const FigureHeader header(figure);
    const int highest = std::max(figure.recorded, static_cast<int>(figure.vertices.size()));
    for (int number = last + 1; number <= highest; ++number) {
        if (!m_table.RecFind(figure.id, number))
            continue;
        if (auto failure = m_table.DeleteSegment({.figure = &header.info, .point = {}, .kind = 0, .number = number}))
            return failure;
    }
    return std::nullopt;
}

/// Returns whether an arc needs a point of its own in the file. That is so if it has only a centre, or if another line
/// has a corner at its middle point.
static bool hasOwnArcPoint(const PathVertex &vertex, const CSvPnts &points)
{
    const CgPointQM *point = vertex.kind == ArcThrough ? points.FindPoint(vertex.point.name) : nullptr;
    return isAboutCentre(vertex.kind) || (point && point->getPointGeometry() != EnumPointGeometryType::curve);
}

// Returns the middle point of an arc for a LandXML chain, which describes arcs by three points on them.
std::optional<Pnt> CFigures::halfwayPoint(FigureVertex arc) const
{
    const FigureVertex start = arc.previous(), end = arc.next();
    if (!start || !end)
        return std::nullopt;
    Pnt halfway(arc->kind == ArcThrough ? static_cast<const PntXYZ &>(arc->point)
                                        : middleOfArc(start->point, arc->point, end->point, arc->kind == LongArc));
    halfway.name = QStringLiteral("ARC%1-%2").arg(arc.figure->id).arg(arc.index + 1);
    while (m_points.PointExists(halfway.name))
        halfway.name += u'_';
    return crds_xyDefined(halfway) ? std::optional(halfway) : std::nullopt;
}

void CFigures::WriteArcPoints(FStream &out) const
{
    CgPoints points;
    points.setName(QStringLiteral("ARCS"));
    for (const auto &figure : m_figures) {
        for (FigureVertex vertex = figure->first(); vertex; vertex = vertex.next()) {
            const auto halfway = hasOwnArcPoint(*vertex, m_points) ? halfwayPoint(vertex) : std::nullopt;
            if (!halfway)
                continue;
            auto point = std::make_unique<CgPoint>();
            point->setName(halfway->name);
            point->setNorthing(halfway->y);
            point->setEasting(halfway->x);
            point->setElevation(halfway->z);
            point->setPointGeometry(EnumPointGeometryType::curve);
            points.points().append(std::move(point));
        }
    }
    if (!points.points().isEmpty())
        points.toXml(out);
}

/// Returns whether surfaces leave out one of the line's points. An office program would otherwise use the whole line as
/// a breakline, with the elevations of all its points.
static bool hasPointOffGround(const figure_rec &figure, const CSvPnts &points)
{
    return std::ranges::any_of(figure.vertices, [&](const PathVertex &vertex) {
        const CgPointQM *point = isAboutCentre(vertex.kind) ? nullptr : points.FindPoint(vertex.point.name);
        return point && point->dtmAttributeInFile() == EnumDTMAttributeType::donotinclude;
    });
}

void CFigures::WriteChainElement(FStream &out, const figure_rec &figure) const
{
    const FEATURE_CONTROL &feature = m_codes.featureOf(figure.code);
    const QString index = QString::number(figure.index);
    const bool hasOwnName = figure.name.compare(feature.description, Qt::CaseInsensitive) != 0;
    const QString code = codeOrNone(figure.code.isEmpty() ? feature.description : figure.code);
    QString description = figure.code.isEmpty() && !hasOwnName ? QString() : figure.name;
    if (description == CLoadStr(text::NoDescription))
        description = QStringLiteral("NODESC");
    Chain chain;
    chain.setName(code + index);
    if (!description.isEmpty())
        chain.setDesc(description);
    chain.setCode(code);
    const bool isGround = !feature.staysOutOfSurfaces && !hasPointOffGround(figure, m_points);
    chain.setDTMAttribute(isGround ? EnumDTMAttributeType::ground : EnumDTMAttributeType::feature);
    std::vector<QString> names, inFile;
    for (FigureVertex vertex = figure.first(); vertex; vertex = vertex.next()) {
        if (const auto halfway = hasOwnArcPoint(*vertex, m_points) ? halfwayPoint(vertex) : std::nullopt) {
            names.push_back(halfway->name);
            inFile.push_back(halfway->name);
            continue;
        }
        if (isAboutCentre(vertex->kind))
            continue; // the centre of an arc without an end
        const CgPointQM *point = m_points.FindPoint(vertex->point.name);
        names.push_back(point ? point->fullNameInFile() : vertex->point.name);
        inFile.push_back(point ? point->nameInFile() : vertex->point.name);
    }
    chain.setPointRefs(std::move(names), std::move(inFile));
    chain.toXml(out);
}
