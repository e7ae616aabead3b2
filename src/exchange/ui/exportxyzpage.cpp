#include "exchange/ui/exportxyzpage.h"

#include "text_job_ui.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/patientprogress.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QFileInfo>

CDlgExportXYZ::CDlgExportXYZ(PointDesk &desk, QWidget *parent) : CXGDialog(parent), m_desk(desk)
{
    SetTitle(CLoadStr(text::ExportTitle));
    SetHelpPage(QStringLiteral("ascii_coordinate_file_export.htm"));
    SetOkButton(CLoadStr(text::ExportButton), QStringLiteral("upload"));
    m_points = form()->addText(CLoadStr(text::ExportPoints), CLoadStr(text::AllPoints));
    m_points->setMaxLength(100);
    m_layout = form()->addCombo(CLoadStr(text::ExportFormat));
    constexpr std::pair<int, int> layouts[] = {{text::ExportFormatLongHeadings, 0}, {text::ExportFormatLong, 1},
        {text::ExportFormatShortHeadings, 2}, {text::ExportFormatShort, 3}, {text::ExportFormatAnglesHeadings, 4},
        {text::ExportFormatAngles, 5}, {text::ExportFormatQualityHeadings, 7}, {text::ExportFormatQuality, 6}};
    for (const auto &[name, layout] : layouts)
        m_layout->AddItem(CLoadStr(name), layout);
    m_layout->SelectData(3);
    m_separator
        = form()->addCombo(CLoadStr(text::ExportSeparator), {CLoadStr(text::ExportComma), CLoadStr(text::ExportBlank)});
    m_decimals = form()->addCombo(CLoadStr(text::ExportDecimals), {"0", "1", "2", "3", "4", "5", "6"}, 3);
}

ExportOptions CDlgExportXYZ::options() const
{
    return {m_points->text(), m_layout->GetSelectedData(),
        m_separator->GetSelectedData() == 1 ? QStringLiteral(" ") : QStringLiteral(","), m_decimals->GetSelectedData()};
}

void CDlgExportXYZ::OnOK()
{
    CFileBrowse browser;
    browser.SetTitle(title());
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern(QStringLiteral("*.txt"));
    browser.SetStartFolder(m_path.isEmpty() ? m_desk.folder : QFileInfo(m_path).path());
    browser.SetFileName(QFileInfo(m_path).fileName());
    if (browser.DoModal() != Ok)
        return;
    m_path = browser.GetPathName();
    if (exportTo(m_path))
        CXGDialog::OnOK();
}

bool CDlgExportXYZ::exportTo(const QString &path)
{
    CExportXYZ exporter(m_desk.points, m_desk.job.units);
    int exported = 0;
    bool isCancelled = false;
    std::optional<Failure> failure;
    {
        PatientProgress progress(title(), CLoadStr(text::ExportWriting), m_desk.points.GetCount(), this);
        failure = exporter.Export(path, options(), exported, [&](int count) {
            isCancelled = !progress(count);
            return !isCancelled;
        });
    }
    if (failure) {
        CPrompt(CLoadStr(text::ExportFailedTitle)).ShowMessage(failure->text);
        return false;
    }
    QString result = exported == 1 && !isCancelled
        ? CLoadStr(text::ExportDoneOne).arg(path)
        : CLoadStr(isCancelled ? text::ExportCancelled : text::ExportDone).arg(QLocale().toString(exported), path);
    for (const QString &remark : exporter.remarks() + QStringList(lastRemark()))
        if (!remark.isEmpty())
            result += QStringLiteral("\n\n") + remark;
    CPrompt(title()).ShowNotice(result);
    return true;
}
