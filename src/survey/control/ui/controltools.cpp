#include "survey/control/ui/controltools.h"

#include "instrument/instruments.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "project/perproject.h"
#include "project/ui/recomputednotice.h"
#include "shell/keymap.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/controlmode.h"
#include "survey/control/ui/measuredheightdlg.h"
#include "survey/control/ui/rawtoolbar.h"
#include "survey/control/ui/travdefinedlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "totalstation/ui/totalstationtools.h"

namespace {

class ControlTools : public MeasureModeGroup {
public:
    explicit ControlTools(CSetupManager &manager)
        : MeasureModeGroup(manager),
          m_manager(manager),
          m_closing(manager.bench().project, [] { return std::make_unique<TraverseClosing>(); })
    {
        add(MeasureMode::MultiSet, makeMultiSetTool(manager), {CLoadStr(text::SetsTitle), "arrow-repeat", isStation});
        add(MeasureMode::Resection, makeResectionTool(manager),
            {CLoadStr(text::ResectionTitle), "diagram-3", isStation});
        add(MeasureMode::OccupyRoom, makeOccupyRoomTool(manager), {CLoadStr(text::RoomTitle), "door-open", isStation});
        add(MeasureMode::ReferenceLine, makeReferenceLineTool(manager),
            {CLoadStr(text::RefLineTitle), "symmetry-vertical", isStation});
        bindKey(KeyId::MultipleSets, MeasureMode::MultiSet);
        bindKey(KeyId::Resection, MeasureMode::Resection);

        Workbench &bench = manager.bench();
        const auto showRawFile = [this] { CRawToolbar(m_manager).DoModal(); };
        const auto addComment = [&bench] { CRawToolbar::AddComment(bench); };
        bench.menu.bind(MenuId::RawFile, showRawFile);
        bench.keys.bindWhenIdle(KeyId::RawFileView, showRawFile);
        bench.menu.bind(MenuId::AddComment, addComment);
        bench.keys.bindWhenIdle(KeyId::AddComment, addComment);
        bench.pointContext.commands.push_back({.caption = text::DatabaseHeight,
            .icon = "arrow-down-up",
            .run = [this](const QStringList &names) { correctHeights(m_manager, names); },
            .page = 0});
        QObject::connect(&bench.points, &CSvPnts::pointsChanged, &m_listener,
            std::bind_front(&showUnmovedPoints, std::ref(bench.points)));
        bench.menu.bind(MenuId::Traverse, [this, &bench] { CTravDefineDlg(bench, *m_closing).DoModal(); });
    }

private:
    CSetupManager &m_manager;
    PerProject<TraverseClosing> m_closing;
    QObject m_listener;
};

} // namespace

void installControlTools(CSetupManager &manager) { manager.bench().subjects.make<ControlTools>(manager); }
