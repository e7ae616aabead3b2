#include "survey/surfaces/ui/surfacetools.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/perproject.h"
#include "project/projectcoordsys.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacemgrdlg.h"
#include "survey/surfaces/ui/surfacesettingdlg.h"
#include "survey/surfaces/ui/surfacevolumedlg.h"
#include "text_answers.h"
#include "text_survey_surfaces.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

std::unique_ptr<ProjectSurfaces> makeSurfaces(Workbench &bench)
{
    auto surfaces = std::make_unique<ProjectSurfaces>(bench.project, bench.coding, bench.model, bench.questions);
    surfaces->scaleAt = std::bind_front(&ProjectCoordSys::scaleAt, &bench.coordSys);
    surfaces->setProgress([&bench] {
        const auto window = std::make_shared<DelayedProgress>(
            CLoadStr(text::SurfacesTitle), CLoadStr(text::SurfaceWorking), 100, &bench.frame, bench.points.GetCount());
        return [window](int percent) { return (*window)(percent); };
    });
    QObject::connect(surfaces.get(), &ProjectSurfaces::changed, &bench.frame, [&bench] { bench.map.UpdateSafe(); });
    QObject::connect(surfaces.get(), &ProjectSurfaces::noticed, &bench.frame,
        [](const QString &text) { PassingNotice::showText(text, PassingNotice::Caution); });
    return surfaces;
}

/// Asks whether the points that were selected in the list belong to surfaces.
void chooseSurfaceUse(Workbench &bench, const QStringList &names)
{
    CPrompt box(CLoadStr(text::SurfaceUseCommand));
    box.SetOkButton(CLoadStr(text::SurfaceUseNever));
    box.SetExtraButton(CLoadStr(text::SurfaceUseByCode));
    box.SetCancelButton(CLoadStr(text::AnswerCancel));
    const int answer = box.PromptWithExtraButton(CLoadStr(text::SurfaceUseQuestion).arg(namedPoints(names)));
    if (answer == CXGDialog::Cancel)
        return;
    const int use
        = answer == CXGDialog::Ok ? EnumDTMAttributeType::donotinclude : EnumDTMAttributeType::determinebyfeature;
    if (const auto failure = bench.points.EditPoints(names, [use](CgPointQM &point) { point.setDTMAttribute(use); }))
        CPrompt(CLoadStr(text::SurfaceUseCommand)).ShowMessage(failure->text);
}

struct SurfaceSubject {
    explicit SurfaceSubject(Workbench &bench) : surfaces(bench.project, [&bench] { return makeSurfaces(bench); }) { }
    PerProject<ProjectSurfaces> surfaces;
};

} // namespace

ProjectSurfaces *surfacesOf(Workbench &bench)
{
    const auto *subject = bench.subjects.find<SurfaceSubject>();
    return subject ? subject->surfaces.get() : nullptr;
}

void ShowSurfaceManager(Workbench &bench)
{
    if (ProjectSurfaces *surfaces = surfacesOf(bench))
        CSurfaceMgrDlg(bench, *surfaces).DoModal();
}

bool chooseSurface(Workbench &bench)
{
    ProjectSurfaces *surfaces = surfacesOf(bench);
    return surfaces && CSurfaceSelectDlg(bench, *surfaces).DoModal() == CXGDialog::Ok;
}

void installSurfaceTools(Workbench &bench)
{
    bench.subjects.make<SurfaceSubject>(bench);
    bench.menu.bind(MenuId::Surfaces, [&bench] { ShowSurfaceManager(bench); });
    bench.menu.bind(MenuId::Volume, [&bench] {
        ProjectSurfaces *surfaces = surfacesOf(bench);
        if (surfaces && !surfaces->names().isEmpty())
            CSurfaceVolumeDlg(bench, *surfaces).DoModal();
        else
            ShowSurfaceManager(bench); // to switch on a surface first
    });
    bench.pointContext.commands.push_back({.caption = text::SurfaceUseCommand,
        .icon = "triangle",
        .run = std::bind_front(chooseSurfaceUse, std::ref(bench))});
    bench.viewBar.offer(CViewControlDlg::Surfaces);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &bench.frame, [&bench](int command) {
        if (command == CViewControlDlg::Surfaces)
            ShowSurfaceManager(bench);
    });
}
