#include "survey/cogo/ui/cogobar.h"

#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "shell/ui/quillmarkview.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/forms/formfield.h"

#include <QTimer>

namespace {

constexpr int resultColour = 3; // index in the palette of the map
constexpr double markerSize = 3;

} // namespace

EnteredPointField::EnteredPointField(const CSurveyUtility &units, int modes) : PointField(units, modes)
{
    connect(this, &PointField::settled, this, &EnteredPointField::scheduleEntered);
    // The tick of the key pad emits this signal, too.
    connect(this, &QLineEdit::editingFinished, this, &EnteredPointField::scheduleEntered);
    connect(this, &QLineEdit::textEdited, this, [this] {
        if (!isModified()) // set by a tap on the map, not typed
            scheduleEntered();
    });
}

void EnteredPointField::showName(const QString &name)
{
    m_reportedName = name;
    setText(name);
}

void EnteredPointField::ModeReturn(const QString &text, double value)
{
    PointField::ModeReturn(text, value);
    scheduleEntered();
}

void EnteredPointField::focusOutEvent(QFocusEvent *event)
{
    PointField::focusOutEvent(event);
    if (!isFetching())
        scheduleEntered();
}

void EnteredPointField::scheduleEntered()
{
    m_isCallPending = true;
    QTimer::singleShot(0, this, &EnteredPointField::callEnteredIfPending);
}

void EnteredPointField::callEnteredIfPending()
{
    if (std::exchange(m_isCallPending, false) && isVisible() && !isAsking()
        && std::exchange(m_reportedName, name()) != name() && entered)
        entered();
}

void CogoBar::finishEntries()
{
    for (EnteredPointField *field : std::as_const(m_enteredPoints))
        field->callEnteredIfPending();
}

double CogoBar::scale() const { return m_bench.job.scale.cogoCalc_getScaleFactor(); }

CBtn *CogoBar::addCommand(int caption, const QString &icon, int command, int tip)
{
    CBtn *button = addButton(CLoadStr(caption), icon, command);
    if (tip)
        button->setTip(CLoadStr(tip));
    return button;
}

CBtn *CogoBar::addIconCommand(int name, const QString &icon, int command)
{
    CBtn *button = addButton({}, icon, command);
    button->setAccessibleName(CLoadStr(name));
    button->setTip(CLoadStr(name));
    return button;
}

CBtn *CogoBar::addSmallDoneButton() { return addIconCommand(text::CogoDone, "arrow-left", Escape); }

EnteredPointField *CogoBar::addEnteredPoint(int label, std::function<void()> entered)
{
    auto *field = addField<EnteredPointField>(CLoadStr(label));
    field->entered = std::move(entered);
    m_enteredPoints.append(field);
    return field;
}

void CogoBar::setLabel(QWidget *field, int label) { FormField::of(field)->setLabel(CLoadStr(label)); }

void CogoBar::focus(CEditEx *field)
{
    field->setFocus();
    field->selectAll();
}

void CogoBar::setTitle(const QString &title)
{
    m_bench.view.showHint(title);
    m_bench.map.UpdateSafe();
}

void CogoBar::showResult(const QString &title, const QString &report, const QStringList &figures)
{
    ResultSheet sheet = ResultSheet::ofReport(report, title);
    for (const QString &label : figures)
        sheet.enlarge(label);
    ResultPage(title, sheet, &m_bench.frame).DoModal();
}

QStringList CogoBar::sourcePoints() const
{
    QStringList names;
    for (const PointField *field : findChildren<PointField *>())
        if (field->isVisibleTo(this))
            names << field->name();
    return names + sourcePointsOfValues();
}

QStringList CogoBar::sourcePointsOfValues() const
{
    QStringList names;
    for (const TypedField *field : findChildren<TypedField *>())
        if (field->isVisibleTo(this))
            names << field->points();
    return names;
}

QString CogoBar::entryProblem() const
{
    for (const PointField *field : findChildren<PointField *>()) {
        if (field->isVisibleTo(this) && !field->name().isEmpty() && !field->point())
            return CLoadStr(text::CogoNoSuchPoint).arg(field->name());
    }
    for (const TypedField *field : findChildren<TypedField *>()) {
        if (field->isVisibleTo(this) && !field->isBlank() && !field->value())
            return CLoadStr(text::CogoNotReadable).arg(field->accessibleName());
    }
    return {};
}

void CogoBar::markKnown(scene::Key sketch, const PntXYZ &place)
{
    if (crds_xyDefined(place))
        m_bench.model.InsertSketchMarker(sketch, place, scene::Colour::Accent, "(*)", markerSize);
}

void CogoBar::markResult(scene::Key sketch, const PntXYZ &place, const QString &label)
{
    m_bench.model.InsertSketchMarker(sketch, place, resultColour, "(*)", markerSize);
    if (!label.isEmpty())
        m_bench.model.InsertText(sketch, place, label);
}

void CogoBar::drawPath(scene::Key sketch, const Path &path, const SketchLine &look)
{
    SketchLine plain = look;
    plain.hasArrow = false;
    m_bench.coding.figures().DrawFigure(path, m_bench.model.CreateLineStyleSegment(sketch, plain), look.hasArrow);
}

SketchLine CogoBar::constructionLineStyle()
{
    return {.colour = scene::Colour::Soft, .pattern = scene::LinePattern::Dashed};
}
