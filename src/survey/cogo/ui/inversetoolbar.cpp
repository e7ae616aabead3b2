#include "survey/cogo/ui/inversetoolbar.h"

#include "job/points/pointstore.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoordsys.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "text_answers.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/forms/formfield.h"
#include "units/surveyutility.h"

#include <QTimer>

CInverseToolbar::CInverseToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    const auto update = [this] { UpdateSelection(); };
    addOutcome();
    m_from = addEnteredPoint(text::CogoFrom, update);
    m_third = addEnteredPoint(text::CogoCentre, update);
    m_to = addEnteredPoint(text::CogoTo, update);
    m_mode
        = addChoice(CLoadStr(text::InverseMode), {CLoadStr(text::InverseChained), CLoadStr(text::InverseFixedStart)});
    m_kind = addChoice(CLoadStr(text::CogoKind),
        {CLoadStr(text::CogoLine), CLoadStr(text::CogoArcRight), CLoadStr(text::CogoArcLeft),
            CLoadStr(text::CogoArcThrough)});
    m_report = addCommand(text::CogoReport, "journal-text", ShowLeg);
    m_done = addSmallDoneButton();
    connect(m_from, &QLineEdit::editingFinished, this, [this] {
        if (m_externalStart && m_from->name() == m_externalStart->name)
            // The start belongs to a design or drawing. It is valid, though no stored point has its name.
            FormField::of(m_from)->setError(false);
    });
    connect(m_kind, &QComboBox::currentIndexChanged, this, &CInverseToolbar::showKind);
    connect(m_mode, &QComboBox::currentIndexChanged, this, [this] {
        m_selection.clear();
        UpdateSelection();
    });
    showKind();
}

void CInverseToolbar::Activate(const std::optional<Pnt> &start)
{
    m_selection.clear();
    m_last = m_lastStraight = {};
    m_externalStart = start && start->id == 0 ? start : std::nullopt;
    if (m_externalStart)
        m_externalStart->name = CLoadStr(text::InverseForeignStart);
    m_kind->setCurrentIndex(0);
    m_from->showName(m_externalStart ? m_externalStart->name : start ? start->name : QString());
    m_third->showName({});
    m_to->showName({});
    open();
    UpdateSelection();
}

void CInverseToolbar::fetchFor(CEditEx &field, int mode)
{
    Activate();
    m_requestingField = &field;
    m_asksDirection = mode & (CEditEx::DirectionFromMap | CEditEx::SecondDirectionFromMap);
}

PointLineKind CInverseToolbar::kind() const { return PointLineKind(m_kind->GetSelectedData()); }

std::optional<Pnt> CInverseToolbar::pointNamed(const QString &name) const
{
    if (m_externalStart && name == m_externalStart->name)
        return m_externalStart;
    return m_bench.points.pointRecord(name);
}

std::optional<Path> CInverseToolbar::segmentOf(const QString &from, const InverseSelect &leg) const
{
    const auto start = pointNamed(from), end = pointNamed(leg.point), third = pointNamed(leg.third);
    if (!start || !end)
        return std::nullopt;
    if (leg.kind == PointLineKind::Straight) // also between points that coincide in plan
        return Path{{{*start}, {*end}}};
    return third ? lineFromPoints(leg.kind, *start, *end, *third) : std::nullopt;
}

void CInverseToolbar::showKind()
{
    setShown(m_third, kind() != PointLineKind::Straight);
    setLabel(m_third, kind() == PointLineKind::ArcThrough ? text::CogoOnArc : text::CogoCentre);
    askForNextPoint();
}

void CInverseToolbar::UpdateSelection()
{
    m_refusal.clear();
    const auto from = pointNamed(m_from->name());
    const bool isChained = m_mode->GetSelectedData() == Chained;
    if (!from)
        m_selection.clear();
    else if (m_selection.empty() || from->name != (isChained ? m_selection.back() : m_selection.front()).point)
        m_selection = {{from->name}};
    const bool hasNewLeg = from && addLeg();
    refresh();
    if (hasNewLeg)
        AppendCogoHistory(m_bench, m_last.report);
    askForNextPoint();
}

bool CInverseToolbar::addLeg()
{
    const bool isChained = m_mode->GetSelectedData() == Chained, isArc = kind() != PointLineKind::Straight;
    const auto to = pointNamed(m_to->name());
    const bool hasThird = isArc && pointNamed(m_third->name());
    if (!isChained && (to || hasThird))
        m_selection.resize(1);
    if (!to || (isArc && !hasThird))
        return false;
    const InverseSelect leg{to->name, kind(), m_third->name()};
    m_to->showName({});
    m_third->showName({});
    if (!segmentOf(m_selection.back().point, leg)) {
        m_refusal = CLoadStr(text::CogoPointsCoincide);
        return false;
    }
    m_selection.push_back(leg);
    if (isChained)
        m_from->showName(leg.point);
    return true;
}

std::optional<bool> CInverseToolbar::makesNextLeg() const
{
    const bool isArc = kind() != PointLineKind::Straight;
    if (m_to->name().isEmpty() && (!isArc || m_third->name().isEmpty()))
        return std::nullopt;
    return pointNamed(m_from->name()) && pointNamed(m_to->name()) && (!isArc || pointNamed(m_third->name()));
}

void CInverseToolbar::askForNextPoint()
{
    if (!isInFront())
        return;
    const bool needsThird = kind() != PointLineKind::Straight && !pointNamed(m_third->name());
    EnteredPointField *next = m_selection.empty() ? m_from : needsThird ? m_third : m_to;
    focus(next);
    pickInto(next);
}

// Returns the legs after the last one that lost a point. So the leg that is shown and recorded is always the one that
// was added last.
std::vector<Path> CInverseToolbar::segments() const
{
    std::vector<Path> legs;
    for (std::size_t i = 1; i < m_selection.size(); ++i) {
        const auto leg = segmentOf(m_selection[i - 1].point, m_selection[i]);
        if (leg)
            legs.push_back(*leg);
        else
            legs.clear();
    }
    return legs;
}

ToolBar::Outcome CInverseToolbar::recompute(scene::Key sketch)
{
    const std::vector<Path> legs = segments();
    if (legs.empty() && m_selection.size() > 1) // a point of the last leg was deleted
        m_last = m_lastStraight = {};
    if (!legs.empty()) {
        InverseRun run(m_bench.units, scale(), legs.front().vertices.front().point);
        for (const Path &leg : legs) {
            m_last = run.add(leg);
            if (leg.vertices.size() == 2) {
                m_lastStraight = m_last;
                m_straightEnds = leg.vertices.front().point.name + ".." + leg.vertices.back().point.name;
            }
        }
        addRemark();
    }
    DrawSketch(sketch, legs);
    // The report shows the last leg. It is disabled while the fields hold an entry that makes no new leg.
    m_report->setEnabled(makesNextLeg().value_or(m_refusal.isEmpty() && !m_last.report.isEmpty()));
    updateDoneButton();
    for (const EnteredPointField *field : {m_from, m_third, m_to}) {
        if (!field->name().isEmpty() && !pointNamed(field->name()))
            return {CLoadStr(text::CogoNoSuchPoint).arg(field->name())};
    }
    if (!m_refusal.isEmpty())
        return {m_refusal};
    return {m_last.summary.isEmpty() ? CLoadStr(text::InverseTitle) : m_last.summary};
}

/// Inserts the remark about map values below the title of the last report.
void CInverseToolbar::addRemark()
{
    if (const QString onMap = mapNote(scale(), m_bench.coordSys.scaleExample()); !onMap.isEmpty())
        m_last.report.insert(m_last.report.indexOf(u'\n') + 1, onMap + u'\n');
}

double CInverseToolbar::askedValue() const
{
    if (makesNextLeg() || !m_refusal.isEmpty())
        return undefined;
    return m_asksDirection ? m_lastStraight.azimuth : m_lastStraight.length;
}

/// Turns the Done button into Use if a field waits for a value and there is one.
void CInverseToolbar::updateDoneButton()
{
    const auto next = kind() == PointLineKind::Straight ? makesNextLeg() : std::nullopt;
    const bool hasAnswer = m_requestingField && next.value_or(isDefined(askedValue()));
    m_done->setText(hasAnswer ? CLoadStr(text::AnswerUse) : QString());
    m_done->setAccessibleName(CLoadStr(hasAnswer ? text::AnswerUse : text::CogoDone));
    m_done->SetIcon(hasAnswer ? "check-lg" : "arrow-left");
    m_done->setRole(hasAnswer ? CBtn::Primary : CBtn::Plain);
}

void CInverseToolbar::DrawSketch(scene::Key sketch, const std::vector<Path> &legs)
{
    if (const auto start = m_selection.empty() ? std::nullopt : pointNamed(m_selection.front().point))
        markKnown(sketch, *start);
    for (const Path &leg : legs) {
        const bool isLast = &leg == &legs.back();
        drawPath(sketch, leg,
            {.colour = isLast ? scene::Colour::Accent : scene::Colour::Soft, .weight = 2, .hasArrow = isLast});
    }
    if (const auto third = pointNamed(m_third->name()))
        markResult(sketch, *third);
}

void CInverseToolbar::run(int)
{
    if (m_report->isEnabled()) // the tap may have completed an entry that makes no leg, and so disabled the report
        showResult(CLoadStr(text::InverseTitle), m_last.report,
            {CLoadStr(text::CogoDirection), CLoadStr(text::InverseHorizontal)});
}

void CInverseToolbar::ended()
{
    const QPointer<CEditEx> field = std::exchange(m_requestingField, nullptr);
    if (!field)
        return;
    const double value = askedValue();
    const QString shown = !isDefined(value) ? field->text()
        : qobject_cast<TypedField *>(field) ? m_straightEnds
        : m_asksDirection                   ? directionText(m_bench.units, value)
                                            : m_bench.units.FormatDistance(value);
    // Delayed, because the bar with the field must be in front again before the field gets the value.
    QTimer::singleShot(0, field, [field, shown, value] { field->ModeReturn(shown, value); });
}
