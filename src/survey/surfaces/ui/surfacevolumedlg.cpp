#include "survey/surfaces/ui/surfacevolumedlg.h"

#include "drawing/ndcmodel.h"
#include "foundation/text.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacemgrdlg.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_survey_surfaces.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"

#include <QLabel>
#include <QPointer>

void showSurfaceText(const QString &title, const QString &text, const QString &helpPage, const QList<int> &figures)
{
    ResultSheet sheet = ResultSheet::ofReport(text);
    for (const int wording : figures)
        sheet.enlarge(CLoadStr(wording));
    ResultPage page(title, sheet);
    page.SetHelpPage(helpPage);
    page.DoModal();
}

static QString boundaryText(const Path &boundary)
{
    const auto corners = boundary.pointCount();
    return corners > 0 ? CLoadStr(text::VolumeBoundaryIs).arg(corners) : CLoadStr(text::VolumeNoBoundaryYet);
}

CSurfaceVolumeDlg::CSurfaceVolumeDlg(Workbench &bench, ProjectSurfaces &surfaces)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_surfaces(surfaces),
      m_question(surfaces.lastVolume())
{
    SetTitle(CLoadStr(text::VolumeTitle));
    SetHelpPage(QStringLiteral("Volume_Calculation.htm"));
    SetOkButton(CLoadStr(text::VolumeCompute), QStringLiteral("calculator"));
    SetDoneButton();
    const QStringList names = surfaces.names();

    m_top = form()->addCombo(CLoadStr(text::VolumeTopLabel));
    m_base = form()->addCombo(CLoadStr(text::VolumeBaseLabel));
    m_base->AddItem(CLoadStr(text::VolumeBaseElevation), ToElevation);
    m_base->AddItem(CLoadStr(text::VolumeBaseFoot), ToFoot);
    if (names.size() > 1)
        m_base->AddItem(CLoadStr(text::VolumeBaseSurface), ToSurface);
    const bool isToSurface = !m_question.second.isEmpty() && names.size() > 1;
    m_base->SelectData(m_question.isToFoot ? ToFoot : isToSurface ? ToSurface : ToElevation);
    m_second = form()->addCombo(CLoadStr(text::VolumeSecondLabel));
    m_secondNote = form()->addNote(CLoadStr(text::VolumeSecondNote));
    m_elevation = addField<DistanceField>(
        *form(), CLoadStr(text::VolumeElevationLabel), bench.units, int(CEditEx::FromCalculator));
    m_footNote = form()->addNote(CLoadStr(text::VolumeFootNote));
    m_isBounded = form()->addSwitch(CLoadStr(text::VolumeWithinBoundary), m_question.isBounded);
    m_define = form()->addButtons({{CLoadStr(text::VolumeDefineArea), QStringLiteral("pentagon")}}).first();
    m_boundaryNote = form()->addNote({});

    const QString top = names.contains(m_question.top) ? m_question.top : surfaces.selected();
    CSurfaceMgrDlg::FillSurfaceCombo(*m_top, names, top);
    m_elevation->setValue(m_question.elevation);
    for (const CComboEx *combo : {m_top, m_base})
        connect(combo, &QComboBox::currentIndexChanged, this, &CSurfaceVolumeDlg::updateControls);
    connect(m_isBounded, &SwitchBtn::toggled, this, &CSurfaceVolumeDlg::updateControls);
    connect(m_define, &CBtn::clicked, this, &CSurfaceVolumeDlg::defineArea);
    updateControls();
}

CSurfaceVolumeDlg::Base CSurfaceVolumeDlg::base() const { return Base(m_base->GetSelectedData()); }

void CSurfaceVolumeDlg::updateControls()
{
    QStringList others = m_surfaces.names();
    others.removeAll(m_top->currentText());
    CSurfaceMgrDlg::FillSurfaceCombo(
        *m_second, others, m_second->count() > 0 ? m_second->currentText() : m_question.second);
    form()->setShown(m_second, base() == ToSurface);
    form()->setShown(m_secondNote, base() == ToSurface);
    form()->setShown(m_elevation, base() == ToElevation);
    setFirstField(base() == ToElevation ? m_elevation : nullptr);
    form()->setShown(m_footNote, base() == ToFoot);
    form()->setShown(m_isBounded, base() != ToFoot);
    const bool isBounded = m_isBounded->isChecked() || base() == ToFoot;
    m_define->setEnabled(isBounded);
    m_boundaryNote->setText(boundaryText(m_question.boundary));
    form()->setShown(m_boundaryNote, isBounded);
    setPrimaryButton(isBounded && m_question.boundary.isEmpty() ? m_define : okButton());
}

void CSurfaceVolumeDlg::defineArea()
{
    ToolBar::of<CSurfaceToolbar>(m_bench).start(m_question.boundary, [self = QPointer(this)](const Path &boundary) {
        if (self) {
            self->m_question.boundary = boundary;
            self->updateControls();
        }
    });
}

VolumeQuestion CSurfaceVolumeDlg::asked() const
{
    return {.top = m_top->currentText(),
        .second = base() == ToSurface ? m_second->currentText() : QString(),
        .elevation = m_question.elevation,
        .isToFoot = base() == ToFoot,
        .isBounded = m_isBounded->isChecked(),
        .boundary = m_question.boundary};
}

void CSurfaceVolumeDlg::OnOK()
{
    if (base() == ToElevation && !m_elevation->readInto(m_question.elevation))
        return;
    m_question = asked();
    const auto result = m_surfaces.volumeReport(m_question);
    if (const auto report = std::get_if<QString>(&result))
        showSurfaceText(CLoadStr(text::VolumeResultTitle), *report, helpPage(),
            {text::VolumeCut, text::VolumeFill, text::VolumeNetCut});
    else if (const QString &reason = std::get<Failure>(result).text; !reason.isEmpty())
        CPrompt(title()).ShowMessage(reason);
}

void CSurfaceVolumeDlg::OnCancel()
{
    if (const auto typed = m_elevation->value())
        m_question.elevation = *typed;
    m_question = asked();
    m_surfaces.select(m_question.top);
    CXGDialog::OnCancel();
}

CSurfaceToolbar::CSurfaceToolbar(Workbench &bench) : ToolBar(bench, barMode)
{
    addOutcome();
    m_remove = addButton(CLoadStr(text::SurfaceRemoveButton), QStringLiteral("backspace"), FirstOwnCommand);
    CBtn *done = addDoneButton(CLoadStr(text::VolumeBoundaryDone));
    done->setRole(CBtn::Primary);
    done->SetIcon(QStringLiteral("check-lg"));
}

void CSurfaceToolbar::start(const Path &boundary, std::function<void(const Path &)> done)
{
    if (m_done)
        return;
    m_boundary = TappedBoundary(boundary);
    m_done = std::move(done);
    m_bench.frame.pages().hidePages();
    open();
}

void CSurfaceToolbar::askMap()
{
    m_bench.frame.pick(PickMode::PointsAndLines, CLoadStr(text::VolumeTapBoundary), [this](const MapPick &pick) {
        const bool isOwn = pick.origin == MapPick::Project;
        if (pick.kind == MapPick::Point)
            m_boundary.takePoint(isOwn ? pick.point : Pnt(PntXYZ(pick.point)));
        else if (pick.kind == MapPick::Line)
            m_boundary.takeLine(isOwn ? pick.path : withoutNames(pick.path));
        else
            CPrompt(CLoadStr(text::VolumeBoundaryTitle)).ShowMessage(CLoadStr(text::VolumeBoundaryNotALine));
        refresh();
        return true;
    });
}

void CSurfaceToolbar::run(int) { m_boundary.remove(); }

ToolBar::Outcome CSurfaceToolbar::recompute(scene::Key sketch)
{
    m_remove->setEnabled(m_boundary.canRemove());
    constexpr double weight = 4;
    const ProjectSurfaces *surfaces = surfacesOf(m_bench);
    const std::vector<PntXYZ> ring = surfaces ? surfaces->ringOf(m_boundary.corners()) : std::vector<PntXYZ>();
    NDCModel &model = m_bench.model;
    if (!ring.empty()) {
        model.InsertPolyline(model.CreateLineStyleSegment(sketch, {.weight = weight}), ring);
        model.InsertSketchLine(
            sketch, ring.back(), ring.front(), {.pattern = scene::LinePattern::Dashed, .weight = weight});
    }
    for (const PathVertex &corner : m_boundary.corners().vertices)
        model.InsertSketchMarker(sketch, corner.point, scene::Colour::Accent, QStringLiteral("(*)"), 3);
    return {.text = boundaryText(m_boundary.corners())};
}

void CSurfaceToolbar::ended()
{
    m_bench.frame.pages().restorePages();
    if (const auto done = std::exchange(m_done, nullptr))
        done(m_boundary.corners());
}
