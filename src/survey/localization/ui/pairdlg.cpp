#include "survey/localization/ui/pairdlg.h"

#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/replay/projectpositionconverter.h"
#include "project/projectcoordsys.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/workbench.h"
#include "survey/localization/sitefit.h"
#include "text_localization.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

PairDlg::PairDlg(Workbench &bench, SiteFit &fit, const QString &name, const PntXYZ &source, int usage)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_fit(fit),
      m_isNew(name.isEmpty())
{
    SetTitle(CLoadStr(text::PairTitle));
    SetHelpPage(QStringLiteral("transformation_setup.htm"));
    SetHeaderStyle(m_isNew ? OkCancel : OkExtraCancel);
    SetOkButton(CLoadStr(text::PairKeep));
    SetExtraButton(CLoadStr(text::PairsDelete), "trash");

    m_name = addField<PointField>(
        *form(), CLoadStr(text::PairControlPoint), bench.units, CEditEx::PointName | CEditEx::SeedPoint);
    m_name->setText(name);
    FormField::of(m_name)->setEnabled(m_isNew);
    form()->addHeading(CLoadStr(text::PairSourceHeading));
    connect(form()->addButtons({{CLoadStr(text::PairPickSource), "map"}}).first(), &QPushButton::clicked, this,
        &PairDlg::OnPickFromMap);
    const auto coordinate = [&](int which) {
        auto *field = addField<DistanceField>(
            *form(), bench.units.GetCoordinateLabel(which), bench.units, CEditEx::FromCalculator);
        connect(field, &QLineEdit::textChanged, this, &PairDlg::suggestPoint);
        return field;
    };
    m_north = coordinate(0);
    m_east = coordinate(1);
    if (bench.units.coordinateOrder != NorthingFirst)
        std::swap(m_north, m_east);
    m_elevation = coordinate(2);
    m_usesPlan = form()->addSwitch(CLoadStr(text::PairUsePlan), usesPlan(usage));
    m_usesHeight = form()->addSwitch(CLoadStr(text::PairUseHeight), usesHeight(usage));
    if (m_isNew)
        setFirstField(m_name);
    UpdateSourceFields(source);
}

void PairDlg::UpdateSourceFields(const PntXYZ &source)
{
    m_north->setValue(source.y);
    m_east->setValue(source.x);
    m_elevation->setValue(source.z);
}

void PairDlg::suggestPoint()
{
    m_name->SetSeedPnt(
        m_fit.suggestedPoint({m_east->value().value_or(undefined), m_north->value().value_or(undefined)}));
}

void PairDlg::OnPickFromMap()
{
    m_bench.frame.pages().hidePages();
    ToolBar::of<CSelectPointToolbar>(m_bench).start(
        CLoadStr(text::PairPickPrompt), {}, [self = QPointer(this)](const std::optional<QString> &name) {
            if (self)
                self->OnMapPicked(name);
        });
}

/// Returns the grid coordinates of a point. If GNSS has measured it, they are computed from its position, because the
/// local transformation has changed the stored coordinates.
PntXYZ PairDlg::gridPlaceOf(const CgPointQM &point) const
{
    ProjectPositionConverter grid(m_bench.coordSys.positionsOnGrid());
    return m_bench.points.measuredPlace(point, grid).value_or(point.NewPnt());
}

void PairDlg::OnMapPicked(const std::optional<QString> &name)
{
    m_bench.frame.pages().restorePages();
    if (const CgPointQM *point = name ? m_bench.points.FindPoint(*name) : nullptr)
        UpdateSourceFields(gridPlaceOf(*point));
}

bool PairDlg::checkName()
{
    const auto point = m_name->point();
    if (!point)
        CPrompt(title()).ShowMessage(CLoadStr(text::PairNameMissing));
    else if (m_fit.hasPair(point->name))
        CPrompt(title()).ShowMessage(CLoadStr(text::PairNameTaken).arg(point->name));
    else {
        m_name->setText(point->name);
        return true;
    }
    form()->refuse(m_name);
    return false;
}

void PairDlg::OnOK()
{
    PntXYZ source;
    if ((m_isNew && !checkName()) || !m_north->readOptionalInto(source.y) || !m_east->readOptionalInto(source.x)
        || !m_elevation->readOptionalInto(source.z))
        return;
    const int usage = usageOf(m_usesPlan->isChecked(), m_usesHeight->isChecked());
    if (const auto failure = m_fit.storePair(m_name->name(), source, usage))
        return CPrompt(title()).ShowMessage(failure->text);
    CXGDialog::OnOK();
}

void PairDlg::OnCommand(int command)
{
    if (command != Extra)
        return CXGDialog::OnCommand(command);
    if (!CPrompt(title()).confirmDestructive(
            CLoadStr(text::PairsDeleteQuestion).arg(m_name->name()), text::PairsDelete, text::MoveKeep))
        return;
    if (const auto failure = m_fit.deletePair(m_name->name()))
        return CPrompt(title()).ShowMessage(failure->text);
    EndDialog(Extra);
}
