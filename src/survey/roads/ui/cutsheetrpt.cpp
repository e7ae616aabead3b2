#include "survey/roads/ui/cutsheetrpt.h"

#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/replay/projectpositionconverter.h"
#include "points/ui/csvviewerdlg.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/stakereport.h"
#include "text_road_staking.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

#include <QFileInfo>
#include <QTemporaryDir>

CCutSheetRpt::CCutSheetRpt(Workbench &bench)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_layouts(new RowModel({QString(), QString(), QString()}, this)),
      m_list(new GridView(m_layouts))
{
    SetTitle(CLoadStr(text::CutSheetTitle));
    SetSubtitle(CLoadStr(text::CutSheetSigns));
    SetHelpPage(QStringLiteral("cut_sheet_reports.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::CutSheetWrite), QStringLiteral("clipboard-data"));
    SetExtraButton(CLoadStr(text::CutSheetShow), QStringLiteral("eye"));
    addButton(CLoadStr(text::CutSheetOpen), QStringLiteral("folder2-open"), OpenSaved);
    SetDoneButton();

    using enum StakeReportType;
    constexpr std::tuple<int, int, StakeReportType> layouts[]
        = {{text::CutSheetPoints, text::CutSheetForPoints, Points},
            {text::CutSheetStations, text::CutSheetForStations, Stations},
            {text::CutSheetBoth, text::CutSheetForBoth, PointsAndStations},
            {text::CutSheetSlopes, text::CutSheetForSlopes, Slopes},
            {text::CutSheetDeltas, text::CutSheetForDeltas, Deltas}};
    std::map<StakeReportType, int> counts;
    // if the file can't be read, writing a report says why
    const bool areKnown = !countStakes(bench.points.raw(), counts);
    for (const auto &[caption, purpose, type] : layouts)
        m_layouts->addRow(
            {CLoadStr(caption), CLoadStr(purpose), areKnown ? QString::number(counts[type]) : QString()}, int(type));
    m_list->setWideColumn(1);
    m_list->setTwoLines({0, 2}, {1});
    m_list->setHeadingsShown(false);
    m_list->selectRow(0);
    connect(m_list, &GridView::chosen, this, &CCutSheetRpt::showMarked);
    setContent(m_list);
}

QString CCutSheetRpt::markedLayout() const { return m_layouts->text(std::max(0, m_list->selectedRow()), 0); }

QString CCutSheetRpt::chooseFile(int title, int options) const
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(title));
    browser.SetOptions(options);
    browser.SetPattern(QStringLiteral("*.csv"));
    browser.SetExchangeFolder(QFileInfo(m_bench.project.place().file(QStringLiteral(".csv"))).path());
    if (options & CFileBrowse::Save)
        browser.SetFileName(CLoadStr(text::CutSheetFileName).arg(m_bench.project.place().name, markedLayout().toLower())
            + QStringLiteral(".csv"));
    return browser.DoModal() == Ok ? browser.GetPathName() : QString();
}

void CCutSheetRpt::view(const QString &path, const QString &heading, const QStringList &remarks)
{
    CCSVViewerDlg viewer(this);
    viewer.SetFile(path);
    if (!heading.isEmpty())
        viewer.SetTitle(heading);
    viewer.SetRemark(remarks.join(u'\n'));
    viewer.DoModal();
}

/// Writes a report in the selected layout and shows it.
void CCutSheetRpt::writeAndView(const QString &path, const QString &heading)
{
    const auto type = StakeReportType(m_layouts->rowData(std::max(0, m_list->selectedRow())).toInt());
    const auto positions = m_bench.project.recordedPositions();
    if (const auto failure = WriteStakeReport(m_bench.points, type, m_bench.units, path, positions.get()))
        return CPrompt(title()).ShowMessage(CLoadStr(text::CutSheetFailed) + u'\n' + failure->text);
    QStringList remarks;
    if (type != StakeReportType::Slopes)
        remarks << CLoadStr(text::CutSheetSigns); // not in the header, which needs its room for long file names
    if (type == StakeReportType::Stations)
        remarks << CLoadStr(text::CutSheetAlong).arg(CLoadStr(text::CutSheetBoth));
    view(path, heading, remarks);
}

void CCutSheetRpt::OnOK()
{
    const QString path = chooseFile(text::CutSheetSaveTitle, CFileBrowse::Save | CFileBrowse::MayReplace);
    if (!path.isEmpty())
        writeAndView(path);
}

void CCutSheetRpt::showMarked()
{
    const QTemporaryDir folder;
    writeAndView(folder.filePath(QStringLiteral("cutsheet.csv")), markedLayout());
}

void CCutSheetRpt::OnCommand(int command)
{
    if (command == Extra)
        return showMarked();
    if (const QString path = chooseFile(text::CutSheetOpenTitle, CFileBrowse::Open); !path.isEmpty())
        view(path);
}
