#include "survey/control/ui/travdefinedlg.h"

#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/projectsession.h"
#include "shell/ui/tools/selectpointbar.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/control/ui/travclosedlg.h"
#include "survey/setup/setupcommit.h"
#include "text_control.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

static const QString traverseSketch = QStringLiteral("traverse");

static double limit(const CSurveyUtility &units)
{
    constexpr double nearMetres = 3;
    return units.fromMetres(nearMetres);
}

CTravDefineDlg::CTravDefineDlg(Workbench &bench, TraverseClosing &closing) : m_bench(bench), m_closing(closing)
{
    SetTitle(CLoadStr(text::TravTitle));
    SetHelpPage(QStringLiteral("traverse_report.htm"));
    SetOkButton(CLoadStr(text::TravReport), QStringLiteral("journal-text"));
    SetDoneButton();

    reloadTraverse(bench.points, bench.job);
    m_traverse = traverseOf(bench.job);
    form()->addNote(stationsText());
    okButton()->setEnabled(!m_traverse.isEmpty());
    m_kind = form()->addCombo(CLoadStr(text::TravCloses),
        {CLoadStr(text::TravOnStation), CLoadStr(text::TravOnForesight), CLoadStr(text::TravOnAzimuth)}, closing.kind);
    m_station = addField<PointField>(*form(), CLoadStr(text::TravStation), bench.units);
    m_backsight = addField<PointField>(*form(), CLoadStr(text::ClosureBacksight), bench.units);
    m_azimuth = addField<DirectionField>(*form(), CLoadStr(text::TravAzimuth), bench.units);
    const auto picks = form()->addButtons(
        {{CLoadStr(text::TravPickStation), "hand-index"}, {CLoadStr(text::TravPickBacksight), "hand-index"}});
    m_pickStation = picks.first();
    m_pickBacksight = picks.last();

    const QString lastShot = m_traverse.value(m_traverse.size() - 1);
    if (closing.lastShot != lastShot) // another traverse, or this one has continued since
        closing = {.lastShot = lastShot};
    m_kind->setCurrentIndex(closing.kind);
    m_azimuth->setValue(closing.typedAzimuth);
    if (!m_traverse.isEmpty())
        propose();
    RefreshClosing();

    connect(m_kind, &QComboBox::currentIndexChanged, this, &CTravDefineDlg::RefreshClosing);
    for (QLineEdit *field : std::initializer_list<QLineEdit *>{m_station, m_backsight, m_azimuth})
        connect(field, &QLineEdit::textChanged, this, &CTravDefineDlg::RefreshClosing);
    connect(m_pickStation, &CBtn::clicked, this, [this] { pickInto(m_station, text::TravTapStation); });
    connect(m_pickBacksight, &CBtn::clicked, this, [this] { pickInto(m_backsight, text::TravTapBacksight); });
}

QString CTravDefineDlg::stationsText() const
{
    if (m_traverse.isEmpty())
        return CLoadStr(text::TravNone);
    const QStringList lines{CLoadStr(text::TravFirstStation).arg(m_traverse.first()),
        CLoadStr(text::TravLastStation).arg(m_traverse[m_traverse.size() - 2]),
        CLoadStr(text::TravLastForesight).arg(m_traverse.last())};
    return lines.join(u'\n');
}

/// Proposes known points near the last station and the end, unless the surveyor chose others before.
void CTravDefineDlg::propose()
{
    const std::vector<Pnt> points = pointsOf(m_traverse, m_bench.points);
    const auto name = [this](const std::optional<Pnt> &chosen, const Pnt &end) {
        const bool isChosen = chosen && m_bench.points.PointExists(chosen->name);
        return (isChosen ? chosen : FindNearestOtherPoint(m_bench.points, end, limit(m_bench.units)))
            .value_or(Pnt())
            .name;
    };
    const QSignalBlocker quiet[] = {QSignalBlocker(m_station), QSignalBlocker(m_backsight)};
    m_station->setText(name(m_closing.station, points[points.size() - 2]));
    m_backsight->setText(name(m_closing.backsight, points.back()));
}

void CTravDefineDlg::RefreshClosing()
{
    m_closing.kind = TraverseClosing::Kind(m_kind->currentIndex());
    const bool isByAzimuth = m_closing.kind == TraverseClosing::OnAzimuth,
               isOnStation = m_closing.kind != TraverseClosing::OnForesight;
    m_closing.station = isOnStation ? m_station->point() : std::nullopt;
    m_closing.backsight = isByAzimuth ? std::nullopt : m_backsight->point();
    if (!isByAzimuth) {
        const QSignalBlocker quiet(m_azimuth);
        m_azimuth->setValue(m_closing.azimuth());
    }
    m_closing.typedAzimuth = m_azimuth->value().value_or(undefined);
    form()->setShown(m_station, isOnStation);
    form()->setShown(m_backsight, !isByAzimuth);
    form()->setShown(m_azimuth, isByAzimuth);
    m_pickStation->setEnabled(isOnStation);
    m_pickBacksight->setEnabled(!isByAzimuth);
}

void CTravDefineDlg::DrawTraverse()
{
    std::vector<Pnt> points = pointsOf(m_traverse, m_bench.points);
    const TscStat::Traverse &known = m_bench.job.station.traverse;
    if (!points.empty() && known.occupied.name == points.front().name && crds_xyDefined(known.backsight))
        points.insert(points.begin(), known.backsight);
    const scene::Key sketch = m_bench.model.OpenSketch(traverseSketch);
    for (std::size_t end = 1; end < points.size(); ++end)
        m_bench.model.InsertSketchLine(
            sketch, points[end - 1], points[end], {.pattern = scene::linePattern(u"- -"), .weight = 2});
}

void CTravDefineDlg::pickInto(PointField *field, int prompt)
{
    DrawTraverse();
    m_bench.frame.pages().hidePages();
    ToolBar::of<CSelectPointToolbar>(m_bench).start(
        CLoadStr(prompt), {}, [&bench = m_bench, field = QPointer(field)](const std::optional<QString> &name) {
            bench.model.DeleteSketch(traverseSketch);
            bench.map.UpdateSafe();
            bench.frame.pages().restorePages();
            if (name && field)
                field->setText(*name);
        });
}

void CTravDefineDlg::OnOK()
{
    RefreshClosing();
    const bool isByAzimuth = m_closing.kind == TraverseClosing::OnAzimuth;
    const bool isOnForesight = m_closing.kind == TraverseClosing::OnForesight;
    if (!isOnForesight && !m_station->name().isEmpty() && !m_station->require())
        return;
    if (isByAzimuth ? !m_azimuth->readOptionalInto(m_closing.typedAzimuth)
                    : !m_backsight->name().isEmpty() && !m_backsight->require())
        return;
    if (isOnForesight && !m_closing.backsight) {
        CPrompt(title()).ShowMessage(CLoadStr(text::TravNeedsPoint));
        return form()->refuse(m_backsight);
    }
    CTravCloseDlg report(m_bench, m_closing, m_traverse);
    report.DoModal();
    m_lastReport = report.reportForHistory();
}

/// Adds only the last report to the history. Earlier ones were attempts with other points.
void CTravDefineDlg::OnCancel()
{
    if (!m_lastReport.isEmpty())
        AppendCogoHistory(m_bench, m_lastReport);
    CXGDialog::OnCancel();
}
