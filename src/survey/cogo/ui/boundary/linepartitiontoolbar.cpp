#include "survey/cogo/ui/boundary/linepartitiontoolbar.h"

#include "project/projectcoding.h"
#include "shell/mappick.h"
#include "shell/ui/tools/toolresults.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

namespace {

constexpr double firstValue = 2;

/// A field for a whole number. A fraction is rounded down.
class CountField : public TypedField {
public:
    explicit CountField(const CSurveyUtility &units) : TypedField(units, NoMode) { }

protected:
    std::optional<double> read(const QString &text, QString *) const override
    {
        bool isNumber = false;
        const double number = text.toDouble(&isNumber);
        return isNumber && std::isfinite(number) ? std::optional(std::floor(number)) : std::nullopt;
    }
    QString shown(double value) const override { return QString::number(value, 'f', 0); }
};

} // namespace

CLinePartitionToolbar::CLinePartitionToolbar(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    m_method = addChoice(CLoadStr(text::DivideBy), {CLoadStr(text::DivideParts), CLoadStr(text::DivideSpacing)});
    m_values = {addField<CountField>(CLoadStr(text::DivideCount)),
        addField<DistanceField>(CLoadStr(text::DivideSpacing)), addField<AngleField>(CLoadStr(text::DivideAngle))};
    breakRow();
    setDefaultControl(addStoreButton(), Store);
    addCommand(text::CogoDone, "arrow-left", Back);
    setEscapeCommand(Back);
    connect(m_method, &QComboBox::currentIndexChanged, this, &CLinePartitionToolbar::OnMethodChanged);
}

void CLinePartitionToolbar::Activate(const MapPick &line)
{
    m_line = line;
    if (!vertex())
        return m_bench.commands.run(MapCommand::OpenLine, line);
    constexpr int angle = int(PartitionBy::Angle);
    if (!isArcKind(CFigures::GetSegmentType(vertex())))
        m_method->removeItem(angle);
    else if (m_method->count() == angle)
        m_method->addItem(CLoadStr(text::DivideAngle));
    OnMethodChanged();
    open();
}

PartitionBy CLinePartitionToolbar::method() const { return PartitionBy(m_method->currentIndex()); }

void CLinePartitionToolbar::OnMethodChanged()
{
    for (TypedField *field : m_values) {
        setShown(field, field == m_values[std::size_t(method())]);
        field->setValue(firstValue);
    }
    refresh();
}

FigureVertex CLinePartitionToolbar::vertex() const
{
    const FigureVertex start = m_bench.coding.figures().vertex(m_line.vertex);
    const int kind = CFigures::GetSegmentType(start);
    return kind >= Straight && kind <= LongArc ? start : FigureVertex();
}

ToolBar::Outcome CLinePartitionToolbar::recompute(scene::Key sketch)
{
    const FigureVertex start = vertex();
    if (!start)
        return {CLoadStr(text::BoundaryLineGone)};
    const Path segment = start.figure->segment(start.index);
    const auto side = sideAt(segment, 0);
    if (!side)
        return {CLoadStr(text::BoundaryNoLength)};
    drawPath(sketch, segment, {.weight = 3, .hasArrow = true});
    if (const QString problem = entryProblem(); !problem.isEmpty())
        return {problem};
    const double value = m_values[std::size_t(method())]->value().value_or(undefined);
    const auto places = partitionPoints(*side, method(), value, scale());
    if (!places)
        return {CLoadStr(text::DivideTooMany).arg(maxPartitionPoints)};
    m_places = *places;
    for (const PntXYZ &place : m_places)
        markResult(sketch, place);
    const QString length = m_bench.units.FormatDistance(side->length() / scale());
    return {CLoadStr(text::DivideSummary).arg(length).arg(m_places.size()), !m_places.empty()};
}

void CLinePartitionToolbar::store()
{
    const std::vector<PntXYZ> places = m_places; // a copy, because storing recomputes `m_places`
    QStringList stored;
    if (const auto failure = StorePartition(m_bench.project, m_bench.coding, vertex(), places, stored))
        return CPrompt(CLoadStr(text::LinePartition)).ShowMessage(failure->text);
    showStoredNotice(stored);
    end();
}

void CLinePartitionToolbar::run(int)
{
    end();
    if (vertex())
        m_bench.commands.run(MapCommand::OpenLine, m_line);
}
