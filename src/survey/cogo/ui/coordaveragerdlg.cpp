#include "survey/cogo/ui/coordaveragerdlg.h"

#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "shell/report.h"
#include "survey/cogo/ui/storerecorded.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/lists/gridview.h"
#include "units/unitcodes.h"

#include <QVBoxLayout>

CCoordAveragerDlg::CCoordAveragerDlg(Workbench &bench, const QStringList &names)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_rows(new RowModel({CLoadStr(text::AverageUse), CLoadStr(text::AverageCode), CLoadStr(text::AverageDistance),
                              CLoadStr(text::CogoDirection), CLoadStr(text::AverageRise)},
          this)),
      m_mean(new CStaticEx)
{
    SetTitle(CLoadStr(text::AverageTitle));
    SetHelpPage("Point_Averaging.htm");
    SetOkButton(CLoadStr(text::AverageStore));
    AddPointsFromSelection(names);
    Refresh();
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    auto *list = new GridView(m_rows);
    list->setTwoLines({Name, Description}, {Distance, Direction, Rise});
    layout->addWidget(list, 1);
    m_mean->setWordWrap(true);
    layout->addWidget(m_mean);
    setContent(page);
    connect(m_rows, &RowModel::dataChanged, this, &CCoordAveragerDlg::OnGridClick);
}

void CCoordAveragerDlg::AddPointsFromSelection(const QStringList &names)
{
    QList<RowModel::Row> rows;
    for (const QString &name : names) {
        if (const auto point = m_bench.points.pointRecord(name)) {
            m_averager.AddPoint(*point);
            rows.append({.texts = {name, point->code, {}, {}, {}}, .checks = {{Name, true}}});
        }
    }
    m_rows->setRows(rows);
}

void CCoordAveragerDlg::OnGridClick(const QModelIndex &cell)
{
    const bool isChecked = m_rows->isChecked(cell.row(), Name);
    if (isChecked == m_averager.IsIncluded(cell.row()))
        return;
    m_averager.SetIncluded(cell.row(), isChecked);
    Refresh();
}

void CCoordAveragerDlg::Refresh()
{
    const CSurveyUtility &units = m_bench.units;
    const int secondDecimals = units.GetAngleUnits() == unit::Dms ? units.GetAngleDecimals() : 0;
    const auto mean = m_averager.ComputeMean();
    for (int row = 0; row < m_averager.GetCount(); ++row) {
        const auto residual
            = m_averager.GetResidual(mean.value_or(PntXYZ()), row, m_bench.job.scale.cogoCalc_getScaleFactor());
        m_rows->setText(row, Distance, units.FormatDistance(residual.distance));
        m_rows->setText(row, Direction,
            mean ? units.FormatAngle(units.ApplyDirectionType(residual.azimuth), true, 0, unit::Dms, secondDecimals)
                 : QString());
        m_rows->setText(row, Rise, units.FormatDistance(residual.rise));
    }
    m_mean->setText(
        mean ? CLoadStr(text::AverageMean).arg(coordinatesText(units, *mean)) : CLoadStr(text::AverageOfNone));
    okButton()->setEnabled(mean.has_value());
}

void CCoordAveragerDlg::OnOK()
{
    const auto mean = m_averager.ComputeMean();
    if (!mean)
        return;
    const auto write
        = [this](RawWriter &records, const Pnt &point) { m_averager.WriteRawRecords(records, point, m_bench.units); };
    const QStringList averaged = m_averager.averaged();
    const auto origin = PointOrigin::computed(averaged);
    EndDialog(storeRecordedPoint(m_bench, *mean, origin, write) ? Ok : Cancel);
}
