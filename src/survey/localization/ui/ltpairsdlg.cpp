#include "survey/localization/ui/ltpairsdlg.h"

#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/localization/sitefit.h"
#include "survey/localization/ui/pairdlg.h"
#include "text_localization.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/formlayout.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/surveyutility.h"

#include <QTimer>

#include <cmath>

namespace {

QString residualText(double residual)
{
    constexpr double shownAsZero = 0.0005; // avoids -0.000
    return isDefined(residual) ? QString::number(std::abs(residual) < shownAsZero ? 0 : residual, 'f', 3)
                               : CLoadStr(text::PairInvalid);
}

} // namespace

CLTPairsDlg::CLTPairsDlg(Workbench &bench, SiteFit &fit)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_fit(fit),
      m_rows({CLoadStr(text::PairsColumnPoint), CLoadStr(text::PairsColumnPlan), CLoadStr(text::PairsColumnHeight),
          CLoadStr(text::PairsColumnNorth), CLoadStr(text::PairsColumnEast), CLoadStr(text::PairsColumnElevation)})
{
    SetTitle(CLoadStr(text::PairsTitle));
    SetHelpPage(QStringLiteral("transformation_setup.htm"));
    SetOkButton(CLoadStr(text::PairsCompute), "calculator");
    SetDoneButton();
    m_new = addButton(CLoadStr(text::PairsNew), "plus-lg", NewCommand);
    addButton(CLoadStr(text::PairsEdit), "pencil", EditCommand);

    auto *options = new QWidget;
    auto *optionLayout = new FormLayout(options);
    m_fixesScale = new SwitchBtn(CLoadStr(text::PairsFixScale), fit.options().fixesScale, options);
    m_shiftsHeightsOnly
        = new SwitchBtn(CLoadStr(text::PairsShiftHeightsOnly), fit.options().shiftsHeightsOnly, options);
    optionLayout->add(m_fixesScale, true);
    optionLayout->add(m_shiftsHeightsOnly, true);
    m_inForce = new CStaticEx({}, 18, 500, Tone::Text);
    m_inForce->setContentsMargins(Theme::gap, 0, Theme::gap, 0);
    m_list = new GridView(&m_rows);
    m_list->setEmptyText(CLoadStr(text::PairsEmpty));
    m_list->setTwoLines({Name}, {North, East, Elevation}, {UsesPlan, UsesHeight});
    setContent({options, m_inForce, m_list}, m_list);
    setFirstField(m_list);

    connect(m_list, &GridView::chosen, this, &CLTPairsDlg::OnEditPair);
    for (const SwitchBtn *option : {m_fixesScale, m_shiftsHeightsOnly})
        connect(option, &SwitchBtn::toggled, this, [this] {
            m_fit.setOptions(chosenOptions());
            if (m_fit.pairs().empty())
                return;
            noteChange();
            setPrimaryButton(okButton());
        });
    // Queued, because takeUsage() fills the list again.
    connect(
        &m_rows, &RowModel::dataChanged, this, [this](const QModelIndex &cell) { takeUsage(cell.row()); },
        Qt::QueuedConnection);
    RefreshPairs();
}

void CLTPairsDlg::RefreshPairs(const std::optional<PntXYZ> &measured)
{
    FillPairGrid(int(m_fit.pairs().size()) - 1);
    m_isCollecting = m_isCollecting || measured;
    if (measured)
        QTimer::singleShot(0, this, [this, measured] { OnNewPair(*measured); });
}

RowModel::Row CLTPairsDlg::rowOf(const structPntPairs &pair) const
{
    const PntXYZ residual = isValid(pair) ? m_fit.residualOf(pair) : PntXYZ();
    RowModel::Row row{
        {pair.point.name, {}, {}, residualText(residual.y), residualText(residual.x), residualText(residual.z)}};
    if (isValid(pair))
        row.checks = {{UsesPlan, usesPlan(pair.usage)}, {UsesHeight, usesHeight(pair.usage)}};
    else
        row.icon = "exclamation-triangle";
    return row;
}

void CLTPairsDlg::FillPairGrid(int selected)
{
    m_fit.transformation().ComputeResiduals();
    const LocalTransformation &fit = m_fit.transformation().parameters();
    m_inForce->setText(CLoadStr(text::PairsFit).arg(fit.scale, 0, 'f', 6).arg(m_bench.units.FormatAngle(fit.rotation)));
    QList<RowModel::Row> rows;
    for (const structPntPairs &pair : m_fit.pairs())
        rows << rowOf(pair);
    m_rows.setRows(rows);
    m_list->fitColumns();
    m_list->selectRow(std::min(selected, int(rows.size()) - 1));
    setPrimaryButton(rows.isEmpty() ? m_new : m_isChanged && m_isComputed ? cancelButton() : okButton());
}

void CLTPairsDlg::OnCommand(int command)
{
    if (command == NewCommand)
        OnNewPair({});
    else if (command == EditCommand)
        OnEditPair();
    else
        CXGDialog::OnCommand(command);
}

void CLTPairsDlg::OnNewPair(const PntXYZ &source)
{
    if (PairDlg(m_bench, m_fit, {}, source, PairBoth).DoModal() == Cancel)
        return;
    noteChange();
    RefreshPairs();
}

void CLTPairsDlg::OnEditPair()
{
    const int row = m_list->selectedRow();
    if (row < 0)
        return CPrompt(title()).ShowMessage(CLoadStr(text::PairSelectFirst));
    const structPntPairs pair = m_fit.pairs()[std::size_t(row)];
    if (PairDlg(m_bench, m_fit, pair.point.name, sourceOf(pair), pair.usage).DoModal() != Cancel)
        noteChange();
    FillPairGrid(row);
}

void CLTPairsDlg::takeUsage(int row)
{
    const structPntPairs pair = m_fit.pairs()[std::size_t(row)];
    const int usage = usageOf(m_rows.isChecked(row, UsesPlan), m_rows.isChecked(row, UsesHeight));
    if (const auto failure = m_fit.storePair(pair.point.name, sourceOf(pair), usage))
        CPrompt(title()).ShowMessage(failure->text);
    else
        noteChange();
    FillPairGrid(row);
}

SolveOptions CLTPairsDlg::chosenOptions() const
{
    return {m_fixesScale->isChecked(), m_shiftsHeightsOnly->isChecked()};
}

void CLTPairsDlg::OnCompute()
{
    QString remark;
    if (const auto failure = m_fit.solve(chosenOptions(), &remark))
        return CPrompt(title()).ShowMessage(failure->text);
    m_isChanged = m_isComputed = true; // the residuals have changed, and are to be recorded
    FillPairGrid(m_list->selectedRow());
    if (!remark.isEmpty())
        CPrompt(title()).ShowNotice(remark);
}

void CLTPairsDlg::OnCancel()
{
    if (!m_isComputed && !m_isCollecting)
        CPrompt(title()).ShowNotice(CLoadStr(text::PairsNotComputed));
    if (const auto failure = m_isChanged ? m_fit.recordPairs() : std::nullopt)
        CPrompt(title()).ShowMessage(failure->text);
    CXGDialog::OnCancel();
}

void CLTPairsDlg::noteChange()
{
    m_isChanged = true;
    m_isComputed = false;
}
