#include "survey/control/ui/resectiondlg.h"

#include "foundation/text.h"
#include "survey/control/ui/stackedpage.h"
#include "text_control.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/lists/gridview.h"
#include "units/surveyutility.h"

#include <QScopedValueRollback>

CResectionDlg::CResectionDlg(CResection &resection, const ReductionRules &rules)
    : m_resection(resection),
      m_rules(rules),
      m_rows({CLoadStr(text::ResectionColumnPoint), CLoadStr(text::ResectionColumnReference),
          CLoadStr(text::ResectionColumnPosition), CLoadStr(text::ResectionColumnElevation),
          CLoadStr(text::ResectionColumnAngle), CLoadStr(text::ResectionColumnDistance),
          CLoadStr(text::ResectionColumnHeight)}),
      m_status(new CStaticEx)
{
    SetTitle(CLoadStr(text::ResectionObservations));
    SetHelpPage(QStringLiteral("measurement-mode-reference-point.htm"));
    SetHeaderStyle(CancelOnly);
    SetCancelButton(CLoadStr(text::ControlDone));
    m_status->setWordWrap(true);
    for (const ResectionObs &observation : resection.observations)
        m_rows.addRow({observation.point.name, {}, {}, {}, {}, {}, {}});
    FillGrid();
    auto *list = new GridView(&m_rows);
    list->setTwoLines({Point}, {AngleResidual, DistanceResidual, HeightResidual}, {Reference, Position, Elevation});
    auto *legend = new CStaticEx(CLoadStr(text::ResectionTicks));
    legend->setWordWrap(true);
    setContent(stackedPage({m_status, legend}, list));
    connect(&m_rows, &RowModel::dataChanged, this, &CResectionDlg::OnGridClick);
}

void CResectionDlg::FillGrid()
{
    const QScopedValueRollback filling(m_isFilling, true);
    const bool isSolved = m_resection.Compute(m_rules);
    m_status->setText(
        CLoadStr(isSolved ? text::ResectionSolved : text::ResectionUnsolved) + u' ' + m_resection.message);
    m_status->SetTextColor(isSolved ? Tone::Good : Tone::Bad);
    int row = 0;
    for (const ResectionObs &observation : m_resection.observations) {
        m_rows.setChecked(row, Reference, observation.useAsReference);
        m_rows.setChecked(row, Position, observation.useForPosition);
        m_rows.setChecked(row, Elevation, observation.useForElevation);
        m_rows.setText(row, AngleResidual, m_rules.units.FormatAngle(observation.angleResidual));
        m_rows.setText(row, DistanceResidual, m_rules.units.FormatDistance(observation.distanceResidual));
        m_rows.setText(row++, HeightResidual, m_rules.units.FormatDistance(observation.heightResidual));
    }
}

void CResectionDlg::OnGridClick(const QModelIndex &cell)
{
    if (m_isFilling)
        return;
    ResectionObs &observation = m_resection.observations[std::size_t(cell.row())];
    if (cell.column() == Reference)
        m_resection.chooseReference(m_rows.isChecked(cell.row(), Reference) ? &observation : nullptr);
    observation.useForPosition = m_rows.isChecked(cell.row(), Position);
    observation.useForElevation = m_rows.isChecked(cell.row(), Elevation);
    FillGrid();
}
