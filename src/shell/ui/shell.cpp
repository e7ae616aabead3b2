#include "shell/ui/shell.h"

#include "datamodel/parcels.h"
#include "datamodel/roads/alignment.h"
#include "job/jobstate.h"
#include "job/renamedpoint.h"
#include "mapview/ui/mapwidget.h"
#include "mapview/ui/menupopup.h"
#include "project/projectdesign.h"
#include "shell/ui/tools/toolbar.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_foundation.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QDir>

namespace {

std::optional<MapPick> pickOfPoint(const Object *object, const CSvPnts &points)
{
    const auto *point = dynamic_cast<const CgPoint *>(object);
    if (!point)
        return std::nullopt;
    MapPick pick;
    point->ToPnt(pick.point);
    if (points.FindPoint(point->getName()) != point) {
        pick.origin = MapPick::Design;
        pick.point.id = 0;
    }
    return pick;
}

std::optional<MapPick> pickOfFigure(FigureVertex vertex)
{
    if (!vertex)
        return std::nullopt;
    return MapPick{.kind = MapPick::Line,
        .path = Path::of(*vertex.figure),
        .segment = vertex.index,
        .figure = vertex.figure->id,
        .vertex = vertex->id};
}

std::optional<MapPick> pickOfDesign(const Object *object)
{
    if (const auto *alignment = dynamic_cast<const Alignment *>(object))
        return MapPick{.kind = MapPick::Alignment, .origin = MapPick::Design, .name = alignment->getName()};
    if (const auto *parcel = dynamic_cast<const Parcel *>(object))
        return MapPick{.kind = MapPick::Parcel, .origin = MapPick::Design, .name = parcel->getName()};
    return std::nullopt;
}

} // namespace

Shell::Shell(LiveSettings &settings, const DeviceFolders &folders)
    : m_folders(folders),
      m_keys(settings->shortcuts),
      m_mapHost(settings.values()),
      m_project(settings.values(), settings.file(), m_questions),
      m_coordSys(m_project, m_positions, m_questions, [&settings] { settings.save(); }),
      m_mapWidget(new MapWidget(m_map, &m_frame)),
      m_viewBar(new CViewControlDlg(m_view)),
      m_bench{.project = m_project,
          .points = m_project.points(),
          .job = m_project.job(),
          .units = m_project.job().units,
          .coding = m_coding,
          .coordSys = m_coordSys,
          .positions = m_positions,
          .dictionary = m_dictionary,
          .pointContext = m_pointContext,
          .model = m_model,
          .map = m_map,
          .mapHost = m_mapHost,
          .view = m_view,
          .viewBar = *m_viewBar,
          .frame = m_frame,
          .menu = m_menu,
          .keys = m_keys,
          .commands = m_commands,
          .settings = settings,
          .questions = m_questions,
          .folders = m_folders}
{
    connectProject();
    connectMap();
    readPicks();
    m_frame.setWindowTitle(CLoadStr(text::ProgramName));
    m_frame.shortcut = [this](int key) { return m_keys.HandleKey(key, m_frame.GetBarMode()); };
    connect(&m_frame, &CMainFrame::becameIdle, this, [this] { m_menu.becameIdle(); });
    m_menu.setClosing([this] { return m_frame.pages().isClosing(); });
    connect(&settings, &LiveSettings::notSaved, this,
        [](const QString &reason) { CPrompt(CLoadStr(text::ProgramName)).ShowMessage(reason); });
}

Shell::~Shell()
{
    m_frame.endTools();
    m_bench.subjects.clear(); // an instrument must be deleted before the project into which it measures
    m_project.OnCloseDocument();
}

void Shell::connectProject()
{
    m_surveyContext.withHelp = std::bind_front(&DialogQuestions::withHelp, &m_questions);
    m_bench.units.SetContext(&m_surveyContext);
    m_project.saveProgram = [this] { m_bench.settings.write(); };
    m_project.design().setScene(&m_model.scene());
    m_project.setDictionary(&m_dictionary);
    if (const auto failure = m_positions.SetMappingFolder(QDir(m_folders.data).filePath("mapping")))
        m_bench.startNotices << failure->text;
    connect(&m_project, &CQuillmarkDoc::opened, this, &Shell::showProject);
    connect(&m_project, &CQuillmarkDoc::closing, &m_frame, &CMainFrame::endTools);
}

void Shell::connectMap()
{
    m_mapHost.setDocument(&m_project.design());
    m_mapHost.setJob(&m_project.job());
    m_mapHost.isSouthOriented = [this] { return m_coordSys.isSouthOriented(); };
    m_mapHost.choose = [this](const QStringList &titleAndEntries, const QPointF &at) {
        const QPoint place = m_mapWidget->mapToGlobal(at.toPoint());
        CMenuPopup menu;
        menu.BuildMenu(titleAndEntries, true);
        return menu.Track(place.x(), place.y(), &m_frame);
    };
    m_frame.setMap(m_mapWidget, &m_view);
    m_frame.setViewBar(m_viewBar);
    m_surveyContext.axesPointSouth = [this] { return m_coordSys.isSouthOriented(); };
    m_coordSys.mapRotationChanged = [this] { m_map.RefreshViewRotation(); };
    connect(&m_bench.points, &CSvPnts::pointsChanged, this, &Shell::followRenamed);
    connect(&m_bench.points, &CSvPnts::pointsChanged, this, &Shell::showStored);
    connect(&m_coding.figures(), &CFigures::figuresChanged, &m_map, &NDCView::UpdateSafe);
    connect(&m_bench.settings, &LiveSettings::changed, &m_map, &NDCView::UpdateSafe);
}

void Shell::followRenamed(const std::vector<PointEvent> &events)
{
    eachRenamed(events, [this](const QString &oldName, const QString &newName) {
        for (PointField *field : m_frame.findChildren<PointField *>())
            field->pointRenamed(oldName, newName);
    });
}

/// Brings a newly stored point into view, since the notice "Point 101 stored" would make no sense over an empty map.
void Shell::showStored(const std::vector<PointEvent> &events)
{
    const bool isOneStored = events.size() == 1 && events.front().kind == PointEvent::Added && !events.front().isUndo;
    if (const auto point = isOneStored ? m_bench.points.pointRecord(events.front().name) : std::nullopt)
        m_map.BringIntoView(*point);
    m_map.UpdateSafe();
}

void Shell::readPicks()
{
    m_frame.addPickReader([this](Object *object, scene::Key) { return pickOfPoint(object, m_bench.points); });
    m_frame.addPickReader([](Object *object, scene::Key) { return pickOfDesign(object); });
    m_frame.addPickReader([this](Object *object, scene::Key key) {
        return object ? std::nullopt : pickOfFigure(m_coding.figures().FindVertexBySegmentKey(key));
    });
    m_frame.offersPlaces
        = [this] { return m_bench.settings->display.mapToolbar && m_commands.isBound(MapCommand::OpenPlace); };
    connect(&m_frame, &CMainFrame::tapped, this, &Shell::openTapped);
}

void Shell::openTapped(const MapPick &pick)
{
    static const std::map<MapPick::Kind, MapCommand> commands{{MapPick::Point, MapCommand::OpenPoint},
        {MapPick::Line, MapCommand::OpenLine}, {MapPick::Alignment, MapCommand::OpenAlignment},
        {MapPick::Parcel, MapCommand::OpenParcel}, {MapPick::Place, MapCommand::OpenPlace}};
    // The bars that open after a tap make room for the next tap. All other tools keep the map to themselves.
    const int mode = m_frame.GetBarMode();
    const bool isFree = isIdleMode(mode) || mode == PointToolMode || mode == LineCommandMode || mode == MapToolbarMode
        || mode == ParcelMode;
    if (isFree && !m_frame.pages().top() && commands.contains(pick.kind))
        m_commands.run(commands.at(pick.kind), pick);
}

void Shell::showProject()
{
    const QString name = m_project.place().name;
    m_frame.setWindowTitle(name + " - " + CLoadStr(text::ProgramName));
    m_menu.setProjectName(name);
    m_frame.situation().isProjectOpen = true;
    m_frame.RecalcBars();
    m_map.ResetTrack();
    m_map.SetTitle(name);
    m_map.SetCamera({}); // an empty project would keep the scale of the last one
    m_view.ZoomExtents();
    m_map.ClearCameraHistory(); // the earlier views belong to another project
}
