#include "shell/ui/templates/templatebars.h"

#include "drawing/ndcmodel.h"
#include "project/projectcoding.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/tools/toolresults.h"
#include "text_coding_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitmetres.h"

namespace {

constexpr int red = 1, green = 3; // numbers of colours in the map's palette
constexpr double targetMarkerSize = 4;
constexpr int maxReportedLines = 20;
constexpr std::pair<int, PickMode> pickModes[]
    = {{text::TemplateAllInWindow, PickMode::AllInWindow}, {text::TemplatePointsInWindow, PickMode::PointsInWindow},
        {text::TemplatePointOrLine, PickMode::PointsAndLines}, {text::TemplateOnePoint, PickMode::Points}};

bool chooseFile(CFileBrowse &browser, Workbench &bench, int title, int options)
{
    browser.SetTitle(CLoadStr(title));
    browser.SetOptions(options);
    browser.SetPattern(QStringLiteral("*.tpl"));
    browser.SetExchangeFolder(bench.project.place().folder);
    return browser.DoModal() == CXGDialog::Ok;
}

QString contentsText(const CTemplateFile &contents)
{
    return CLoadStr(text::TemplateContents).arg(contents.points().size()).arg(contents.figures().size());
}

} // namespace

void installTemplateTools(Workbench &bench)
{
    bench.menu.bindWithFollowUp(MenuId::ImportTemplate, [&bench] {
        return ToolBar::of<CTemplateOpenToolbar>(bench).Activate() ? MenuFollowUp::ClosesForToolOfPage
                                                                   : MenuFollowUp::StaysOnPage;
    });
    bench.menu.bind(MenuId::ExportTemplate, [&bench] { ToolBar::of<CTemplateSaveToolbar>(bench).Activate(); });
}

// Saving

CTemplateSaveToolbar::CTemplateSaveToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    QStringList ways;
    for (const auto &[caption, mode] : pickModes)
        ways << CLoadStr(caption);
    addOutcome();
    m_pickMode = addChoice(CLoadStr(text::TemplateSelectBy), ways);
    addStoreButton(CLoadStr(text::TemplateSave), QStringLiteral("save"));
    m_clear = addButton(CLoadStr(text::TemplateClear), QStringLiteral("eraser"), FirstOwnCommand);
    addDoneButton(CLoadStr(text::Cancel));
    connect(m_pickMode, &QComboBox::currentIndexChanged, this, &CTemplateSaveToolbar::askMap);
}

void CTemplateSaveToolbar::Activate()
{
    clearSelection();
    open();
}

void CTemplateSaveToolbar::clearSelection()
{
    m_points.clear();
    m_figures.clear();
}

void CTemplateSaveToolbar::run(int) { clearSelection(); }

void CTemplateSaveToolbar::askMap()
{
    const PickMode mode = pickModes[m_pickMode->currentIndex()].second;
    m_bench.frame.pick(mode, CLoadStr(text::TemplateSelectHint), [this, mode](const MapPick &pick) {
        take(pick);
        if (mode < PickMode::PointsInWindow || pick.kind == MapPick::BatchEnds)
            refresh();
        return true;
    });
}

void CTemplateSaveToolbar::take(const MapPick &pick)
{
    if (pick.origin != MapPick::Project)
        return;
    if (pick.kind == MapPick::Point)
        m_points << pick.point.name;
    if (pick.kind != MapPick::Line || m_figures.contains(pick.figure))
        return;
    m_figures << pick.figure;
    for (const PathVertex &vertex : pick.path.vertices)
        m_points << vertex.point.name;
}

ToolBar::Outcome CTemplateSaveToolbar::recompute(scene::Key sketch)
{
    const CFigures &figures = m_bench.coding.figures();
    const auto addPoint = [this](const QString &name) {
        if (const auto point = m_bench.points.pointRecord(name); point && !m_template.FindPlacedPoint(name))
            m_template.AddPoint(*point);
    };
    m_template.Clear();
    std::ranges::for_each(m_points, addPoint);
    for (const int id : std::as_const(m_figures)) {
        if (const figure_rec *figure = figures.FindFigureById(id)) {
            for (const PathVertex &vertex : figure->vertices)
                addPoint(vertex.point.name); // the figure may have new points since it was selected
            m_template.AddFigure(Path::of(*figure));
        }
    }
    m_template.DrawMarkers(m_bench.model, figures, sketch, red);
    m_clear->setEnabled(!m_template.points().empty());
    return {.text = contentsText(m_template), .canStore = !m_template.points().empty()};
}

void CTemplateSaveToolbar::store()
{
    CFileBrowse browser;
    if (!chooseFile(browser, m_bench, text::TemplateSaveTitle, CFileBrowse::Save | CFileBrowse::MayReplace))
        return;
    if (const auto failure = m_template.Write(browser.GetPathName(), unitMetres(m_bench.units)))
        return CPrompt(CLoadStr(text::TemplateSaveTitle)).ShowMessage(failure->text);
    browser.ShowFileWritten();
    end();
}

// Placing

CTemplateOpenToolbar::CTemplateOpenToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    addOutcome();
    m_target = addField<PointField>(CLoadStr(text::TemplateTarget));
    m_rotation = addField<AngleField>(CLoadStr(text::TemplateRotation));
    m_next = addStoreButton(CLoadStr(text::TemplateNext));
    addDoneButton(CLoadStr(text::Cancel));
    m_rotation->setValue(0);
}

bool CTemplateOpenToolbar::Activate()
{
    if (!readTemplate())
        return false;
    m_target->clear();
    enter(ChooseTarget);
    open();
    m_target->setFocus();
    return true;
}

bool CTemplateOpenToolbar::readTemplate()
{
    CFileBrowse browser;
    if (!chooseFile(browser, m_bench, text::TemplateOpenTitle, CFileBrowse::Open))
        return false;
    const QString title = CLoadStr(text::TemplateOpenTitle);
    QList<int> unread;
    if (const auto failure = m_template.Read(browser.GetPathName(), unread, unitMetres(m_bench.units))) {
        CPrompt(title).ShowMessage(failure->text);
        return false;
    }
    QStringList numbers;
    for (const int line : unread.mid(0, maxReportedLines))
        numbers << QString::number(line);
    if (unread.size() > maxReportedLines)
        numbers << QStringLiteral("…");
    if (!numbers.isEmpty())
        CPrompt(title).ShowMessage(
            CLoadStr(text::TemplateLinesUnread).arg(browser.GetChosenName(), numbers.join(QStringLiteral(", "))));
    return true;
}

void CTemplateOpenToolbar::enter(Step step)
{
    m_step = step;
    m_target->setEnabled(step == ChooseTarget);
    m_next->setText(CLoadStr(step == ChooseTarget ? text::TemplateNext : text::TemplateStore));
}

void CTemplateOpenToolbar::askMap()
{
    const bool wantsTarget = m_step == ChooseTarget;
    const QString hint = CLoadStr(wantsTarget ? text::TemplateTargetHint : text::TemplateReferenceHint);
    m_bench.frame.pick(wantsTarget ? PickMode::Points : PickMode::Places, hint, [=, this](const MapPick &pick) {
        if (wantsTarget)
            m_target->setText(projectPointOf(m_bench, pick, CLoadStr(text::TemplateTarget)).value_or(m_target->text()));
        else if (m_template.SetReferenceByKey(pick.key))
            refresh();
        return true;
    });
}

ToolBar::Outcome CTemplateOpenToolbar::recompute(scene::Key sketch)
{
    const auto target = m_target->point();
    const auto rotation = m_rotation->isBlank() ? std::optional(0.0) : m_rotation->value();
    if (!rotation)
        return {.text = CLoadStr(text::TemplateRotationUnread)};
    if (!target)
        return {.text = contentsText(m_template)};
    m_template.Place(*target, *rotation);
    m_template.DrawMarkers(m_bench.model, m_bench.coding.figures(), sketch, green);
    // While the target is chosen, the template must not hide the project's points from a tap.
    m_bench.model.SetTemplateSelectability(sketch, m_step == ChooseReference, false);
    m_bench.model.InsertSketchMarker(sketch, *target, red, QStringLiteral("(*)"), targetMarkerSize);
    const Pnt *reference = m_template.GetReferencePoint();
    return {.text
        = reference ? CLoadStr(text::TemplateReference).arg(reference->name, target->name) : contentsText(m_template),
        .canStore = true};
}

void CTemplateOpenToolbar::store()
{
    if (m_step == ChooseTarget) {
        enter(ChooseReference);
        refresh();
        return askMap();
    }
    ProjectCoding &coding = m_bench.coding;
    if (const auto failure = m_template.StoreToJob(
            *m_target->point(), m_rotation->points(), m_bench.points, coding.figures(), coding.topo()))
        return CPrompt(CLoadStr(text::TemplateOpenTitle)).ShowMessage(failure->text);
    m_bench.menu.SetSuppressReturn(true); // so that the stored points can be seen on the map
    end();
    PassingNotice::showText(CLoadStr(text::TemplateStored));
}
