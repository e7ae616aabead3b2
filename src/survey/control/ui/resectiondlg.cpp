#include "survey/control/ui/resectiondlg.h"

#include "foundation/text.h"
#include "job/points/pointreport.h"
#include "text_control.h"
#include "totalstation/ui/targets/targetmanager.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/lists/gridview.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QScopedValueRollback>

namespace {

constexpr int prismHeight = CXGDialog::Extra + 1;
const QString gon = QStringLiteral("gon");

/// Returns a column heading with the unit, which the narrow columns leave out.
QString heading(int caption, const QString &unit) { return (CLoadStr(caption) + u' ' + unit).trimmed(); }

QString angleUnit(const CSurveyUtility &units) { return units.FormatAngle(0).endsWith(gon) ? gon : QString(); }

} // namespace

CResectionDlg::CResectionDlg(CResection &resection, const ReductionRules &rules, double limit)
    : m_resection(resection),
      m_rules(rules),
      m_limit(limit),
      m_rows({CLoadStr(text::ResectionColumnPoint), CLoadStr(text::ResectionColumnReference),
          CLoadStr(text::ResectionColumnPosition), CLoadStr(text::ResectionColumnElevation),
          heading(text::ResectionColumnAngle, angleUnit(rules.units)),
          heading(text::ResectionColumnDistance, shownLength(0, rules.units).unit),
          heading(text::ResectionColumnHeight, shownLength(0, rules.units).unit)}),
      m_list(new GridView(&m_rows)),
      m_status(new CStaticEx)
{
    SetTitle(CLoadStr(text::ResectionObservations));
    SetHelpPage(QStringLiteral("measurement-mode-reference-point.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    m_height = addButton(CLoadStr(text::ResectionPrism), QStringLiteral("prism"), prismHeight);
    m_status->setTextFormat(Qt::PlainText);
    m_status->setWordWrap(true);
    for (int row = 0; row < resection.GetCount(); ++row)
        m_rows.addRow({{}, {}, {}, {}, {}, {}, {}});
    m_list->setTwoLines({Point}, {AngleResidual, DistanceResidual, HeightResidual}, {Reference, Position, Elevation});
    auto *legend = new CStaticEx(CLoadStr(text::ResectionTicks));
    legend->setWordWrap(true);
    setContent({m_status, legend, m_list}, m_list);
    FillGrid();
    connect(m_list, &GridView::rowSelected, this, &CResectionDlg::showHeight);
    m_list->selectRow(0);
    connect(&m_rows, &RowModel::dataChanged, this, &CResectionDlg::OnGridClick);
}

void CResectionDlg::FillGrid()
{
    const QScopedValueRollback filling(m_isFilling, true);
    const bool isSolved = m_resection.Compute(m_rules);
    m_status->setText(
        CLoadStr(isSolved ? text::ResectionSolved : text::ResectionUnsolved) + u' ' + m_resection.message);
    m_status->SetTextColor(m_resection.isWithin(m_limit) ? Tone::Good : Tone::Bad);
    int row = 0;
    for (const ResectionObs &observation : m_resection.observations) {
        m_rows.setText(row, Point, m_resection.nameOf(observation));
        m_rows.setChecked(row, Reference, observation.useAsReference);
        m_rows.setChecked(row, Position, observation.useForPosition);
        m_rows.setChecked(row, Elevation, observation.useForElevation);
        m_rows.setText(row, AngleResidual, m_rules.units.FormatAngle(observation.angleResidual).remove(gon));
        m_rows.setText(row, DistanceResidual, shownLength(observation.distanceResidual, m_rules.units).number);
        m_rows.setText(row++, HeightResidual, shownLength(observation.heightResidual, m_rules.units).number);
    }
}

/// Returns the selected observation; nullptr if it has no distance, because its prism height has no effect then.
ResectionObs *CResectionDlg::chosen()
{
    const int row = m_list->selectedRow();
    ResectionObs *sight = row < 0 ? nullptr : &m_resection.observations[std::size_t(row)];
    return sight && isDefined(sight->shot.slope) ? sight : nullptr;
}

void CResectionDlg::showHeight()
{
    const ResectionObs *sight = chosen();
    m_height->setText(sight ? CLoadStr(text::ResectionPrismAt)
                                  .arg(withSpacedUnits(m_rules.units.FormatDistance(sight->shot.targetHeight)))
                            : CLoadStr(text::ResectionPrism));
    m_height->setEnabled(sight);
}

void CResectionDlg::OnCommand(int command)
{
    ResectionObs *sight = command == prismHeight ? chosen() : nullptr;
    if (!sight)
        return;
    TargetHeightPage page(m_rules.units, m_resection.nameOf(*sight), sight->shot.targetHeight);
    if (page.DoModal() != Ok)
        return;
    sight->shot.targetHeight = page.height();
    FillGrid();
    showHeight();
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
