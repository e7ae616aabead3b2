#include "survey/stakeout/ui/stkpntdlg.h"

#include "coding/stakinglist.h"
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_gnss.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/kitservices.h"

CStkPntDlg::CStkPntDlg(
    Workbench &bench, const DesignPoints &points, PointOffset &offset, std::function<PntXYZ()> position)
    : m_bench(bench),
      m_points(points),
      m_offset(offset),
      m_position(std::move(position))
{
    SetTitle(CLoadStr(text::StkPointsTitle));
    SetHelpPage(QStringLiteral("stake_points.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    m_name = addField<PointField>(*form(), CLoadStr(text::StkPoint), bench.units);
    m_elevation = addField<DistanceField>(*form(), CLoadStr(text::StkElevation), bench.units, CEditEx::FromCalculator);
    addButtons();
    m_place = form()->addValues({});
    m_newPoint = form()->addButtons({{CLoadStr(text::FetchNewPoint), QStringLiteral("plus-lg")}}).first();
    m_direction = addField<DirectionField>(*form(), CLoadStr(text::StkOffsetDirection), bench.units);
    m_distance = addField<DistanceField>(*form(), CLoadStr(text::StkOffsetDistance), bench.units);
    m_usesList = form()->addSwitch(CLoadStr(text::StkUseList), bench.settings->staking.useStakeList);
    m_skipsPage = form()->addSwitch(CLoadStr(text::StkStraightOn), !bench.settings->staking.showPointLayout);
    m_direction->setValue(offset.direction);
    m_distance->setValue(offset.distance);
    setFirstField(m_name);

    connect(m_name, &QLineEdit::textChanged, this, &CStkPntDlg::lookUp);
    connect(&bench.points, &CSvPnts::pointsChanged, this, [this] { // "New point" may replace it under the same name
        if (m_design.id != 0 && !m_name->point().value_or(Pnt()).IsNear(m_design, 1e-7))
            lookUp();
    });
    connect(m_newPoint, &CBtn::clicked, this, [this] {
        if (const auto name = KitServices::current().EnterNewPoint(m_name->text())) {
            m_name->setText(*name);
            lookUp(); // setText() reports no change if this name was typed before
        }
    });
    connect(m_elevation, &QLineEdit::textChanged, this, &CStkPntDlg::showKindOfHeight);
    connect(m_direction, &QLineEdit::textChanged, this, &CStkPntDlg::UpdateDisplay);
    connect(m_distance, &QLineEdit::textChanged, this, &CStkPntDlg::UpdateDisplay);
}

void CStkPntDlg::addButtons()
{
    const QList<CBtn *> buttons = form()->addButtons({{CLoadStr(text::StkPrevious), {}}, {CLoadStr(text::StkNext), {}},
        {CLoadStr(text::StkNearest), {}}, {CLoadStr(text::StkFromMap), QStringLiteral("hand-index")}});
    m_nearest = buttons[2];
    connect(buttons[0], &CBtn::clicked, this, [this] { step(false); });
    connect(buttons[1], &CBtn::clicked, this, [this] { step(true); });
    connect(m_nearest, &CBtn::clicked, this, &CStkPntDlg::OnNearest);
    connect(buttons[3], &CBtn::clicked, this, [this] { m_name->RunMode(CEditEx::FromPointList); });
    addButton(CLoadStr(text::StkListTitle), QStringLiteral("list-check"), ToList);
    connect(this, &CXGDialog::commandGiven, this, &CXGDialog::EndDialog);
}

void CStkPntDlg::proposeAfter(const QString &staked, const Pnt &next)
{
    SetPoint(next);
    SetSubtitle(staked.isEmpty() ? QString() : CLoadStr(text::StkNextIs).arg(staked));
}

void CStkPntDlg::SetPoint(const Pnt &point)
{
    m_name->setText(point.name);
    m_design = point;
    m_elevation->setValue(point.z);
    UpdateDisplay();
}

// Looks up the typed name. A typed elevation belonged to the previous point and is replaced.
void CStkPntDlg::lookUp()
{
    m_design = m_name->point().value_or(Pnt());
    m_elevation->setValue(m_design.z);
    UpdateDisplay();
}

void CStkPntDlg::step(bool forward)
{
    const bool usesList = m_usesList->isChecked();
    SetPoint((
        forward ? m_points.FindNextPoint(m_design.name, usesList) : m_points.FindPreviousPoint(m_design.name, usesList))
                 .value_or(m_design));
}

void CStkPntDlg::OnNearest()
{
    const PntXYZ here = m_position();
    if (!crds_xyDefined(here))
        return;
    if (const auto point = m_points.PickPointToStake(here, {}, true, m_usesList->isChecked()))
        SetPoint(*point);
    else
        CPrompt(title()).ShowMessage(CLoadStr(m_usesList->isChecked() ? text::StkNoNearestListed : text::StkNoNearest));
}

PointOffset CStkPntDlg::typedOffset() const
{
    return {.direction = m_direction->value().value_or(undefined),
        .distance = m_distance->isBlank() ? 0 : m_distance->value().value_or(undefined)};
}

bool CStkPntDlg::hasOwnElevation() const
{
    return Pnt(PntXYZ{0, 0, m_elevation->value().value_or(undefined)}).IsNear({0, 0, m_design.z}, 1e-7);
}

/// Labels the height field. The point's own height may be ellipsoidal; a typed one is an elevation from a plan.
void CStkPntDlg::showKindOfHeight()
{
    const CgPointQM *design = m_bench.points.PointFromHandle(m_design.id);
    const bool isEllipsoidal = design && hasOwnElevation() && m_bench.points.ellipsoidal().contains(*design);
    FormField::of(m_elevation)->setLabel(CLoadStr(isEllipsoidal ? text::EllipsoidalHeight : text::StkElevation));
}

/// A typed elevation stays when the point is changed; otherwise the target follows the point's own elevation.
StakeTarget CStkPntDlg::stakeTarget() const
{
    const auto beside
        = [&bench = m_bench, offset = typedOffset(),
              elevation = hasOwnElevation() ? std::nullopt : std::optional(m_elevation->value().value_or(undefined))](
              const Pnt &point) {
              return StakeTarget::besidePoint(
                  point, offset, elevation, bench.units, bench.job.scale.cogoCalc_getScaleFactor());
          };
    StakeTarget staked = beside(m_design);
    if (m_design.id == 0 || staked.design.id != 0)
        return staked;
    staked.renewed = [&bench = m_bench, id = m_design.id, beside]() -> std::optional<StakeTarget> {
        const CgPointQM *point = bench.points.PointFromHandle(id);
        if (!point)
            return std::nullopt;
        StakeTarget renewed = beside(point->NewPnt());
        renewed.design.id = 0;
        return renewed;
    };
    return staked;
}

void CStkPntDlg::UpdateDisplay()
{
    const CSurveyUtility &units = m_bench.units;
    const PntXYZ place = stakeTarget().design;
    QList<ValueCard::Row> rows{{CLoadStr(text::StkCode), m_design.code.isEmpty() ? m_design.note : m_design.code},
        {units.GetCoordinateLabel(0), units.FormatCoordinate(place, 0)},
        {units.GetCoordinateLabel(1), units.FormatCoordinate(place, 1)}};
    m_place->setRows(rows);
    showKindOfHeight();
    const bool isThere = crds_xyDefined(m_design);
    form()->setShown(m_place, isThere);
    m_newPoint->parentWidget()->setVisible(!isThere);
    m_nearest->setEnabled(crds_xyDefined(m_position()));
    okButton()->setEnabled(isThere);
    if (const bool isFree = !typedOffset().HasOffset(); isFree != m_skipsPage->isEnabled()) {
        m_skipsPage->setEnabled(isFree);
        m_skipsPage->setChecked(isFree && !m_bench.settings->staking.showPointLayout);
    }
}

void CStkPntDlg::OnOK()
{
    PointOffset offset;
    double elevation = undefined;
    if (!crds_xyDefined(m_design) || !m_elevation->readOptionalInto(elevation)
        || (!m_distance->isBlank() && !m_distance->readInto(offset.distance))
        || ((offset.distance != 0 || !m_direction->isBlank()) && !m_direction->readInto(offset.direction)))
        return;
    m_offset = offset;
    auto &settings = m_bench.settings->staking;
    // With an offset this page is always shown, and the stored choice about it stays.
    const std::pair chosen(
        m_skipsPage->isEnabled() ? !m_skipsPage->isChecked() : settings.showPointLayout, m_usesList->isChecked());
    if (chosen != std::pair(settings.showPointLayout, settings.useStakeList)) {
        std::tie(settings.showPointLayout, settings.useStakeList) = chosen;
        m_bench.settings.save();
    }
    CXGDialog::OnOK();
}

void CStkPntDlg::OnCancel()
{
    m_offset = {};
    CXGDialog::OnCancel();
}
