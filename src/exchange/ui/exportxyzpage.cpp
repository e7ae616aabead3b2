#include "exchange/ui/exportxyzpage.h"

#include "exchange/contents.h"
#include "exchange/ui/exchangerun.h"
#include "exchange/ui/pointlayouts.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "text_exchange.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QFileInfo>
#include <QLabel>

constexpr int defaultDecimals = 3;

CDlgExportXYZ::CDlgExportXYZ(PointContext &context, QWidget *parent) : CXGDialog(parent), m_context(context)
{
    SetTitle(CLoadStr(text::ExportTitle));
    SetHelpPage(QStringLiteral("ascii_coordinate_file_export.htm"));
    SetOkButton(CLoadStr(text::ExportButton), QStringLiteral("upload"));
    m_points = form()->addText(CLoadStr(text::ExportPoints), CLoadStr(text::AllPoints));
    m_points->setMaxLength(100);
    m_layout = form()->addCombo(CLoadStr(text::ExportFormat));
    for (const PointLayout &layout : pointLayouts)
        m_layout->addItem(CLoadStr(layout.name));
    m_layout->setCurrentIndex(defaultPointLayout);
    m_separator
        = form()->addCombo(CLoadStr(text::ExportSeparator), {CLoadStr(text::ExportComma), CLoadStr(text::ExportBlank)});
    m_decimals = form()->addCombo(CLoadStr(text::ExportDecimals), {"0", "1", "2", "3", "4", "5", "6"}, defaultDecimals);
    m_columns = form()->addNote({});
    connect(m_layout, &QComboBox::currentIndexChanged, this, &CDlgExportXYZ::showColumns);
    showColumns();
}

void CDlgExportXYZ::showColumns()
{
    CExportXYZ exporter(m_context.points, m_context.job.units);
    m_columns->setText(CLoadStr(text::ExportColumns).arg(exporter.columnNames(options().line)));
}

ExportOptions CDlgExportXYZ::options() const
{
    const PointLayout &layout = pointLayouts[m_layout->currentIndex()];
    return {m_points->text(), layout.line, layout.hasHeadings,
        m_separator->GetSelectedData() == 1 ? QStringLiteral(" ") : QStringLiteral(","), m_decimals->GetSelectedData()};
}

void CDlgExportXYZ::OnOK()
{
    const QFileInfo proposed(m_path);
    const QString path = askForFile({title(), {}, QStringLiteral("*.txt"), proposed.path(), proposed.fileName()});
    if (path.isEmpty())
        return;
    m_path = path;
    if (exportTo(m_path))
        CXGDialog::OnOK();
}

bool CDlgExportXYZ::exportTo(const QString &path)
{
    CExportXYZ exporter(m_context.points, m_context.job.units);
    int exported = 0;
    bool isCancelled = false;
    std::optional<Failure> failure;
    {
        DelayedProgress progress(title(), CLoadStr(text::ExportWriting), 100, this, m_context.points.GetCount());
        failure = exporter.Export(path, options(), exported, [&](int percent) {
            isCancelled = !progress(percent);
            return !isCancelled;
        });
    }
    if (failure) {
        CPrompt(CLoadStr(text::ExportFailedTitle)).ShowMessage(failure->text);
        return false;
    }
    if (isCancelled)
        return false;
    ExchangeOutcome outcome{.remarks = {CLoadStr(text::ExchangeWritten).arg(path) + u' '
                                + contentsText(m_context.job, {{text::ExchangePoints, exported}})}};
    outcome.addToFirstRemark(leftOutText(m_context.project, m_context.coding, {.lines = false}));
    outcome.remark(remarkOnPoints(text::ExchangeWithoutElevation, exporter.withoutElevation()));
    showOutcome(title(), outcome);
    return true;
}
