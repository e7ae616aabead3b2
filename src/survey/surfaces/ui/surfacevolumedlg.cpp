#include "survey/surfaces/ui/surfacevolumedlg.h"

#include "drawing/ndcmodel.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/groundpointsdlg.h"
#include "survey/surfaces/ui/surfacemgrdlg.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_answers.h"
#include "text_survey_surfaces.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"

#include <QLabel>
#include <QPointer>

void showSurfaceText(const QString &title, const QString &text, const QString &helpPage, const QList<int> &figures,
    ResultSheet::Verdict verdict)
{
    ResultSheet sheet = ResultSheet::ofReport(text);
    for (const int wording : figures)
        sheet.enlarge(CLoadStr(wording));
    for (ResultSheet::Row &figure : sheet.figures)
        figure.verdict = verdict;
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
    SetCancelButton(CLoadStr(text::SurfaceDoneButton));
    const QStringList names = surfaces.names();

    m_top = form()->addCombo(CLoadStr(text::VolumeTopLabel));
    m_groundNote = form()->addNote({});
    m_base = form()->addCombo(CLoadStr(text::VolumeBaseLabel));
    m_base->AddItem(CLoadStr(text::VolumeBaseElevation), ToElevation);
    if (names.contains(surfaces.ofPoints().name()))
        m_base->AddItem(CLoadStr(text::VolumeBaseFoot), ToFoot);
    if (names.size() > 1)
        m_base->AddItem(CLoadStr(text::VolumeBaseSurface), ToSurface);
    m_base->SelectData(m_question.isToFoot ? ToFoot : m_question.second.isEmpty() ? ToElevation : ToSurface);
    m_second = form()->addCombo(CLoadStr(text::VolumeSecondLabel), {m_question.second});
    m_elevation = addField<DistanceField>(
        *form(), CLoadStr(text::VolumeElevationLabel), bench.units, int(CEditEx::FromCalculator));
    m_levelNote = form()->addNote(CLoadStr(text::VolumeLevelNote));
    m_footNote = form()->addNote(CLoadStr(text::VolumeFootNote));
    m_isBounded
        = form()->addSwitch(CLoadStr(text::VolumeWithinBoundary), m_question.boundary && !m_question.isUnbounded);
    m_question.boundary = m_question.boundary.value_or(Path());
    m_define = form()->addButtons({{CLoadStr(text::VolumeDefineArea), QStringLiteral("pentagon")}}).first();
    m_boundaryNote = form()->addNote({});
    m_boundaryNote->setTextFormat(Qt::PlainText);
    m_isInsideAlone = form()->addSwitch(CLoadStr(text::VolumeInsideAlone), m_question.usesInsideAlone);

    CSurfaceMgrDlg::FillSurfaceCombo(*m_top, names, surfaces.topOfVolume());
    m_elevation->setValue(m_question.elevation);
    for (const CComboEx *combo : {m_top, m_base, m_second})
        connect(combo, &QComboBox::currentIndexChanged, this, &CSurfaceVolumeDlg::updateControls);
    connect(m_isBounded, &SwitchBtn::toggled, this, &CSurfaceVolumeDlg::updateControls);
    connect(m_define, &CBtn::clicked, this, &CSurfaceVolumeDlg::defineArea);
    updateControls();
}

CSurfaceVolumeDlg::Base CSurfaceVolumeDlg::base() const { return Base(m_base->GetSelectedData()); }

void CSurfaceVolumeDlg::updateControls()
{
    FormField::of(m_top)->setEnabled(base() != ToFoot);
    if (base() == ToFoot) {
        const QSignalBlocker quiet(m_top);
        m_top->setCurrentText(m_surfaces.ofPoints().name());
    }
    QStringList others = m_surfaces.names();
    others.removeAll(m_top->currentText());
    const QString second = m_second->currentIndex() < 0 ? m_question.second : m_second->currentText();
    CSurfaceMgrDlg::FillSurfaceCombo(*m_second, others, second == m_top->currentText() ? QString() : second);
    const SurfaceQM *top = m_surfaces.find(m_top->currentText());
    QStringList notes = m_surfaces.remarksOf(asked()) + (top ? top->groundRemarks() : QStringList());
    const bool isSecondGone = base() == ToSurface && m_second->currentIndex() < 0;
    if (isSecondGone)
        notes.prepend(CLoadStr(text::SurfaceChosenGone).arg(second));
    okButton()->setEnabled(m_top->count() > 0 && !isSecondGone);
    m_groundNote->setText(notes.join(u'\n'));
    form()->setShown(m_groundNote, !m_groundNote->text().isEmpty());
    form()->setShown(m_second, base() == ToSurface);
    form()->setShown(m_elevation, base() == ToElevation);
    form()->setShown(m_levelNote, base() == ToElevation);
    form()->setShown(m_footNote, base() == ToFoot);
    form()->setShown(m_isBounded, base() != ToFoot);
    const bool isBounded = asked().boundary.has_value();
    m_define->setEnabled(isBounded);
    m_boundaryNote->setText(boundaryText(*m_question.boundary));
    form()->setShown(m_boundaryNote, isBounded);
    form()->setShown(m_isInsideAlone, m_surfaces.canUseInsideAlone(asked()));
}

void CSurfaceVolumeDlg::defineArea()
{
    ToolBar::of<CSurfaceToolbar>(m_bench).start(*m_question.boundary, [self = QPointer(this)](const Path &boundary) {
        if (self) {
            self->m_surfaces.setBoundary(self->m_question, boundary);
            self->updateControls();
        }
    });
}

VolumeQuestion CSurfaceVolumeDlg::asked() const
{
    return {.top = m_top->currentText(),
        .second = base() == ToSurface ? m_second->currentText() : QString(),
        .elevation = m_question.elevation,
        .boundary = m_isBounded->isChecked() || base() == ToFoot ? m_question.boundary : std::nullopt,
        .usesInsideAlone = m_isInsideAlone->isChecked(),
        .hasGroundCorners = m_question.hasGroundCorners,
        .isToFoot = base() == ToFoot};
}

void CSurfaceVolumeDlg::keep()
{
    VolumeQuestion now = asked();
    now.boundary = m_question.boundary;
    now.isUnbounded = !m_isBounded->isChecked();
    m_question = now;
    m_surfaces.keepLastVolume();
}

void CSurfaceVolumeDlg::OnOK()
{
    if (base() == ToElevation && !m_elevation->readInto(m_question.elevation))
        return;
    keep();
    const auto result = m_surfaces.volumeReport(asked());
    if (const auto report = std::get_if<QString>(&result)) {
        showSurfaceText(CLoadStr(text::VolumeResultTitle), *report, helpPage(),
            {text::VolumeCut, text::VolumeFill, text::VolumeNetCut},
            m_surfaces.faultsOf(asked()).isEmpty() ? ResultSheet::Unjudged : ResultSheet::Bad);
        offerToLevelPit();
    } else if (const QString &reason = std::get<Failure>(result).text; !reason.isEmpty()) {
        CPrompt(title()).ShowMessage(reason);
    }
}

/// What was left out of the volume is still in the map, the contours and what is exported of them.
void CSurfaceVolumeDlg::offerToLevelPit()
{
    const QStringList leftOut = m_surfaces.leftOutOfVolume();
    if (leftOut.isEmpty()
        || !CPrompt(title()).AskYesNo(CLoadStr(text::VolumeStillAPit).arg(namedPoints(leftOut)), 1, {},
            CLoadStr(text::AnswerLeaveOut), CLoadStr(text::AnswerKeep)))
        return;
    if (const auto failure = takeOutOfGround(m_bench.project, leftOut))
        CPrompt(title()).ShowMessage(failure->text);
}

void CSurfaceVolumeDlg::OnCancel()
{
    if (const auto typed = m_elevation->value())
        m_question.elevation = *typed;
    keep();
    if (m_top->count() > 0)
        m_surfaces.select(m_top->currentText());
    CXGDialog::OnCancel();
}

void makeSurfaceOfPoints(Workbench &bench, ProjectSurfaces &surfaces)
{
    const SurfaceQM &ofPoints = surfaces.ofPoints();
    if (settleGround(bench, ofPoints))
        surfaces.toggle(ofPoints.name());
}

/// Ok for one of the project's points, Extra for the list of surfaces.
static int askForSurface(Workbench &bench)
{
    constexpr int ofTriangle = 3;
    CPrompt box(CLoadStr(text::VolumeTitle));
    if (countGround(bench.project, bench.coding).second < ofTriangle)
        return box.AskYesNo(CLoadStr(text::VolumeNeedsPoints), 1, {}, CLoadStr(text::SurfaceSelectManage),
                   CLoadStr(text::AnswerCancel))
                == CXGDialog::Ok
            ? CXGDialog::Extra
            : CXGDialog::Cancel;
    box.SetOkButton(CLoadStr(text::SurfaceNewFromPoints));
    box.SetExtraButton(CLoadStr(text::SurfaceSelectManage));
    box.SetCancelButton(CLoadStr(text::AnswerCancel));
    return box.PromptWithExtraButton(CLoadStr(text::VolumeNeedsSurface));
}

bool showVolume(Workbench &bench, ProjectSurfaces &surfaces)
{
    if (surfaces.names().isEmpty()) {
        const int answer = askForSurface(bench);
        if (answer != CXGDialog::Ok)
            return answer != CXGDialog::Extra;
        makeSurfaceOfPoints(bench, surfaces);
    }
    // Points with other codes may have come since it was made.
    if (surfaces.ofPoints().isBuilt() && isGroundOpen(bench.project, bench.coding)
        && CGroundPointsDlg(bench).DoModal() != CXGDialog::Ok)
        return true;
    if (!surfaces.names().isEmpty())
        CSurfaceVolumeDlg(bench, surfaces).DoModal();
    return true;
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
    m_bench.frame.pages().stepAside();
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
    m_bench.frame.pages().comeBack();
    if (const auto done = std::exchange(m_done, nullptr))
        done(m_boundary.corners());
}
