#include "survey/roads/ui/cutsheetrpt.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/replay/rawreplay.h"
#include "points/ui/csvviewerdlg.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/stakewatch.h"
#include "survey/stakeout/ui/stakesources.h"
#include "text_exchange.h"
#include "text_road_staking.h"
#include "text_stakeout.h"
#include "text_survey_roads.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <QVBoxLayout>

CCutSheetRpt::CCutSheetRpt(Workbench &bench)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_layouts(new RowModel({QString(), QString()}, this)),
      m_list(new GridView(m_layouts))
{
    SetTitle(CLoadStr(text::CutSheetTitle));
    SetSubtitle(CLoadStr(text::CutSheetSigns));
    SetHelpPage(QStringLiteral("cut_sheet_reports.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::CutSheetWrite), QStringLiteral("clipboard-data"));
    SetExtraButton(CLoadStr(text::CutSheetShow), QStringLiteral("eye"));
    addButton(CLoadStr(text::CutSheetOpen), QStringLiteral("folder2-open"), OpenSaved);
    SetCancelButton(CLoadStr(text::RoadDoneButton));

    using enum StakeReportType;
    constexpr std::pair<int, StakeReportType> layouts[]
        = {{text::CutSheetPoints, Points}, {text::CutSheetStations, Stations}, {text::CutSheetBoth, PointsAndStations},
            {text::CutSheetSlopes, Slopes}, {text::CutSheetDeltas, Deltas}};
    std::map<StakeReportType, int> counts;
    int elsewhere = 0;
    const bool areKnown = !countStakes(bench.points, bench.units, stakeSourcesOf(bench), counts,
        &elsewhere); // writing tells what is wrong with the file
    for (const auto &[caption, type] : layouts)
        m_layouts->addRow({CLoadStr(caption), areKnown ? QString::number(counts[type]) : QString()}, int(type));
    m_list->setHeadingsShown(false);
    m_list->selectRow(0);
    connect(m_list, &GridView::chosen, this, &CCutSheetRpt::showMarked);
    auto *remark = new CStaticEx(CLoadStr(text::CutSheetElsewhere).arg(elsewhere));
    remark->setWordWrap(true);
    auto *content = new QWidget;
    auto *rows = new QVBoxLayout(content);
    rows->setContentsMargins({});
    rows->setSpacing(Theme::gap);
    rows->addWidget(remark);
    remark->setVisible(elsewhere > 0); // before it has its place it would be a window of its own
    rows->addWidget(m_list, 1);
    setContent(content);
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

/// Their rows say so in a column that few look at.
static QString remarkOnDesigns(const QSet<QString> &staked, const std::vector<LeftPoint> &left, int remark)
{
    QStringList names;
    for (const LeftPoint &point : left)
        if (staked.contains(point.name))
            names << point.name;
    return names.isEmpty() ? QString() : CLoadStr(remark).arg(shortList(names, mostToDo));
}

/// Those that were right when they were set. Their rows compare them with the present design, or with the last one.
QString CCutSheetRpt::remarkOnStakesOff() const
{
    std::vector<LastStake> stakes;
    std::vector<LeftPoint> left, behind;
    if (readLastStakes(m_bench.points, m_bench.units, stakeSourcesOf(m_bench), stakes)
        || readLeftPoints(m_bench.points, stakeSourcesOf(m_bench), left)
        || readLeftBehind(m_bench.points, m_bench.units, behind))
        return {};
    const std::vector<LeftPoint> leftOut = takeOut(left, &LeftPoint::isLeftOut);
    QSet<QString> besideNew;
    for (const LeftPoint &point : takeOut(left, &LeftPoint::isBesideNew))
        besideNew << point.name;
    QStringList standBesideNew, withoutDesign;
    for (const LastStake &stake : stakes) {
        if (designsOf({stake}).intersects(besideNew))
            standBesideNew << stake.name;
        if (stake.isDesignDeleted)
            withoutDesign << stake.name;
    }
    const QSet<QString> staked = designsOf(stakes);
    QStringList remarks{remarkOnDesigns(staked, left, text::StkLeftPoints),
        remarkOnDesigns(staked, leftOut, text::StkUnlisted),
        remarkOnDesigns(groundOf(stakes), leftOut, text::StkUnlistedGround),
        remarkOnDesigns(staked, behind, text::StkLeftBehind), adviceOnSaved(stakes, m_bench.units)};
    if (!standBesideNew.isEmpty())
        remarks << CLoadStr(text::ShapeBesideStaked).arg(shortList(standBesideNew, mostToDo));
    if (!withoutDesign.isEmpty())
        remarks << CLoadStr(text::StkDesignDeleted).arg(shortList(withoutDesign, mostToDo));
    const double tolerance = stakingTolerance(m_bench.settings, m_bench.units);
    std::erase_if(stakes, [tolerance](const LastStake &stake) {
        return (!stake.isOff(tolerance) || stake.isCheckBesideLine) && !stake.isDesignGone;
    });
    for (LastStake &stake : stakes) // its row has the right cut or fill
        stake.raisedBy = 0;
    remarks << adviceOn(stakes, tolerance, m_bench.units);
    remarks.removeAll(QString());
    return remarks.join(u'\n');
}

/// Of the marked layout.
void CCutSheetRpt::writeAndView(const QString &path, const QString &heading)
{
    const auto type = StakeReportType(m_layouts->rowData(std::max(0, m_list->selectedRow())).toInt());
    if (const auto failure = WriteStakeReport(m_bench.points, type, m_bench.units, path, stakeSourcesOf(m_bench)))
        return CPrompt(title()).ShowMessage(CLoadStr(text::CutSheetFailed) + u'\n' + failure->text);
    QStringList remarks
        = mixedHeights(m_bench.points, m_bench.units, stakeSourcesOf(m_bench), type).remarks(m_bench.job);
    if (const QString off = remarkOnStakesOff(); !off.isEmpty())
        remarks.prepend(off);
    if (const QStringList names = stakedAtSeveralElevations(m_bench.points, m_bench.units, stakeSourcesOf(m_bench));
        !names.isEmpty() && type != StakeReportType::Stations && type != StakeReportType::Slopes)
        remarks << CLoadStr(text::CutSheetElevations).arg(shortList(names, mostToDo));
    if (type == StakeReportType::Stations)
        remarks.prepend(CLoadStr(text::CutSheetAlong).arg(CLoadStr(text::CutSheetBoth)));
    if (type != StakeReportType::Slopes)
        remarks.prepend(CLoadStr(text::CutSheetSigns)); // not in the header, which has room for long names of files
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
