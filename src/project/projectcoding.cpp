#include "project/projectcoding.h"

#include "drawing/ndcmodel.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/pointstore.h"
#include "project/projectdesign.h"
#include "text_notes.h"

#include <QTimer>

#include <tuple>

ProjectCoding::ProjectCoding(CQuillmarkDoc &project, NDCModel &model, JobQuestions &questions)
    : m_project(project),
      m_model(model),
      m_questions(questions),
      m_codes(model),
      m_figures(project.points(), project.job(), m_codes, model, questions),
      m_attributes(project.points(), questions),
      m_topo(project.points(), project.nextPointId(), m_codes, m_figures),
      m_stakingList(project.points(), project.job(), questions)
{
    m_codes.units = &project.job().units;
    m_project.addPart(this);
    m_project.setPointRules(&m_codes);
    m_project.points().setListener(this);
    connect(&m_project, &CQuillmarkDoc::opened, &m_figures, &CFigures::finishOpening);
    connect(&m_project, &CQuillmarkDoc::opened, &m_attributes, &CFeatureDB::finishOpening);
    connect(&m_project, &CQuillmarkDoc::opened, this, &ProjectCoding::removeFormerCodes);
    connect(&m_project, &CQuillmarkDoc::opened, this, &ProjectCoding::restoreLine);
    connect(&m_project, &CQuillmarkDoc::closing, this, [this] {
        rememberLine();
        m_isLineKnown = false;
    });
    // Queued, since one action may change several parts of the state.
    connect(&m_topo, &TopoState::changed, this, &ProjectCoding::rememberLine, Qt::QueuedConnection);
    // Delayed, since many codes may come at once, as in an import.
    connect(&m_codes, &CEdFcfDoc::codesChanged, this, [this] {
        if (!std::exchange(m_isRestylePending, true))
            QTimer::singleShot(0, this, &ProjectCoding::restyle);
    });
}

ProjectCoding::~ProjectCoding()
{
    m_project.OnCloseDocument();
    m_project.removePart(this);
    m_project.setPointRules(nullptr);
    m_project.points().setListener(nullptr);
}

std::optional<Failure> ProjectCoding::store(PointToStore point, const PointEntry::Records &writeRecords)
{
    CSvPnts &points = m_project.points();
    const QString name = point.record.name = point.record.name.trimmed();
    setTypedCode(point.record, QString(point.record.code));
    const QString code = CCgPointDBQM::isNoDescription(point.record.code) ? QString() : point.record.code;
    LineJoin join = m_topo.enterPoint(code, point.origin, point.line);
    const figure_rec *line = m_figures.FindFigureById(join.figure);
    if (line && line->hasPoint(name)) // the point was measured again
        join.command = NoLineCommand;
    point.line = join;
    if (drawsCurve(join.command) && !(point.chosen && point.chosen->geometry)) {
        point.chosen = point.chosen.value_or(PointAttributes::of(point.origin));
        point.chosen->geometry = EnumPointGeometryType::curve;
    }
    m_attributes.PrepareAttributes(name);
    RawRecords records = points.raw().records();
    if (writeRecords)
        writeRecords(records, point.record);
    const auto failure = points.AddOrReplacePoint(point, records);
    if (failure)
        return failure;
    if (join.command == DrawArcThrough)
        m_topo.SetSelectionMode(DrawLine); // the next point ends the arc, even if this one is the first of its line
    if (const auto lost = points.takeNewVoiceNote(name))
        m_questions.tell(CLoadStr(text::VoiceTitle), lost->text);
    m_project.nextPointId().SetNextPointIdText(name);
    return std::nullopt;
}

QString ProjectCoding::warningOfDeletion(const QStringList &points) const
{
    QStringList warnings{m_figures.warningOfDeletion(points), m_attributes.warningOfDeletion(points)};
    warnings.removeAll(QString());
    return warnings.join(QStringLiteral("\n\n"));
}

// While a project opens, points may come back from the raw data file. They are not new, so their attributes stay.
std::optional<Failure> ProjectCoding::follow(const std::vector<PointEvent> &events)
{
    if (auto failure = m_project.isOpen() ? m_attributes.follow(events) : std::nullopt)
        return failure;
    const auto failure = m_figures.follow(events);
    if (failure)
        m_attributes.undo();
    return failure;
}

void ProjectCoding::undo()
{
    m_figures.undo();
    m_attributes.undo();
}

void ProjectCoding::takeSettings()
{
    const ProgramSettings &settings = m_project.programSettings();
    m_codes.fadeStakedOut = settings.staking.fadeStakedOut;
    m_codes.showStakedStoredPoints = settings.staking.showStakedStoredPoints;
    m_codes.codeBeforeName = settings.program.prefixCode;
    m_codes.isWhiteMap = settings.display.mapColour != ProgramSettings::Display::BlackMap;
    m_model.SetViewResolution(settings.display.viewResolution);
}

void ProjectCoding::ApplySettings()
{
    takeSettings();
    m_codes.ApplyMapColours();
    restyle();
}

void ProjectCoding::restyle()
{
    m_isRestylePending = false;
    if (!m_project.isOpen())
        return;
    Progress::Part work(m_project.rawFile().progress());
    work.expect(std::size_t(m_project.points().GetCount()));
    const NDCUpdateLock lock(m_model.redrawSwitch());
    m_project.points().collection()->ApplyFeatureStyles();
    m_figures.RedrawAll();
}

void ProjectCoding::removeFormerCodes()
{
    if (m_project.formerCodes().isEmpty())
        return;
    QSet<QString> used;
    for (const CgPoint *point : m_project.points().collection()->points())
        used.insert(codeKey(point->getCode()));
    for (const auto &figure : m_figures.figures())
        used.insert(codeKey(figure->code));
    if (const auto failure = m_codes.automap().removeUnused(m_project.formerCodes(), used))
        m_questions.tell(m_project.place().name, failure->text);
}

/// Restores the line that was being drawn, even if the last session ended by a power cut.
void ProjectCoding::restoreLine()
{
    const ProjectSettings &last = m_project.settings();
    m_topo.restoreState(last.nextCode, last.lineButton, last.activeLine);
    m_isLineKnown = true;
}

void ProjectCoding::rememberLine()
{
    if (!m_isLineKnown)
        return;
    ProjectSettings &settings = m_project.settings();
    const figure_rec *line = m_figures.activeFigure();
    const auto last = std::tie(settings.nextCode, settings.lineButton, settings.activeLine);
    const std::tuple now(m_topo.code(), m_topo.selectionMode(), line ? line->id : 0);
    if (last == now)
        return;
    std::tie(settings.nextCode, settings.lineButton, settings.activeLine) = now;
    m_project.SaveProjectIni();
}

std::optional<Failure> ProjectCoding::prepare(CQuillmarkDoc &project)
{
    takeSettings();
    m_model.ClearMarkers(-1);
    m_model.ClearConstructionLines(0);
    m_model.DeleteSketch(QStringLiteral("*"));
    project.design().BuildSegmentTree(m_model.ModelKey(), m_model.StyleKey({QStringLiteral("mapfont")}));
    auto failure = m_codes.OnOpenDocument(project.MakeProjectPath(QStringLiteral("_automap.csv")));
    m_isRestylePending = false;
    return failure;
}

std::optional<Failure> ProjectCoding::open(CQuillmarkDoc &project)
{
    m_attributes.Load(project.settings().featureLibrary, project.place().folder, project.place().name);
    project.design().alignments().Rebuild(m_model);
    FiguresCollectionQM &drawn = project.design().figures();
    drawn.pointSetName = project.place().name;
    drawn.beforeWriting = [this] { m_figures.matchPointGeometry(); };
    drawn.writeArcPoints = [this](FStream &out) { m_figures.WriteArcPoints(out); };
    drawn.writeFigures = [this](FStream &out) {
        for (const auto &figure : m_figures.figures())
            m_figures.WriteChainElement(out, *figure);
    };
    return m_figures.Open(project.MakeProjectPath(QStringLiteral("_figures.dbf")), drawn.segmentKey());
}

void ProjectCoding::close()
{
    m_attributes.close();
    m_figures.close();
    m_codes.close();
}
