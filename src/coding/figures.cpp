// The figures and their changes. A change is first made in memory; finish() then writes it into the table and, if that
// succeeds, redraws the map. If it fails, the figures in memory become what they were before.
#include "coding/figures.h"

#include "coding/edfcfdoc.h"
#include "datamodel/samecode.h"
#include "foundation/geometry/arcs.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "text_answers.h"
#include "text_coding.h"

#include <algorithm>

namespace {

constexpr double shortestSplineStep = 1e-5;
constexpr double shortestArcStep = 0.001;
constexpr int maxNameLength = 31;

} // namespace

CFigures::CFigures(CSvPnts &points, JobState &job, CEdFcfDoc &codes, NDCModel &model, JobQuestions &questions)
    : m_points(points),
      m_job(job),
      m_codes(codes),
      m_model(model),
      m_questions(questions)
{
    connect(&m_points, &CSvPnts::pointsChanged, this, &CFigures::emitPendingSignals);
    connect(&m_points, &CSvPnts::pointsChanged, this, [this] {
        if (std::exchange(m_hasUnjoinedPoint, false))
            m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::LineNotStored));
    });
}

CFigures::~CFigures() = default;

// Looking up

FigureVertex CFigures::vertex(VertexId id) const
{
    for (const auto &figure : m_figures) {
        const auto found = std::ranges::find(figure->vertices, id, &PathVertex::id);
        if (id != 0 && found != figure->vertices.end())
            return figure->at(std::size_t(found - figure->vertices.begin()));
    }
    return {};
}

FigureVertex CFigures::FindVertexBySegmentKey(scene::Key item) const
{
    for (const auto &figure : m_figures) {
        const auto found = std::ranges::find(figure->items, item);
        if (item != 0 && found != figure->items.end())
            return figure->at(std::size_t(found - figure->items.begin()));
    }
    return {};
}

QString CFigures::GetFigureLabel(const figure_rec *figure) const
{
    if (!figure)
        return {};
    const QString label = m_codes.shownCode(figure->code) + u':' + QString::number(figure->index);
    const QString &defaultName = m_codes.featureOf({}).description;
    const bool hasOwnName = !figure->name.isEmpty() && figure->name.compare(defaultName, Qt::CaseInsensitive) != 0;
    return figure->code.isEmpty() && hasOwnName ? label + u' ' + figure->name : label;
}

int CFigures::NextIndexForCode(const QString &code) const
{
    int highest = 0;
    for (const auto &figure : m_figures) {
        if (figure->index > highest && isSameCode(figure->code, code))
            highest = figure->index;
    }
    return highest + 1;
}

/// Removes repeated entries: a line has one for each of its points that have changed.
static std::vector<figure_rec *> withoutDuplicates(std::vector<figure_rec *> figures)
{
    std::ranges::sort(figures, {}, &figure_rec::id);
    figures.erase(std::unique(figures.begin(), figures.end()), figures.end());
    return figures;
}

/// Returns whether a segment of the line keeps all its points.
template <class Test> static bool keepsSegment(const std::vector<PathVertex> &vertices, const Test &isDeleted)
{
    for (auto start = vertices.begin(), next = start; start + 1 != vertices.end(); start = next) {
        next = start + 1;
        if (isArcKind(next->kind) && next + 1 != vertices.end())
            ++next;
        if (std::none_of(start, next + 1, isDeleted))
            return true;
    }
    return false;
}

QString CFigures::warningOfDeletion(const QStringList &points) const
{
    const QSet<QString> deleted(points.begin(), points.end());
    const auto isDeleted = [&deleted](const PathVertex &vertex) { return deleted.contains(vertex.point.name); };
    std::vector<figure_rec *> shorter;
    Progress::Part work(m_points.raw().progress(), 0.8);
    for (const QString &name : points) {
        work.step(std::size_t(&name - points.data()), std::size_t(points.size()));
        std::ranges::copy(figuresWithPoint(name), std::back_inserter(shorter));
    }
    QStringList labels, gone;
    for (const figure_rec *figure : withoutDuplicates(std::move(shorter))) {
        const auto &vertices = figure->vertices;
        if (std::ranges::none_of(vertices, isDeleted) || std::ranges::all_of(vertices, isDeleted))
            continue;
        // The line being measured continues from any point that is left.
        if (figure != m_active && !keepsSegment(vertices, isDeleted))
            gone << GetFigureLabel(figure);
        // A line that loses only its first or last point gets shorter, which needs no warning.
        else if (figure->isClosed() || std::any_of(vertices.begin() + 1, vertices.end() - 1, isDeleted))
            labels << GetFigureLabel(figure);
    }
    QStringList warnings;
    if (!labels.isEmpty())
        warnings << CLoadStr(text::LinesLoseCorner).arg(joinFirstNames(labels));
    if (!gone.isEmpty())
        warnings << CLoadStr(text::LinesGoWithPoint).arg(joinFirstNames(gone));
    return warnings.join(QStringLiteral("\n\n"));
}

int CFigures::NextFreeFigureId(int start) const
{
    int id = start < 1 || start > highestId ? 1 : start;
    while (m_byId.contains(id))
        ++id;
    return id <= highestId ? id : 0;
}

// Along a figure

int CFigures::GetSegmentType(FigureVertex vertex)
{
    const FigureVertex next = vertex.next();
    return next ? next->kind : -1;
}

FigureVertex CFigures::GetSegmentEndVertex(FigureVertex vertex)
{
    const FigureVertex next = vertex.next();
    return next && isArcKind(next->kind) ? next.next() : next;
}

FigureVertex CFigures::GetNextSegmentStart(FigureVertex vertex)
{
    const FigureVertex end = GetSegmentEndVertex(vertex);
    return end.next() ? end : FigureVertex();
}

FigureVertex CFigures::GetSegmentStart(FigureVertex vertex)
{
    if (!vertex || (vertex.next() && !isArcKind(vertex->kind)))
        return vertex;
    const FigureVertex before = vertex.previous();
    return before && isArcKind(before->kind) && before.previous() ? before.previous() : before;
}

bool CFigures::HasSplineSegment(const figure_rec *figure)
{
    return figure && std::ranges::count(figure->vertices, int(SplineCurve), &PathVertex::kind) > 0;
}

// Steps

CFigures::Change &CFigures::changeOf(figure_rec &figure)
{
    if (m_step.empty())
        m_activeBefore = m_active ? m_active->id : 0;
    const auto [entry, isFirst] = m_step.try_emplace(&figure);
    if (isFirst)
        entry->second.kept = figure.vertices.size();
    return entry->second;
}

void CFigures::touch(figure_rec &figure)
{
    Change &change = changeOf(figure);
    if (change.isNew || change.before)
        return;
    change.before = std::make_unique<figure_rec>(figure);
    auto &vertices = change.before->vertices;
    vertices.erase(vertices.begin() + std::ptrdiff_t(change.kept), vertices.end());
}

figure_rec *CFigures::add(std::unique_ptr<figure_rec> figure, int wantedId, int index)
{
    int id = NextFreeFigureId(wantedId);
    if (id == 0)
        id = NextFreeFigureId(1);
    if (id == 0) {
        m_isFull = true;
        return nullptr;
    }
    figure->id = id;
    figure->index = index ? index : NextIndexForCode(figure->code);
    figure->recorded = 0;
    figure->isAsRecorded = true;
    figure->items.clear();
    for (PathVertex &vertex : figure->vertices) {
        if (vertex.id == 0)
            vertex.id = ++m_lastVertexId;
    }
    changeOf(*figure) = {.before = nullptr, .removed = nullptr, .isNew = true, .kept = 0};
    m_byId.insert(id, figure.get());
    remember(*figure, 0);
    return m_figures.emplace_back(std::move(figure)).get();
}

void CFigures::drop(figure_rec &figure)
{
    touch(figure);
    if (m_active == &figure)
        m_active = nullptr;
    m_byId.remove(figure.id);
    const auto place
        = std::find_if(m_figures.begin(), m_figures.end(), [&](const auto &each) { return each.get() == &figure; });
    std::unique_ptr<figure_rec> removed = std::move(*place);
    m_figures.erase(place);
    Change &change = m_step[&figure];
    if (change.isNew)
        m_step.erase(&figure);
    else
        change.removed = std::move(removed);
}

void CFigures::append(figure_rec &figure, const Pnt &point, int kind)
{
    changeOf(figure);
    figure.vertices.push_back({point, kind, ++m_lastVertexId});
    remember(figure, figure.vertices.size() - 1);
}

void CFigures::restore(Step &step)
{
    for (auto &[figure, change] : step) {
        if (!change.removed)
            m_byId.remove(figure->id);
    }
    for (auto &[figure, change] : step) {
        if (change.isNew) {
            std::erase_if(m_figures, [&](const auto &each) { return each.get() == figure; });
            continue;
        }
        if (change.removed)
            m_figures.push_back(std::move(change.removed));
        if (change.before)
            *figure = std::move(*change.before);
        else
            figure->vertices.erase(figure->vertices.begin() + std::ptrdiff_t(change.kept), figure->vertices.end());
        m_byId.insert(figure->id, figure);
    }
    m_active = m_byId.value(m_activeBefore);
    step.clear();
}

std::optional<Failure> CFigures::commit()
{
    std::optional<Failure> failure;
    if (std::exchange(m_isFull, false)) {
        failure = Failure{CLoadStr(text::TooManyFigures)};
    } else {
        m_table.beginBatch();
        failure = writeStep(m_step);
        if (failure)
            m_table.dropBatch();
        else
            failure = m_table.commitBatch();
    }
    if (failure) {
        restore(m_step);
        return failure;
    }
    m_staleInTable.clear();
    for (auto &[figure, change] : m_step) {
        if (change.removed)
            continue;
        figure->recorded = int(figure->vertices.size());
        figure->isAsRecorded = true;
    }
    drawStep(m_step);
    m_hasPendingSignals = true;
    return std::nullopt;
}

bool CFigures::finish()
{
    if (m_isCollecting || (m_step.empty() && !m_isFull))
        return true;
    const auto failure = commit();
    forgetFormer(m_step);
    m_step.clear();
    if (failure)
        m_questions.tell(CLoadStr(text::FiguresTitle), failure->text);
    emitPendingSignals();
    return !failure;
}

void CFigures::emitPendingSignals()
{
    removeJournal();
    if (!std::exchange(m_hasPendingSignals, false))
        return;
    emit figuresChanged();
    emit activeFigureChanged();
}

bool CFigures::SetRedraw(bool on)
{
    m_isCollecting = !on;
    return finish();
}

// Changes

void CFigures::NewVertex(figure_rec &figure, const Pnt &point, int kind) { figure.vertices.push_back({point, kind}); }

const figure_rec *CFigures::InsertFigure(std::unique_ptr<figure_rec> figure)
{
    // records that are read in the time that it takes to draw and save one vertex
    constexpr std::size_t recordsOfVertex = 5;
    Progress::Part work(m_points.raw().progress());
    work.expect(recordsOfVertex * figure->vertices.size());
    const figure_rec *inserted = add(std::move(figure), 1);
    work.reach(0.4);
    return finish() ? inserted : nullptr;
}

const figure_rec *CFigures::BeginFigure(const QString &code, const QString &name)
{
    if (!isOpen()) {
        m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::FiguresAreClosed));
        return nullptr;
    }
    auto figure = AllocFigure();
    figure->code = m_codes.listedSpelling(code);
    figure->name = name.left(maxNameLength);
    const figure_rec *begun = add(std::move(figure), m_job.station.figure);
    if (!finish())
        return nullptr;
    MakeCurrentFigure(*begun);
    return begun;
}

// Returns nullptr if the project can have no more figures.
figure_rec *CFigures::joinPoint(const Pnt &point, int command, const QString &code, figure_rec *figure, bool isLongWay)
{
    if (!figure) {
        auto begun = AllocFigure();
        begun->code = m_codes.listedSpelling(code);
        begun->name = (begun->code.isEmpty() ? m_codes.featureOf({}).description : begun->code).left(maxNameLength);
        NewVertex(*begun, point, command == DrawSpline ? SplineCurve : Straight);
        figure_rec *added = add(std::move(begun), m_job.station.figure);
        if (added)
            m_job.station.figure = added->id;
        return added;
    }
    const FigureVertex last = figure->last();
    const bool isSame = last && &last->point == &point;
    const double step = last ? dist(last->point, point) : undefined;
    int kind = Straight;
    switch (command) {
    case DrawLine:
        if (isSame)
            return figure;
        break;
    case DrawSpline:
        if (isSame || step < shortestSplineStep)
            return figure;
        // the end of an arc; the smooth line begins behind it
        kind = last && isArcKind(last->kind) ? Straight : SplineCurve;
        break;
    case DrawArcThrough:
    case DrawArcAbout:
        if (!last)
            break; // the first vertex of the line
        if (isArcKind(last->kind) || step < shortestArcStep)
            return figure;
        kind = command == DrawArcThrough ? ArcThrough : isLongWay ? LongArc : ShortArc;
        break;
    default:
        break;
    }
    append(*figure, Pnt(point), kind);
    return figure;
}

const figure_rec *CFigures::AddPointToFigure(
    const Pnt &point, int command, const FEATURE_CONTROL *feature, const figure_rec *figure, bool isLongWay)
{
    if (command == NoLineCommand || !isOpen())
        return nullptr;
    const QString &code = (feature ? *feature : m_codes.featureOf({})).code;
    const figure_rec *joined = joinPoint(point, command, code, figure ? &own(*figure) : nullptr, isLongWay);
    return finish() ? joined : figure;
}

bool CFigures::CloseFigure(const figure_rec &figure)
{
    if (figure.vertices.size() == 2)
        m_questions.tell(CLoadStr(text::CloseFigureTitle), CLoadStr(text::TooFewToClose));
    if (figure.vertices.size() < 3)
        return false;
    figure_rec &closed = own(figure);
    touch(closed);
    if (!closed.isClosed())
        append(closed, Pnt(closed.vertices.front().point), Straight);
    closed.status = 1;
    return finish();
}

bool CFigures::SetFigureClosed(const figure_rec &figure, bool reopen)
{
    figure_rec &changed = own(figure);
    touch(changed);
    changed.status = reopen ? 0 : 1;
    return finish();
}

bool CFigures::changeKinds(const figure_rec &figure, int from, int to)
{
    figure_rec &changed = own(figure);
    touch(changed);
    bool endsArc = false;
    for (PathVertex &vertex : changed.vertices) {
        if (vertex.kind == from && !endsArc)
            vertex.kind = to;
        endsArc = isArcKind(vertex.kind);
    }
    return finish();
}

FigureVertex CFigures::ReverseFigure(const figure_rec &figure, FigureVertex vertex)
{
    const VertexId given = vertex ? vertex->id : 0;
    figure_rec &turned = own(figure);
    auto &vertices = turned.vertices;
    const Path path = turned.reversed();
    if (path.isEmpty())
        return vertex;
    touch(turned);
    vertices.resize(path.vertices.size()); // without the centre of an unfinished arc
    std::reverse(vertices.begin(), vertices.end());
    for (std::size_t i = 0; i < vertices.size(); ++i)
        vertices[i].kind = path.vertices[i].kind;
    int id = NextFreeFigureId(turned.id);
    if (id == 0)
        id = NextFreeFigureId(1);
    if (id) {
        m_byId.remove(turned.id);
        turned.id = id;
        m_byId.insert(id, &turned);
        remember(turned, 0);
    }
    finish();
    const FigureVertex end = this->vertex(given), before = end.previous();
    return before && isArcKind(before->kind) && before.previous() ? before.previous() : before ? before : end;
}

// Moves the vertices from `at` on into a new figure. If `figure` was the active one, the new figure now is.
figure_rec *CFigures::split(figure_rec &figure, std::size_t at)
{
    auto rest = AllocFigure();
    rest->code = figure.code;
    rest->name = figure.name;
    rest->type = figure.type;
    rest->status = figure.status;
    rest->vertices.assign(std::make_move_iterator(figure.vertices.begin() + std::ptrdiff_t(at)),
        std::make_move_iterator(figure.vertices.end()));
    rest->vertices.front().kind = Straight;
    figure.vertices.erase(figure.vertices.begin() + std::ptrdiff_t(at), figure.vertices.end());
    figure_rec *added = add(std::move(rest), figure.id);
    if (added && m_active == &figure)
        m_active = added;
    return added;
}

/// Turns a closed line that is cut once into an open one, which begins behind the cut and ends before it.
static void openRing(std::vector<PathVertex> &vertices, std::size_t lastBefore, std::size_t firstBehind)
{
    const auto at = [&vertices](std::size_t index) { return vertices.begin() + std::ptrdiff_t(index); };
    std::vector<PathVertex> line(at(firstBehind), vertices.end() - 1);
    vertices.front().kind = vertices.back().kind; // the segment that closes the ring
    line.front().kind = Straight;
    line.insert(line.end(), vertices.begin(), at(lastBefore + 1));
    vertices = std::move(line);
}

// With `keepsEnd`, the end of a removed last segment stays in the line work as a figure with one vertex.
figure_rec *CFigures::removeSegment(figure_rec &figure, std::size_t start, bool keepsEnd)
{
    auto &vertices = figure.vertices;
    if (start + 1 >= vertices.size())
        return nullptr;
    touch(figure);
    const std::size_t end = std::min(start + (isArcKind(vertices[start + 1].kind) ? 2 : 1), vertices.size() - 1);
    figure_rec *rest = nullptr;
    if (figure.isClosed() && start > 0 && end + 1 < vertices.size()) {
        openRing(vertices, start, end);
    } else if (end + (keepsEnd ? 0 : 1) >= vertices.size()) {
        vertices.erase(vertices.begin() + std::ptrdiff_t(start) + 1, vertices.end());
    } else if (start == 0) {
        vertices.erase(vertices.begin(), vertices.begin() + std::ptrdiff_t(end));
        vertices.front().kind = Straight;
    } else {
        rest = split(figure, end);
        vertices.erase(vertices.begin() + std::ptrdiff_t(start) + 1, vertices.end());
    }
    return rest;
}

bool CFigures::RemoveSegment(FigureVertex vertex)
{
    figure_rec &figure = own(*vertex.figure);
    removeSegment(figure, vertex.index);
    if (figure.vertices.size() == 1)
        drop(figure);
    return finish();
}

bool CFigures::DeleteFigure(const figure_rec &figure)
{
    drop(own(figure));
    return finish();
}

void CFigures::ReportMissingPoint(const QString &name)
{
    m_questions.tell(CLoadStr(text::FiguresTitle), CLoadStr(text::FigurePointMissing).arg(name));
}

bool CFigures::ConfirmDeleteFigure(const figure_rec &figure)
{
    const auto isOnLine = [](const PathVertex &vertex) { return !isArcKind(vertex.kind); };
    const QString question = figure.vertices.empty() ? CLoadStr(text::DeleteEmptyFigureQuestion)
                                                     : CLoadStr(text::DeleteFigureQuestion)
                                                           .arg(figure.first()->point.name, figure.last()->point.name)
                                                           .arg(std::ranges::count_if(figure.vertices, isOnLine) - 1);
    return m_questions.confirmAction(
               CLoadStr(text::DeleteFigureTitle), question, {text::AnswerDelete, text::AnswerKeep, true})
        && DeleteFigure(figure);
}

bool CFigures::ConfirmRemoveSegment(FigureVertex vertex)
{
    const FigureVertex next = vertex.next(), end = GetSegmentEndVertex(vertex);
    if (!next)
        return false;
    const bool isArc = isArcKind(next->kind);
    const int line = !isArc        ? text::SegmentOfLine
        : next->kind == ArcThrough ? (end ? text::SegmentOfArcThrough : text::SegmentOfOpenArcThrough)
                                   : (end ? text::SegmentOfArcAbout : text::SegmentOfOpenArcAbout);
    QString segment = CLoadStr(line).arg(vertex->point.name);
    if (!isArc || !end || next->kind == ArcThrough)
        segment = segment.arg(next->point.name);
    if (isArc && end)
        segment = segment.arg(end->point.name);
    const figure_rec &figure = *vertex.figure;
    const QString question = CLoadStr(text::RemoveSegmentQuestion) + u'\n'
        + CLoadStr(text::FigureOfSegment).arg(GetFigureLabel(&figure)) + u'\n' + segment;
    return m_questions.confirmAction(
               CLoadStr(text::RemoveSegmentTitle), question, {text::AnswerRemove, text::AnswerKeep, true})
        && RemoveSegment(vertex);
}

// The active figure

void CFigures::SetActiveFigure(int id)
{
    figure_rec *figure = m_byId.value(id);
    if (figure == m_active)
        return;
    m_active = figure;
    emit activeFigureChanged();
}

void CFigures::OnVertexPicked(FigureVertex vertex)
{
    if (!vertex)
        return;
    m_picked = vertex->id;
    emit vertexPicked();
}

// Following the points

void CFigures::remember(const figure_rec &figure, std::size_t from)
{
    m_figuresByPoint.reserve(m_figuresByPoint.size() + qsizetype(figure.vertices.size() - from));
    for (std::size_t i = from; i < figure.vertices.size(); ++i) {
        const QString &name = figure.vertices[i].point.name;
        if (!m_figuresByPoint.contains(name, figure.id))
            m_figuresByPoint.insert(name, figure.id);
    }
}

std::vector<figure_rec *> CFigures::figuresWithPoint(const QString &name) const
{
    std::vector<figure_rec *> users;
    for (auto entry = m_figuresByPoint.constFind(name); entry != m_figuresByPoint.cend() && entry.key() == name;
         ++entry) {
        if (figure_rec *figure = m_byId.value(*entry))
            users.push_back(figure);
    }
    return users;
}

void CFigures::movePoint(const QString &name)
{
    const auto users = figuresWithPoint(name);
    const auto point = users.empty() ? std::nullopt : m_points.pointRecord(name);
    if (!point)
        return;
    m_moved << name;
    for (figure_rec *figure : users) {
        bool hasMoved = false;
        for (PathVertex &vertex : figure->vertices) {
            if (vertex.point.name != name)
                continue;
            hasMoved |= !vertex.point.IsNear(*point, 1e-9);
            vertex.point = *point;
        }
        if (hasMoved)
            m_movedFigures.push_back(figure);
    }
}

/// A line has the code of its points. If all of them get another code, the line gets it, too.
void CFigures::followCodes(const std::vector<PointEvent> &events)
{
    std::vector<figure_rec *> lines;
    for (const PointEvent &point : events) {
        if (point.kind != PointEvent::Changed || !point.lookChanged || point.isUndo)
            continue;
        std::ranges::copy_if(figuresWithPoint(point.name), std::back_inserter(lines),
            [&point](const figure_rec *line) { return isSameCode(line->code, point.before->code); });
    }
    QHash<QString, int> lastIndex;
    for (figure_rec *line : withoutDuplicates(std::move(lines))) {
        const auto codeOf
            = [this](const PathVertex &vertex) { return m_points.pointRecord(vertex.point.name).value_or(Pnt()).code; };
        const QString code = m_codes.listedSpelling(codeOf(line->vertices.front()));
        if (isSameCode(code, line->code)
            || !std::ranges::all_of(line->vertices, [&](const auto &each) { return isSameCode(codeOf(each), code); }))
            continue;
        int &index = lastIndex[codeKey(code)];
        index = index ? index + 1 : NextIndexForCode(code);
        touch(*line);
        line->name = line->name == line->code ? code : line->name;
        line->code = code;
        line->index = index;
    }
}

void CFigures::renamePoint(const QString &oldName, const QString &newName)
{
    const auto follow = [&](figure_rec &figure) {
        for (PathVertex &vertex : figure.vertices) {
            if (vertex.point.name == oldName)
                vertex.point.name = newName;
        }
    };
    for (figure_rec *figure : figuresWithPoint(oldName)) {
        touch(*figure);
        follow(*figure);
        remember(*figure, 0);
    }
    for (const FormerLine &former : m_formerLines) {
        if (former.whole)
            follow(*former.whole);
    }
}

/// Works from the end of each line, so that the rest of a long line is not moved for each vertex that it loses.
void CFigures::removeVertices(std::vector<figure_rec *> figures, const VertexTest &isGone)
{
    std::vector<figure_rec *> pieces; // split off the present line; finish() puts them in the order of the line
    const auto finish = [&] {
        for (std::size_t i = 0, end = pieces.size(); i + 1 < end; ++i) {
            figure_rec *const one = pieces[i], *const other = pieces[--end];
            std::swap(one->vertices, other->vertices);
            if (m_active == one || m_active == other)
                m_active = m_active == one ? other : one;
            remember(*one, 0);
            remember(*other, 0);
        }
        pieces.clear();
        figures.pop_back();
    };
    while (!figures.empty()) {
        figure_rec &figure = *figures.back();
        auto &vertices = figure.vertices;
        const auto last = std::find_if(vertices.rbegin(), vertices.rend(), isGone);
        if (last == vertices.rend()) {
            finish();
            continue;
        }
        const auto found = std::prev(last.base());
        // The line being measured then becomes what it was before that point, even if only one point or half an arc is
        // left.
        if (m_active == &figure && found != vertices.begin() && found + 1 == vertices.end()) {
            touch(figure);
            vertices.pop_back();
            continue;
        }
        if (vertices.size() > 1) {
            const FigureVertex start = GetSegmentStart(figure.at(std::size_t(found - vertices.begin())));
            // The line being measured continues from its last point, not from the one before the gap.
            if (figure_rec *rest = removeSegment(figure, start.index, m_active == &figure)) {
                figures.insert(figures.begin(), rest);
                pieces.push_back(rest);
            }
        }
        if (vertices.size() == 1 && (m_active != &figure || isGone(vertices.front()))) {
            finish();
            drop(figure);
        }
    }
}

void CFigures::joinStored(const PointEvent &point)
{
    const CgPointQM *stored = point.line.command == NoLineCommand ? nullptr : m_points.FindPoint(point.name);
    figure_rec *line = m_byId.value(point.line.figure);
    if (!stored || (line && line->hasPoint(point.name))) // a point that is measured again keeps its place in the line
        return;
    if (figure_rec *joined = joinPoint(stored->NewPnt(), point.line.command, stored->getCode(), line))
        m_active = joined;
}

std::optional<Failure> CFigures::addPendingFigures()
{
    // by code; an import has thousands of figures, and NextIndexForCode() searches them all
    QHash<QString, int> lastIndex;
    for (auto &figure : std::exchange(m_pendingFigures, {})) {
        for (PathVertex &vertex : figure->vertices) {
            if (!m_points.GetPointRecord(vertex.point, vertex.point.name))
                return Failure{CLoadStr(text::FigureLacksPoint).arg(vertex.point.name)};
        }
        if (figure_rec *known = m_byId.value(figure->id)) {
            if (figure->first() && figure->first()->id != 0) {
                touch(*known);
                known->vertices.clear();
            }
            for (const PathVertex &vertex : figure->vertices) {
                append(*known, vertex.point, vertex.kind);
                if (vertex.id != 0)
                    known->vertices.back().id = vertex.id;
            }
            continue;
        }
        int &index = lastIndex[codeKey(figure->code)];
        index = index ? index + 1 : NextIndexForCode(figure->code);
        add(std::move(figure), m_figures.empty() ? 1 : m_figures.back()->id, index);
    }
    return std::nullopt;
}

std::optional<Failure> CFigures::StoreWithPoints(const std::vector<PointToStore> &points,
    std::vector<std::unique_ptr<figure_rec>> figures, const RawRecords *records)
{
    if (!figures.empty() && !isOpen())
        return Failure{CLoadStr(text::FiguresAreClosed)};
    if (m_figures.size() + figures.size() > highestId)
        return Failure{CLoadStr(text::TooManyFigures)};
    m_pendingFigures = std::move(figures);
    std::optional<Failure> failure;
    if (points.empty()) {
        failure = follow({});
        emitPendingSignals();
    } else {
        failure = records ? m_points.AddOrReplacePoints(points, *records) : m_points.AddOrReplacePoints(points);
    }
    m_pendingFigures.clear();
    return failure;
}

namespace {

/// Returns the direction in which the arc at this vertex turns, as in arcTurn, or 0 if it is not nearly a half circle.
/// In a half circle, moving a point by a millimetre could reverse the direction, so it is kept.
int turnOfHalfCircle(const Path &line, std::size_t centre)
{
    constexpr double nearly = 15; // degrees
    const auto &vertices = line.vertices;
    const bool isArc = centre > 0 && centre + 1 < vertices.size() && isAboutCentre(vertices[centre].kind);
    const auto turn = isArc ? arcTurn(vertices[centre - 1].point, vertices[centre].point, vertices[centre + 1].point,
                          vertices[centre].kind == LongArc)
                            : std::nullopt;
    return turn && std::abs(turn->sweep - 180) < nearly ? turn->direction : 0;
}

struct HalfCircle {
    figure_rec *line;
    std::size_t centre;
    int direction;
};

std::vector<HalfCircle> halfCirclesIn(const std::vector<figure_rec *> &lines)
{
    std::vector<HalfCircle> found;
    for (figure_rec *line : lines) {
        for (std::size_t i = 0; i < line->vertices.size(); ++i)
            if (const int direction = turnOfHalfCircle(*line, i); direction != 0)
                found.push_back({line, i, direction});
    }
    return found;
}

bool hasTurnedRound(const HalfCircle &arc) { return turnOfHalfCircle(*arc.line, arc.centre) == -arc.direction; }

} // namespace

std::optional<Failure> CFigures::follow(const std::vector<PointEvent> &events)
{
    if (!isOpen()) {
        const auto joinsLine = [](const PointEvent &point) { return point.line.command != NoLineCommand; };
        m_hasUnjoinedPoint = !m_tablePath.isEmpty() && std::ranges::any_of(events, joinsLine);
        return std::nullopt;
    }
    if (!m_step.empty()) { // collected since SetRedraw(false)
        const auto failure = commit();
        m_step.clear();
        if (failure)
            return failure;
    }
    m_followed.clear();
    m_moved.clear();
    m_movedFigures.clear();
    const int active = m_active ? m_active->id : 0;
    if (auto failure = restoreTable())
        return failure;
    const Progress::Part work(m_points.raw().progress(), 0.5);
    std::optional<Progress::Part> following(std::in_place, m_points.raw().progress(), 0.4);
    if (!events.empty() && events.front().isUndo)
        undoStep(events);
    QSet<QString> gone; // all deleted points, removed from each line together
    std::vector<figure_rec *> shorter;
    for (const PointEvent &point : events) {
        if (point.kind != PointEvent::Deleted)
            continue;
        gone << point.name;
        std::ranges::copy(figuresWithPoint(point.name), std::back_inserter(shorter));
    }
    removeVertices(withoutDuplicates(std::move(shorter)),
        [&gone](const PathVertex &vertex) { return gone.contains(vertex.point.name); });
    std::vector<figure_rec *> moving;
    for (const PointEvent &point : events) {
        if (point.kind == PointEvent::Changed)
            std::ranges::copy(figuresWithPoint(point.name), std::back_inserter(moving));
    }
    const std::vector<HalfCircle> halfCircles = halfCirclesIn(withoutDuplicates(std::move(moving)));
    eachRenamed(events, [this](const QString &from, const QString &to) { renamePoint(from, to); });
    for (const PointEvent &point : events) {
        following->step(std::size_t(&point - events.data()), events.size());
        if (point.kind == PointEvent::Deleted)
            continue;
        movePoint(point.name);
        joinStored(point);
    }
    for (const HalfCircle &arc : halfCircles) {
        if (!hasTurnedRound(arc))
            continue;
        touch(*arc.line);
        int &kind = arc.line->vertices[arc.centre].kind;
        kind = kind == ShortArc ? LongArc : ShortArc;
    }
    following.reset();
    followCodes(events);
    auto failure = addPendingFigures();
    m_activeBefore = active;
    if (!m_step.empty() || m_isFull || failure) {
        if (!failure)
            failure = writeJournal(events);
        if (failure)
            restore(m_step);
        else
            failure = commit();
        m_followed = std::exchange(m_step, {});
        if (failure)
            return failure;
        if (events.empty() || events.front().step == 0)
            forgetFormer(m_followed);
        else if (!events.front().isUndo)
            rememberStep(events.front().step);
    }
    for (figure_rec *figure : withoutDuplicates(m_movedFigures)) {
        if (m_byId.value(figure->id) == figure)
            draw(*figure);
    }
    return std::nullopt;
}

/// Writes the figures of an undone step into the table again as they are now.
std::optional<Failure> CFigures::restoreTable()
{
    if (m_staleInTable.isEmpty())
        return std::nullopt;
    m_table.beginBatch();
    auto failure = writeStep({});
    if (failure)
        m_table.dropBatch();
    else
        failure = m_table.commitBatch();
    if (failure)
        return failure;
    for (const int id : std::exchange(m_staleInTable, {})) {
        if (figure_rec *figure = m_byId.value(id)) {
            figure->isAsRecorded = true;
            figure->recorded = int(figure->vertices.size());
        }
    }
    return std::nullopt;
}

void CFigures::undo()
{
    // Undo the step: remove the figures that it made, and restore those that it changed or removed.
    Step undone = std::exchange(m_followed, {});
    if (!undone.empty()) {
        for (const auto &[figure, change] : undone) {
            if (!change.removed)
                eraseItems(*figure);
        }
        std::vector<figure_rec *> restored;
        for (const auto &[figure, change] : undone) {
            m_staleInTable << figure->id;
            if (!change.isNew)
                restored.push_back(figure);
        }
        restore(undone);
        for (const figure_rec *figure : restored)
            m_staleInTable << figure->id;
        const auto failure = restoreTable(); // if it fails, the next change tries again first
        for (figure_rec *figure : restored) {
            figure->items.clear();
            draw(*figure);
        }
        if (failure)
            m_questions.tell(CLoadStr(text::FiguresTitle), failure->text);
        m_hasPendingSignals = true;
    }
    m_active = m_byId.value(m_activeBefore);
    m_movedFigures.clear();
    for (const QString &name : std::exchange(m_moved, {}))
        movePoint(name);
    for (figure_rec *figure : withoutDuplicates(m_movedFigures))
        draw(*figure);
    emitPendingSignals();
}
