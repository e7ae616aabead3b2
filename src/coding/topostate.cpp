#include "coding/topostate.h"

#include "coding/edfcfdoc.h"
#include "datamodel/samecode.h"
#include "foundation/text.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "text_coding.h"
#include "text_datamodel.h"
#include "text_uikit.h"

#include <QSet>

#include <algorithm>

TopoState::TopoState(CSvPnts &points, NextPointId &nextPoint, CEdFcfDoc &codes, CFigures &figures)
    : m_points(points),
      m_nextPoint(nextPoint),
      m_codes(codes),
      m_figures(figures),
      m_typed(figures)
{
    connect(&m_nextPoint, &NextPointId::changed, this, &TopoState::changed);
    connect(&m_codes, &CEdFcfDoc::codesChanged, this, &TopoState::changed);
    connect(&m_figures, &CFigures::activeFigureChanged, this, &TopoState::followFigures);
    connect(&m_points, &CSvPnts::pointsReplaced, this, &TopoState::reset);
    connect(&m_points, &CSvPnts::pointsChanged, this, &TopoState::followPoints);
}

static int idOf(const figure_rec *line) { return line ? line->id : 0; }

/// The surveyor corrects the code of the point that he has just measured. The next ones go on as if it had been right
/// at once: with its line, or with the code that it had brought.
void TopoState::followCode(const PointNews &point)
{
    if (point.kind == PointNews::Added && point.canBeUndone())
        m_codeBringer = std::exchange(m_bringsCode, false) ? point.name : QString();
    const auto now = point.kind == PointNews::Changed && point.lookChanged && !point.isUndo
        ? m_points.pointRecord(point.name)
        : std::nullopt;
    if (!now || isSameCode(now->code, point.before->code) || !isSameCode(m_description, point.before->code))
        return;
    const figure_rec *drawn = m_figures.activeFigure();
    const bool isEnd = drawn && drawn->last() && drawn->last()->point.name == point.name;
    if (drawn ? isEnd && isSameCode(drawn->code, now->code) : m_codeBringer == point.name)
        m_description = now->code;
}

void TopoState::followPoints(const std::vector<PointNews> &news)
{
    std::uint16_t step = 0;
    for (const PointNews &point : news) {
        if (point.step == std::exchange(step, point.step))
            continue;
        if (point.canBeUndone()) {
            Before before{point.step, m_description, m_hasBegunArc ? int(DrawArcThrough) : m_mode, 0, m_isInterrupted};
            if (m_left)
                before = *std::exchange(m_left, std::nullopt);
            before.step = point.step;
            before.again = m_againBefore;
            const bool isAside = m_mode == NoLineCommand && point.line.command == NoLineCommand;
            if (isAside
                && !(point.kind == PointNews::Changed ? m_figures.linesThrough(point.name).empty()
                                                      : m_figures.linesWithout(point.name).isEmpty()))
                before.cornerAside = point.kind;
            if (std::exchange(m_leavesInterrupted, false))
                m_isInterrupted = false;
            m_before.push_front(before);
            std::erase_if(m_before, [this](const Before &each) { return !m_points.canBeTakenBack(each.step); });
        } else if (point.isUndo) {
            const auto before = std::ranges::find(m_before, point.step, &Before::step);
            if (before == m_before.end())
                continue;
            m_description = before->description;
            if (before->line)
                m_figures.SetActiveFigure(before->line);
            m_isInterrupted = before->isInterrupted;
            SetSelectionMode(before->mode);
            m_again = before->again;
        }
    }
    for (const PointNews &point : news)
        followCode(point);
    m_hasBegunArc = false;
    // Whoever stored a point under the next name.
    if (m_points.PointExists(pointId()))
        m_nextPoint.SetNextPointIdText(pointId());
}

void TopoState::reset()
{
    m_description.clear();
    m_otherCodes = {};
    m_typed.clear();
    m_isCodeUsed = false;
    m_ways.clear();
    m_drawnLines.clear();
    m_isInterrupted = false;
    m_takenName.clear();
    m_left.reset();
    m_before.clear();
    SetSelectionMode(NoLineCommand);
}

QString TopoState::pointId() const { return m_nextPoint.GetNextPointIdString(); }

void TopoState::SetPointId(const QString &text)
{
    m_nextPoint.SetNextPointIdText(text);
    m_takenName = m_points.PointExists(text) ? text : QString();
    m_nameInstead = pointId();
    emit changed(); // also when the name stayed, and the field has to show it again
}

QString TopoState::refusalOf(const QString &name) const
{
    const auto failure = m_points.CheckPointName(name);
    return failure ? failure->text : CLoadStr(text::NextNameTaken).arg(name, pointId());
}

QString TopoState::shownDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescription) : m_description;
}

QString TopoState::GetDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescriptionCode) : m_description;
}

QString TopoState::codeFor(const PointOrigin &origin) const
{
    const bool isComputed = origin.role() == EnumSurveyRoleType::calculated;
    if (origin.purpose() != PointOrigin::Detail)
        return isComputed && isCodeFresh() ? m_description : m_otherCodes[origin.purpose()];
    const bool isInTypedLine = m_typed.joinWith(m_typed.code()).command != NoLineCommand;
    if (origin.isTyped() && (isInTypedLine || m_isCodeUsed || m_mode != NoLineCommand))
        return m_typed.code();
    return m_mode == NoLineCommand || origin.joinsLine() ? m_description : QString();
}

Pnt TopoState::nextPoint(const PntXYZ &place, const PointOrigin &origin) const
{
    Pnt point(place);
    point.name = pointId();
    point.code = codeFor(origin);
    return point;
}

LineJoin TopoState::enterPoint(const QString &code, const PointOrigin &origin, const std::optional<LineJoin> &chosen)
{
    const bool isAgain = chosen && chosen->isAgain();
    measureAgain(isAgain ? chosen->figure : 0);
    if (origin.isTyped()) {
        m_left.reset();
        m_leavesInterrupted = false;
        const LineJoin join = chosen.value_or(m_typed.joinWith(code));
        // A tree beside a typed kerb is no code for measuring: the next typed point may be a kerb again.
        const bool isBesideLine = !m_typed.toRemember().isEmpty();
        if (join.command == NoLineCommand && m_mode == NoLineCommand && !isBesideLine)
            takeCode(code);
        return join;
    }
    const bool isDetail = origin.purpose() == PointOrigin::Detail;
    if (!isDetail)
        m_otherCodes[origin.purpose()] = code;
    const auto used = qScopeGuard([&] { m_isCodeUsed |= isDetail; });
    const figure_rec *drawn = m_figures.activeFigure();
    if (isDetail)
        m_bringsCode = code != m_description;
    if (chosen && !isAgain && isDetail)
        sayWayOf(code, *chosen);
    const LineJoin join = chosen.value_or(joinWith(code));
    const bool isBesideLine = join.command == NoLineCommand && (chosen || drawn);
    const bool isAside = isBesideLine || !(chosen || origin.joinsLine());
    m_left.reset();
    m_leavesInterrupted = isDetail && origin.joinsLine() && !isAgain;
    if (isAside) {
        // The code of a line stays for the next point, that of another tree beside it does not.
        const bool isBesideAnother = isPassedBy() && joinWith(code).command == NoLineCommand;
        const bool isInterrupted = isAgain && interruptedLine(); // and goes on with the next point of its code
        if (isDetail && !isInterrupted && (m_mode == NoLineCommand || isBesideAnother)) {
            const auto before = isAgain ? std::optional(codeBeforeCorners()) : std::nullopt;
            if (before && m_mode == NoLineCommand && !isSameCode(*before, code)) // as if it had been chosen
                m_mode = modeOfCode(code);
            takeCode(code);
            m_codeBeforeCorners = before;
        }
        return {};
    }
    if (join.figure != idOf(drawn)) {
        m_left = {0, m_description, m_mode, idOf(drawn), m_isInterrupted};
        m_figures.SetActiveFigure(join.figure);
    }
    if (code != m_description)
        SetDescription(code);
    if (join.command != m_mode)
        SetSelectionMode(join.command);
    return {m_mode, idOf(m_figures.activeFigure())};
}

void TopoState::goOnFromTyped(const QString &point, const QString &code, const LineJoin &join)
{
    m_typed.goOnFrom(point, code, join);
    m_isCodeUsed = true;
    emit changed(); // the project remembers its line
}

void TopoState::SetDescription(const QString &code)
{
    m_isCodeUsed = false;
    takeCode(code);
    updateSelectionMode();
    emit changed();
}

QStringList TopoState::latestOf(const QStringList &points) const
{
    QStringList latest;
    const QSet<QString> wanted(points.begin(), points.end());
    for (FigureVertex end = currentVertex(); end && wanted.contains(end->point.name); end = end.previous())
        latest.prepend(end->point.name);
    return latest;
}

LineJoin TopoState::joinOfLatest(const QString &code) const
{
    const figure_rec *drawn = m_figures.activeFigure(), *own = openLineOf(code);
    LineJoin join
        = own && own->last() && drawn && drawn->code.isEmpty() ? LineJoin{modeOfLine(*own), own->id} : joinWith(code);
    const bool wasOnArc = !m_before.empty() && m_before.front().mode == DrawArcThrough;
    if (wasOnArc && own && join.figure == own->id && own->last() && !isArcKind(own->last()->kind))
        join.command = DrawArcThrough;
    return join;
}

/// Begins no line.
void TopoState::takeCode(const QString &code)
{
    const bool isNone = code.trimmed().isEmpty() || code == CLoadStr(text::NoDescription)
        || code == CLoadStr(text::NoDescriptionCode);
    if (isOfOtherLine(code))
        sayWay(code, wayOf(code)); // which may follow from the code before
    m_description = isNone ? QString() : code;
    m_codeBeforeCorners.reset();
    emit changed();
}

void TopoState::chooseCode(const QString &code)
{
    const LineJoin join = joinWith(code);
    // Whether one that was left goes on is asked with its next point.
    const bool goesOver
        = join.command != NoLineCommand && join.figure != idOf(m_figures.activeFigure()) && !isLeft(join.figure);
    if (goesOver)
        m_figures.SetActiveFigure(join.figure);
    SetDescription(code);
    if (goesOver || m_mode == NoLineCommand)
        SetSelectionMode(join.command);
}

const FEATURE_CONTROL &TopoState::GetCurrentFeatureCode() const { return m_codes.featureOf(m_description); }

bool TopoState::IsLineCode() const { return GetCurrentFeatureCode().isConnected(); }

QString TopoState::figureText(const LineJoin &join) const
{
    if (join.command == NoLineCommand)
        return CLoadStr(text::NoFigure);
    const figure_rec *line = m_figures.FindFigureById(join.figure);
    return line ? m_figures.GetFigureLabel(line) : CLoadStr(text::NewFigure);
}

static bool isUnfinished(const figure_rec *line) { return line && !line->status && !line->isClosed(); }
static bool canGoOn(const figure_rec *line) { return isUnfinished(line) && line->last(); }
static VertexId endOf(const figure_rec &line) { return line.last() ? line.last()->id : VertexId(); }

const figure_rec *TopoState::openLineOf(const QString &code) const
{
    const auto isOpen = [&](const DrawnLine &drawn) {
        const figure_rec *line = m_figures.FindFigureById(drawn.figure);
        return isUnfinished(line) && isSameCode(line->code, code);
    };
    if (code.isEmpty())
        return nullptr;
    const auto found = std::find_if(m_drawnLines.rbegin(), m_drawnLines.rend(), isOpen);
    if (found != m_drawnLines.rend())
        return m_figures.FindFigureById(found->figure);
    // Or one that was made beforehand and waits for its first point.
    const auto &lines = m_figures.figures();
    const auto waits = std::find_if(lines.rbegin(), lines.rend(),
        [&](const auto &line) { return line->vertices.empty() && !line->status && isSameCode(line->code, code); });
    return waits == lines.rend() ? nullptr : waits->get();
}

FigureVertex TopoState::currentVertex() const
{
    return m_mode == NoLineCommand ? FigureVertex() : CFigures::GetLastVertex(m_figures.activeFigure());
}

void TopoState::SelectFigure(const figure_rec *figure)
{
    m_description = figure ? figure->code : QString();
    m_figures.SetActiveFigure(figure ? figure->id : 0);
    updateSelectionMode();
    emit changed();
}

void TopoState::goOnWith(const figure_rec &figure)
{
    SelectFigure(&figure);
    SetSelectionMode(modeOfLine(figure));
}

const figure_rec *TopoState::interruptedLine() const
{
    const figure_rec *line = m_isInterrupted ? m_figures.FindFigureById(m_interrupted.figure) : nullptr;
    return line && line->last() && !line->status ? line : nullptr;
}

const figure_rec *TopoState::interruptedLineFor(const QString &code) const
{
    const figure_rec *line = interruptedLine();
    return !line || code.isEmpty() || isSameCode(line->code, code) ? line : openLineOf(code);
}

void TopoState::takeInterruptedLines(const QList<int> &figures, const QList<int> &typed)
{
    m_typed.takeUp(typed);
    m_drawnLines.clear();
    for (const int figure : figures)
        m_drawnLines.push_front({figure, {}, figures.front() == 0});
    m_isInterrupted = figures.value(0) != 0;
    m_interrupted = m_isInterrupted ? m_drawnLines.back() : DrawnLine();
    followDrawnLines();
    emit changed();
}

QList<int> TopoState::linesToRemember() const
{
    const figure_rec *latest = m_figures.activeFigure() ? m_figures.activeFigure() : interruptedLine();
    QList<int> lines{idOf(latest)};
    QSet<QString> codes;
    if (latest)
        codes << codeKey(latest->code);
    for (auto drawn = m_drawnLines.rbegin(); drawn != m_drawnLines.rend(); ++drawn) {
        const figure_rec *line = m_figures.FindFigureById(drawn->figure);
        if (canGoOn(line) && !line->code.isEmpty() && !codes.contains(codeKey(line->code))) {
            codes << codeKey(line->code);
            lines << line->id;
        }
    }
    return lines == QList{0} ? QList<int>() : lines;
}

bool TopoState::isLeft(int figure) const
{
    return std::ranges::any_of(
        m_drawnLines, [figure](const DrawnLine &line) { return line.figure == figure && line.isLeft; });
}

const figure_rec *TopoState::lineLeftForCorner(const QString &code) const
{
    const auto last
        = std::ranges::find_if(m_before, [this](const Before &before) { return m_points.canBeTakenBack(before.step); });
    const auto lines = last != m_before.end() && last->cornerAside && !code.isEmpty()
        ? m_figures.linesThrough(m_points.lastStored())
        : std::vector<const figure_rec *>();
    const figure_rec *open = openLineOf(code);
    // A short one was gone without the corner, and nothing tells any more that it had been drawn.
    for (const figure_rec *line : lines) {
        if (last->cornerAside == PointNews::Added && canGoOn(line) && isSameCode(line->code, code)
            && (!open || open->index < line->index))
            return line;
    }
    return !lines.empty() && open && isLeft(open->id) ? open : nullptr;
}

void TopoState::leaveLine(const figure_rec &figure)
{
    m_drawnLines.removeIf([&figure](const DrawnLine &line) { return line.figure == figure.id; });
}

FigureVertex TopoState::ContinueFigure(const figure_rec *figure)
{
    SelectFigure(figure);
    return currentVertex();
}

int TopoState::modeOfCode(const QString &code) const
{
    const FEATURE_CONTROL &feature = m_codes.featureOf(code);
    return !feature.isConnected() ? NoLineCommand : feature.lineFlag ? DrawSpline : DrawLine;
}

bool TopoState::isOfOtherLine(const QString &code) const
{
    const figure_rec *line = m_figures.activeFigure();
    return line && !line->code.isEmpty() && !isSameCode(line->code, code);
}

bool TopoState::isWayOpen(const QString &code) const
{
    return isOfOtherLine(code) && wayOf(code) == Unsaid && !openLineOf(code);
}

int TopoState::modeOfNewLine(const QString &code) const
{
    const int own = modeOfCode(code);
    return own == NoLineCommand ? m_mode : own;
}

bool TopoState::beginsOwnLine(const QString &code) const
{
    return isOfOtherLine(code) ? wayOf(code) != Through : !m_figures.activeFigure() && joinWith(code).figure;
}

bool TopoState::drawsLines(const QString &code) const
{
    const auto isSuchLine = [&](const auto &line) { return isSameCode(line->code, code) && line->vertices.size() > 1; };
    return modeOfCode(code) != NoLineCommand
        || (!code.isEmpty() && std::ranges::any_of(m_figures.figures(), isSuchLine));
}

/// The bars show that the next point joins no line, though one is being drawn.
bool TopoState::isPassedBy() const { return isOfOtherLine(m_description) && wayOf(m_description) == Past; }

TopoState::Way TopoState::wayOf(const QString &code) const
{
    if (const Way said = m_ways.value({m_figures.activeFigure()->code, code}, Unsaid))
        return said;
    // A tree beside the fence is none on the kerb either.
    const auto isPastAnother = [&](const auto &said) { return said.first.second == code && said.second == Past; };
    if (std::ranges::any_of(m_ways.asKeyValueRange(), isPastAnother))
        return Past;
    // Where no line button is lit, another code lights none, unless it begins lines by itself.
    if (code != m_description && !openLineOf(code) && isPassedBy())
        return modeOfCode(code) == NoLineCommand ? Past : OwnLine;
    return Unsaid;
}

void TopoState::sayWayOf(const QString &code, const LineJoin &join)
{
    if (isOfOtherLine(code))
        sayWay(code,
            join.command == NoLineCommand                       ? Past
                : join.figure == idOf(m_figures.activeFigure()) ? Through
                                                                : OwnLine);
}

void TopoState::sayWay(const QString &code, Way way) { m_ways[{m_figures.activeFigure()->code, code}] = way; }

LineJoin TopoState::joinWith(const QString &code) const
{
    const figure_rec *drawn = m_figures.activeFigure();
    if (!isOfOtherLine(code)) {
        const bool isNewCode = code != m_description && !code.isEmpty();
        if (const figure_rec *interrupted = isNewCode ? interruptedLineFor(code) : nullptr)
            return {modeOfLine(*interrupted), interrupted->id};
        const bool isChosen = m_mode != NoLineCommand && m_mode != modeOfCode(m_description);
        return {code == m_description || drawn || isChosen ? m_mode : modeOfCode(code), idOf(drawn)};
    }
    const Way way = wayOf(code);
    if (way == Past)
        return {};
    const figure_rec *own = way == Through ? nullptr : openLineOf(code);
    if (own && own->last()) {
        // An arc is switched on for the next point alone, whatever its code.
        const bool takesArc = m_mode == DrawArcThrough && !isArcKind(own->last()->kind);
        return {takesArc ? m_mode : modeOfLine(*own), own->id};
    }
    if (own)
        return {modeOfNewLine(code), own->id};
    return way == OwnLine ? LineJoin{modeOfNewLine(code)} : LineJoin{m_mode, drawn->id};
}

void TopoState::updateSelectionMode()
{
    if (!m_figures.activeFigure())
        SetSelectionMode(modeOfCode(m_description));
    else if (m_mode == NoLineCommand)
        SetSelectionMode(DrawLine);
}

void TopoState::ToggleSelectionMode(int mode)
{
    const bool isOn = mode == next().command;
    const figure_rec *interrupted = interruptedLineFor(m_description);
    m_isInterrupted = false;
    if (isOn)
        return SetSelectionMode(NoLineCommand);
    if (interrupted)
        goOnWith(*interrupted);
    else if (beginsOwnLine(m_description))
        beginLine();
    SetSelectionMode(mode == DrawArcThrough && !canDrawArc() ? int(DrawLine) : mode);
}

void TopoState::beginLine()
{
    const int mode = isOfOtherLine(m_description) ? modeOfNewLine(m_description) : m_mode;
    if (isOfOtherLine(m_description))
        sayWay(m_description, OwnLine);
    m_figures.SetActiveFigure(0);
    SetSelectionMode(mode);
}

void TopoState::keepLine(int figure)
{
    m_figures.SetActiveFigure(figure);
    if (isOfOtherLine(m_description))
        sayWay(m_description, Through);
    emit changed();
}

void TopoState::SetSelectionMode(int mode)
{
    const bool draws = mode == DrawLine || mode == DrawSpline || mode == DrawArcThrough;
    m_mode = draws ? mode : int(NoLineCommand);
    m_again = {};
    if (!draws && m_figures.activeFigure())
        for (DrawnLine &line : m_drawnLines)
            line.isLeft = line.end != VertexId(); // else it waits for its first point
    if (!draws)
        m_figures.leaveFigure();
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

void TopoState::followDrawnLines()
{
    const auto follow = [this](DrawnLine &line) {
        const figure_rec *same = m_figures.FindFigureById(line.figure);
        if (same && endOf(*same) == line.end)
            return;
        if (const FigureVertex end = m_figures.vertex(line.end))
            same = end.figure;
        line = same && same->last() ? DrawnLine{same->id, same->last()->id, line.isLeft} : DrawnLine();
    };
    follow(m_interrupted);
    std::ranges::for_each(m_drawnLines, follow);
    m_drawnLines.removeIf([](const DrawnLine &line) { return line.figure == 0; });
}

// A figure became active elsewhere, grew, or is gone.
void TopoState::followFigures()
{
    followDrawnLines();
    if (const figure_rec *drawn = m_figures.activeFigure()) {
        m_isInterrupted = false;
        m_codeBeforeCorners.reset();
        if (isLeft(drawn->id)) // those that were measured beside it go on, too
            for (DrawnLine &line : m_drawnLines)
                line.isLeft = false;
        leaveLine(*drawn);
        m_drawnLines.push_back({drawn->id, endOf(*drawn)});
        // What was said of points of this code before it had a line.
        m_ways.removeIf([&](const auto &said) {
            return drawn->last() && said.value() != OwnLine && isSameCode(said.key().second, drawn->code);
        });
    }
    m_hasBegunArc = m_mode == DrawArcThrough && !canDrawArc(); // the next point ends it
    if (m_figures.activeFigure() && (m_mode == NoLineCommand || m_hasBegunArc))
        SetSelectionMode(DrawLine);
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

QString TopoState::storedNotice(const QString &name) const
{
    const bool beginsArc = !canDrawArc() && currentVertex()->point.name == name;
    if (hasOtherName(name))
        return CLoadStr(text::StoredInstead).arg(m_takenName, name);
    return CLoadStr(beginsArc ? text::StoredOnArc : text::PointStoredNotice).arg(name);
}

bool TopoState::canDrawArc() const
{
    const FigureVertex last = currentVertex();
    return !last || !isArcKind(last->kind);
}
