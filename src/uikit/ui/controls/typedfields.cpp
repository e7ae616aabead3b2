#include "uikit/ui/controls/typedfields.h"

#include "foundation/writtennumbers.h"
#include "text_fields.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/kitservices.h"
#include "units/parseengine.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QScopedValueRollback>
#include <QTimer>

namespace {

void mark(QWidget *editor)
{
    if (FormField *field = FormField::of(editor))
        field->setError(true);
}

/// Marks the entry as wrong, selects it and gives it the focus.
void refuse(QLineEdit *editor)
{
    for (QWidget *parent = editor->parentWidget(); parent; parent = parent->parentWidget()) {
        if (auto *form = qobject_cast<CForm *>(parent))
            return form->refuse(editor);
    }
    mark(editor);
    editor->setFocus();
    editor->selectAll();
}

/// Returns the help page that explains what can be typed into `field`; empty if there is none.
QString typingHelp(const TypedField *field)
{
    if (dynamic_cast<const DistanceField *>(field) || dynamic_cast<const StationField *>(field))
        return QStringLiteral("Distance_Recall.htm");
    if (dynamic_cast<const DirectionField *>(field) || dynamic_cast<const AngleField *>(field))
        return QStringLiteral("Direction_and_Angle_Recall.htm");
    return {};
}

} // namespace

TypedField::TypedField(const CSurveyUtility &units, int modes) : m_units(units)
{
    Init(FromKeyPad | modes);
    setTyping(Numbers);
    connect(this, &QLineEdit::editingFinished, this, &TypedField::showAsUnderstood);
    connect(this, &QLineEdit::textEdited, this, [this](const QString &text) {
        m_exact = undefined;
        bool isNumber = false;
        text.toDouble(&isNumber);
        const bool isClear = isNumber && !unit().isEmpty(); // a plain number beside its unit needs no explanation
        const auto typed = isClear ? std::nullopt : value();
        KeyPadSheet::setReading(*this, typed ? shown(*typed) : QString());
    });
}

std::optional<double> TypedField::value() const
{
    if (isExact())
        return m_exact;
    return isBlank() ? std::nullopt : read(withDecimalPoints(text()), nullptr);
}

void TypedField::hold(double value, const QStringList &points)
{
    m_exact = value;
    m_points = points;
    m_exactText = shown(value);
    setText(m_exactText);
}

QStringList TypedField::points() const
{
    return isExact() ? m_points : pointsNamedIn(withDecimalPoints(text()), m_units);
}

/// Shows how the entry was understood, or marks it if it cannot be read.
void TypedField::showAsUnderstood()
{
    if (const auto typed = value()) {
        const bool isTyped = isModified(); // kept, because CXGDialog::hasOpenEdit() looks for typed values
        hold(*typed, points());
        setModified(isTyped);
    } else if (!isBlank())
        mark(this);
}

void TypedField::onNegativeEntry(const std::function<void()> &chooseNegative)
{
    connect(this, &QLineEdit::textChanged, this, [this, chooseNegative] {
        if (value().value_or(0) < 0)
            chooseNegative();
    });
    connect(this, &QLineEdit::editingFinished, this, [this] {
        if (const double typed = value().value_or(0); typed < 0)
            setValue(-typed);
    });
}

bool TypedField::readInto(double &target)
{
    if (const auto typed = value()) {
        target = *typed;
        return true;
    }
    QString reason = CLoadStr(text::FieldNeedsValue);
    if (!isBlank())
        read(text(), &reason);
    CPrompt refusal(accessibleName());
    refusal.SetHelpPage(typingHelp(this));
    refusal.ShowMessage(reason);
    refuse(this);
    return false;
}

bool TypedField::readOptionalInto(double &target)
{
    if (!isBlank())
        return readInto(target);
    target = undefined;
    return true;
}

void TypedField::refreshUnits()
{
    if (FormField *field = FormField::of(this))
        field->setUnit(unitText());
    if (isExact())
        hold(m_exact, m_points);
}

void TypedField::ModeReturn(const QString &text, double value)
{
    const bool isKept = !isDefined(value) && isDefined(m_exact) && text == m_exactText;
    const double exact = isKept ? m_exact : value;
    const QStringList points = isKept ? m_points : pointsNamedIn(text, m_units);
    CEditEx::ModeReturn(isDefined(exact) ? shown(exact) : text, value);
    if (!isDefined(exact))
        return;
    hold(exact, points);
    emit textChanged(m_exactText); // emitted even if the text is the same, since the value may have changed
}

DistanceField::DistanceField(const CSurveyUtility &units, int modes)
    : TypedField(units, modes & DistanceFromMap ? modes | FromInstrument : modes)
{
    setUnit(DistanceField::unitText());
}

std::optional<double> DistanceField::read(const QString &text, QString *reason) const
{
    return m_units.RecallDistance(text, unit::Display, unit::Display, false, reason);
}

QString DistanceField::shown(double value) const
{
    const QString text = m_units.FormatDistance(value);
    // Leaves out the unit sign, because the unit stands beside the field.
    return unitText().isEmpty() || text.isEmpty() ? text : text.chopped(1);
}

QString DistanceField::unitText() const { return lengthUnitName(m_units.GetDistanceUnits()); }

std::optional<double> StationField::read(const QString &text, QString *reason) const
{
    return m_units.RecallDistance(text, unit::Display, unit::Display, false, reason, true, false);
}

QString StationField::shown(double value) const { return m_units.FormatDistance(value, true); }

std::optional<double> DirectionField::read(const QString &text, QString *reason) const
{
    const auto counted = m_units.RecallDirection(text, unit::Display, unit::Degrees, false, reason);
    // South azimuths differ from north azimuths by half a turn, so the same function converts in both directions.
    return counted ? std::optional(normang(m_units.ApplyDirectionType(*counted))) : std::nullopt;
}

QString DirectionField::shown(double value) const
{
    return withSpacedUnits(m_units.FormatAngle(m_units.ApplyDirectionType(value), true));
}

std::optional<double> AngleField::read(const QString &text, QString *reason) const
{
    return m_units.RecallDirection(text, unit::Display, unit::Degrees, false, reason, true, true, true);
}

QString AngleField::shown(double value) const { return withSpacedUnits(m_units.FormatAngle(value)); }

PointField::PointField(const CSurveyUtility &units, int modes) : m_units(units)
{
    Init(modes);
    setPlaceholderText({});
    connect(this, &QLineEdit::editingFinished, this, [this] {
        if (!name().isEmpty() && !point())
            mark(this);
    });
    connect(this, &QLineEdit::textEdited, this, [this] { m_declined.clear(); });
    // Deferred, because another listener of the key may close the window.
    connect(this, &QLineEdit::returnPressed, this,
        [this] { QTimer::singleShot(0, this, [this, isTyped = isModified()] { checkName(isTyped); }); });
}

void PointField::checkName(bool isTyped)
{
    if (!isVisible() || m_isAsking)
        return;
    if (!pointOrDesign() && isTyped && m_reportsUnknownPoint)
        pointOrShowError(CLoadStr(text::FieldNoSuchPoint).arg(name()));
    emit settled();
}

std::optional<Pnt> PointField::point() const
{
    return name().isEmpty() ? std::nullopt : m_units.FindPoint(name(), false);
}

std::optional<Pnt> PointField::pointOrDesign()
{
    const QString typed = name();
    if (typed.isEmpty() || point() || std::exchange(m_declined, typed) == typed)
        return point();
    const QScopedValueRollback asking(m_isAsking, true);
    if (const auto stored = KitServices::current().StoreDesignPoint(typed, accessibleName())) {
        m_declined.clear();
        setText(*stored);
    }
    return point();
}

std::optional<Pnt> PointField::pointOrShowError(const QString &why)
{
    const auto found = pointOrDesign();
    if (!found && !name().isEmpty()) {
        const QScopedValueRollback asking(m_isAsking, true);
        CPrompt(accessibleName()).ShowMessage(why);
    }
    return found;
}

void PointField::pointRenamed(const QString &oldName, const QString &newName)
{
    if (name() == oldName)
        setText(newName);
}

std::optional<Pnt> PointField::require()
{
    if (name().isEmpty())
        CPrompt(accessibleName()).ShowMessage(CLoadStr(text::FieldNeedsValue));
    const auto found = pointOrShowError(CLoadStr(text::FieldNoSuchPoint).arg(name()));
    if (!found)
        refuse(this);
    return found;
}
