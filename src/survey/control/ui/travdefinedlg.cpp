#include "survey/control/ui/travdefinedlg.h"

#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/tools/selectpointbar.h"
#include "survey/control/ui/travclosedlg.h"
#include "survey/setup/setupcommit.h"
#include "text_control.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/pagestack.h"

namespace {

constexpr double nearMetres = 3;
const QString sketchName = QStringLiteral("traverse");

} // namespace

CTravDefineDlg::CTravDefineDlg(Workbench &bench, TraverseClosing &closing) : m_bench(bench), m_closing(closing)
{
    SetTitle(CLoadStr(text::TravTitle));
    SetHelpPage(QStringLiteral("traverse_report.htm"));
    SetOkButton(CLoadStr(text::TravReport), QStringLiteral("journal-text"));
    SetCancelButton(CLoadStr(text::ControlDone));

    followTraverse(bench.points, bench.job);
    const std::vector<Pnt> points = traversePoints(bench.job, bench.points);
    okButton()->setEnabled(!points.empty());
    const Pnt station = points.empty() ? Pnt() : points[points.size() - 2];
    const Pnt foresight = points.empty() ? Pnt() : points.back();
    form()->addNote(points.empty() ? CLoadStr(text::TravNone)
                                   : CLoadStr(text::TravFirstStation).arg(points.front().name) + u'\n'
                + CLoadStr(text::TravLastStation).arg(station.name) + u'\n'
                + CLoadStr(text::TravLastForesight).arg(foresight.name));

    m_kind = form()->addCombo(CLoadStr(text::TravCloses),
        {CLoadStr(text::TravOnStation), CLoadStr(text::TravOnForesight), CLoadStr(text::TravOnAzimuth)}, closing.kind);
    m_station = addField<KnownPointField>(*form(), CLoadStr(text::TravStation), bench.units);
    m_backsight = addField<KnownPointField>(*form(), CLoadStr(text::ClosureBacksight), bench.units);
    m_azimuth = addField<DirectionField>(*form(), CLoadStr(text::TravAzimuth), bench.units);
    const auto picks = form()->addButtons(
        {{CLoadStr(text::TravPickStation), "hand-index"}, {CLoadStr(text::TravPickBacksight), "hand-index"}});
    m_pickBacksight = picks.last();

    // What the surveyor chose stays; what was proposed belongs to the end that the traverse had then.
    const auto propose = [this](const std::optional<Pnt> &chosen, QString &proposed, const Pnt &end) {
        if (chosen && chosen->name != proposed && m_bench.points.PointExists(chosen->name))
            return chosen->name;
        const double limit = m_bench.units.ConvertDistance(nearMetres, unit::Metre, unit::Display);
        return proposed = FindNearestOtherPoint(m_bench.points, end, limit).value_or(Pnt()).name;
    };
    m_station->setText(propose(closing.station, closing.proposedStation, station));
    m_backsight->setText(propose(closing.backsight, closing.proposedBacksight, foresight));
    m_azimuth->setValue(closing.typedAzimuth);
    RefreshClosing();

    connect(m_kind, &QComboBox::currentIndexChanged, this, &CTravDefineDlg::RefreshClosing);
    for (QLineEdit *field : std::initializer_list<QLineEdit *>{m_station, m_backsight, m_azimuth})
        connect(field, &QLineEdit::textChanged, this, &CTravDefineDlg::RefreshClosing);
    connect(picks.first(), &CBtn::clicked, this, [this] { pickInto(m_station, text::TravTapStation); });
    connect(picks.last(), &CBtn::clicked, this, [this] { pickInto(m_backsight, text::TravTapBacksight); });
}

void CTravDefineDlg::RefreshClosing()
{
    m_closing.kind = TraverseClosing::Kind(m_kind->currentIndex());
    const bool isByAzimuth = m_closing.kind == TraverseClosing::OnAzimuth;
    m_closing.station = m_station->point();
    m_closing.backsight = isByAzimuth ? std::nullopt : m_backsight->point();
    if (!isByAzimuth) {
        const QSignalBlocker quiet(m_azimuth);
        m_azimuth->setValue(m_closing.azimuth());
    }
    m_closing.typedAzimuth = m_azimuth->value().value_or(undefined);
    form()->setShown(m_backsight, !isByAzimuth);
    form()->setShown(m_azimuth, isByAzimuth);
    m_pickBacksight->setEnabled(!isByAzimuth);
}

void CTravDefineDlg::DrawTraverse()
{
    std::vector<Pnt> points = traversePoints(m_bench.job, m_bench.points);
    if (const Pnt &backsight = m_bench.job.station.traverse.backsight; crds_xyDefined(backsight))
        points.insert(points.begin(), backsight);
    const scene::Key sketch = m_bench.model.OpenSketch(sketchName);
    for (std::size_t end = 1; end < points.size(); ++end)
        m_bench.model.InsertSketchLine(
            sketch, points[end - 1], points[end], {.pattern = scene::linePattern(u"- -"), .weight = 2});
}

void CTravDefineDlg::pickInto(PointField *field, int prompt)
{
    DrawTraverse();
    m_bench.frame.pages().stepAside();
    ToolBar::of<CSelectPointToolbar>(m_bench).start(
        CLoadStr(prompt), {},
        [&bench = m_bench, field = QPointer(field)](const std::optional<QString> &name) {
            bench.model.DeleteSketch(sketchName);
            bench.map.UpdateSafe();
            bench.frame.pages().comeBack();
            if (name && field)
                field->setText(*name);
        },
        pickModeFor(*field));
}

void CTravDefineDlg::OnOK()
{
    RefreshClosing();
    const bool isByAzimuth = m_closing.kind == TraverseClosing::OnAzimuth;
    if (!m_station->name().isEmpty() && !m_station->require())
        return;
    if (isByAzimuth ? !m_azimuth->readOptionalInto(m_closing.typedAzimuth)
                    : !m_backsight->name().isEmpty() && !m_backsight->require())
        return;
    if (m_closing.kind == TraverseClosing::OnForesight && !m_closing.backsight) {
        m_bench.questions.tell(title(), CLoadStr(text::TravNeedsPoint));
        return form()->refuse(m_backsight);
    }
    CTravCloseDlg(m_bench, m_closing).DoModal();
}
