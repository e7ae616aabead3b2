#include "survey/control/ui/travclosedlg.h"

#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectsession.h"
#include "project/ui/recomputednotice.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_job.h"
#include "text_project_records.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QLocale>

CTravCloseDlg::CTravCloseDlg(Workbench &bench, const TraverseClosing &closing, const QStringList &stations)
    : m_bench(bench),
      m_closing(closing),
      m_traverse(stations)
{
    SetTitle(CLoadStr(text::TravCloseTitle));
    SetHelpPage(QStringLiteral("traverse_report.htm"));
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    m_values = form()->addValues({});
    form()->addHeading(CLoadStr(text::TravAdjust));
    const auto buttons = form()->addButtons({{CLoadStr(text::TravAngles), {}}, {CLoadStr(text::TravCoordinates), {}},
        {CLoadStr(text::TravElevations), {}}});
    connect(buttons[0], &CBtn::clicked, this, [this] {
        adjust(TraverseAdjustment::Angles, CLoadStr(text::TravAskAngles).arg(m_report->value(Row::Angular)));
    });
    connect(buttons[1], &CBtn::clicked, this, [this] {
        adjust(TraverseAdjustment::Coordinates, CLoadStr(text::TravAskCoordinates).arg(m_report->value(Row::Linear)));
    });
    connect(buttons[2], &CBtn::clicked, this, [this] {
        adjust(TraverseAdjustment::Elevations, CLoadStr(text::TravAskElevations).arg(m_report->value(Row::Vertical)));
    });
    for (CBtn *button : buttons)
        button->setEnabled(traverse().hasClosingPoint());
    buttons[0]->setEnabled(isDefined(traverse().angularMisclosure()));
    auto *undo = form()->addButtons({{CLoadStr(text::TravTakeBack), "arrow-counterclockwise"}}).first();
    connect(undo, &CBtn::clicked, this, &CTravCloseDlg::undoAdjustment);
    ComputeReport();
}

bool CTravCloseDlg::isAdjusted() const
{
    const CgPoint *end = m_bench.points.FindPoint(m_traverse.last());
    return end && end->getRole() == EnumSurveyRoleType::calculated;
}

Traverse CTravCloseDlg::traverse() const { return {pointsOf(m_traverse, m_bench.points), m_closing, isAdjusted()}; }

void CTravCloseDlg::ComputeReport()
{
    m_report.emplace(traverse(), m_bench.units, m_bench.job.scale.cogoCalc_getScaleFactor());
    QVector<ValueCard::Row> rows;
    for (int row = 0; row < ClosureReport::Rows; ++row)
        rows << ValueCard::Row{ClosureReport::label(Row(row)), m_report->value(Row(row))};
    m_values->setRows(rows);
}

void CTravCloseDlg::WriteReport(RawWriter &records) const
{
    for (const QString &line : m_report->lines(m_closing))
        records.WriteLine(line);
}

/// Returns the report with the time, because a traverse may be measured again.
QString CTravCloseDlg::history() const
{
    QStringList lines = m_report->lines(m_closing);
    for (QString &line : lines)
        line = line.trimmed();
    lines.first() += QStringLiteral("  ") + QLocale().toString(m_bench.job.now(), QLocale::ShortFormat);
    lines.insert(1, CLoadStr(text::TravPoints).arg(m_traverse.join(QStringLiteral(", "))));
    return lines.join(u'\n');
}

QString CTravCloseDlg::reportForHistory() const
{
    return isAdjusted() || !traverse().hasClosingPoint() ? QString() : history();
}

void CTravCloseDlg::adjust(TraverseAdjustment::Kind kind, const QString &question)
{
    const TraverseAdjustment adjustment{kind, m_closing, m_traverse};
    const std::vector<Pnt> adjusted = adjustment.adjust(traverse());
    const auto tell = [](const QString &text) { CPrompt(CLoadStr(text::TravAdjustCaption)).ShowMessage(text); };
    for (const QString &name : m_traverse) {
        if (!m_bench.points.PointExists(name))
            return tell(CLoadStr(text::TravPointGone).arg(name));
    }
    if (adjusted.empty())
        return tell(CLoadStr(traverse().length() > 0 ? text::TravNoElevation : text::TravNoLength));
    RawRecords records = m_bench.project.rawFile().records();
    WriteReport(records);
    adjustment.write(records, adjusted);
    CPrompt box(CLoadStr(text::TravAdjustCaption));
    box.SetHelpPage(QStringLiteral("traverse_adjustment.htm"));
    if (!box.confirmAction(question + u' ' + CLoadStr(text::TravMovesOthers), text::AnswerAdjust, text::AnswerCancel))
        return;
    QStringList report{history(), CLoadStr(adjustment.text())};
    for (const Pnt &point : adjusted)
        report << point.name + QStringLiteral("  ") + coordinatesText(m_bench.units, point);
    if (showRecomputed(m_bench.project, CLoadStr(text::TravAdjustCaption), m_bench.project.Adjust(records)))
        AppendCogoHistory(m_bench, report.join(u'\n'));
    ComputeReport();
}

/// Removes the adjustments, so that the points follow their sights again. This also helps after a correction, which
/// doesn't reach adjusted points.
void CTravCloseDlg::undoAdjustment()
{
    QStringList lines;
    auto failure = readRawLines(m_bench.project.rawFile(), lines);
    const RecordEdits edits = withoutAdjustments(lines, m_traverse);
    if (!failure && edits.isEmpty())
        return PassingNotice::showText(CLoadStr(text::NoPointHasMoved));
    failure = failure ? failure : m_bench.project.correct(edits);
    showRecomputed(m_bench.project, CLoadStr(text::TravAdjustCaption), failure);
    ComputeReport();
}

void CTravCloseDlg::OnCancel()
{
    RawRecords records = m_bench.project.rawFile().records();
    WriteReport(records);
    if (const auto failure = m_bench.project.rawFile().Append(records))
        CPrompt(title()).ShowMessage(failure->text);
    CXGDialog::OnCancel();
}
