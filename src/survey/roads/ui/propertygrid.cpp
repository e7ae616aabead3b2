#include "survey/roads/ui/propertygrid.h"

#include "foundation/text.h"
#include "survey/roads/roadstations.h"
#include "text_fields.h"
#include "text_survey_roads.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"
#include "units/typedvalues.h"

#include <QEvent>

#include <cmath>

struct PropertyGrid::Row {
    QString caption;
    std::size_t group = 0;
    Condition isEditable;
    QWidget *editor = nullptr;
    CEditEx *edit = nullptr; // the editor, unless it is a choice
    std::function<void()> show;
    std::function<QString()> take; // takes the entry; returns why it is refused, or an empty text
    bool isPending = false;
    QString refusal;
};

namespace {

class PercentField : public TypedField {
public:
    explicit PercentField(const CSurveyUtility &units) : TypedField(units, FromCalculator) { setUnit(unitText()); }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        bool isNumber = false;
        const double slope = QString(text).remove(u'%').toDouble(&isNumber);
        if (reason)
            *reason = CLoadStr(text::RoadPercentUnreadable);
        return isNumber && isDefined(slope) ? std::optional(slope) : std::nullopt;
    }
    QString shown(double value) const override { return isDefined(value) ? QString::number(value, 'f', 3) : QString(); }
    QString unitText() const override { return QStringLiteral("%"); }
};

class SideSlopeField : public PercentField {
public:
    explicit SideSlopeField(const CSurveyUtility &units) : PercentField(units) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        if (!text.contains(u':'))
            return PercentField::read(text, reason);
        if (reason)
            *reason = CLoadStr(text::RoadRatioUnreadable);
        const auto run = readSideSlope(text);
        return run ? std::optional(100 / *run) : std::nullopt;
    }
};

/// A field for grid lengths. Roads have no scale factor, so a distance between two points is taken as it is on the
/// grid.
class GridLengthField : public DistanceField {
public:
    explicit GridLengthField(const CSurveyUtility &units) : DistanceField(units) { }
    void ModeReturn(const QString &text, double value) override
    {
        DistanceField::ModeReturn(text, m_units.toGrid(value));
    }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        return m_units.RecallGridLength(text, reason);
    }
};

class GridStationField : public StationField {
public:
    explicit GridStationField(const CSurveyUtility &units) : StationField(units) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        return m_units.RecallGridLength(text, reason, false);
    }
};

class RadiusField : public GridLengthField {
public:
    explicit RadiusField(const CSurveyUtility &units) : GridLengthField(units) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override
    {
        const bool isInfinite = text.trimmed().startsWith(CLoadStr(text::SpiralInfinite), Qt::CaseInsensitive);
        return isInfinite ? HUGE_VAL : GridLengthField::read(text, reason);
    }
    QString shown(double value) const override
    {
        return std::isinf(value) ? CLoadStr(text::SpiralInfinite)
            : value == 0         ? QString()
                                 : GridLengthField::shown(value);
    }
};

/// A field whose entry is complete when its value comes from the map or the point list.
template <class Field> class Finishing : public Field {
public:
    using Field::Field;
    void ModeReturn(const QString &text, double value) override
    {
        Field::ModeReturn(text, value);
        emit this->editingFinished();
    }
};

TypedField *newField(PropertyGrid::Kind kind, const CSurveyUtility &units)
{
    switch (kind) {
    case PropertyGrid::SpiralRadius:
        return new Finishing<RadiusField>(units);
    case PropertyGrid::Station:
        return new GridStationField(units);
    case PropertyGrid::Direction:
        return new Finishing<DirectionField>(units);
    case PropertyGrid::Angle:
        return new AngleField(units);
    case PropertyGrid::Slope:
        return new PercentField(units);
    case PropertyGrid::SideSlope:
        return new SideSlopeField(units);
    default:
        return new Finishing<GridLengthField>(units);
    }
}

QString takeNumber(const PropertyGrid::Number &number, const TypedField &field)
{
    using enum PropertyGrid::Kind;
    const std::optional<double> value = number.kind == SpiralRadius && field.isBlank() ? HUGE_VAL : field.value();
    if (!value)
        return field.isBlank() ? CLoadStr(text::FieldNeedsValue)
                               : CLoadStr(text::RoadEntryUnreadable).arg(field.text());
    const bool isSize
        = number.kind == Size || number.kind == SpiralRadius || number.kind == Angle || number.kind == SideSlope;
    if (isSize && !(*value > 0))
        return CLoadStr(text::RoadMustBePositive);
    if (number.kind == Width && !(*value >= 0))
        return CLoadStr(text::RoadWidthBelowZero);
    const QString refusal = number.refusal ? number.refusal(*value) : QString();
    if (refusal.isEmpty())
        number.set(*value);
    return refusal;
}

/// Changes the text only if it differs, because setting the same text again would remove the selection.
void showText(QLineEdit &edit, const QString &text)
{
    if (edit.text() != text)
        edit.setText(text);
}

} // namespace

QString percentText(double slope) { return isDefined(slope) ? QString::number(slope, 'f', 3) + u'%' : QString(); }

PropertyGrid::PropertyGrid(const CSurveyUtility &units) : m_units(units) { }

PropertyGrid::~PropertyGrid()
{
    for (const auto &row : m_rows) {
        row->editor->removeEventFilter(this);
        row->editor->disconnect(this);
    }
}

// Rows

PropertyGrid::Row &PropertyGrid::addRow(int caption, Condition isEditable)
{
    Row &row = *m_rows.emplace_back(std::make_unique<Row>());
    row.caption = CLoadStr(caption);
    row.group = m_group;
    row.isEditable = isEditable ? std::move(isEditable) : [] { return true; };
    return row;
}

void PropertyGrid::place(Row &row, CEditEx *edit)
{
    row.editor = row.edit = edit;
    if (!FormField::of(edit))
        addWidget(new FormField(row.caption, edit, edit->unit()), true);
    connect(edit, &QLineEdit::textEdited, this, [this, &row] { type(row); });
    connect(edit, &QLineEdit::editingFinished, this, [this, &row] {
        if (isVisible())
            take(row);
    });
    edit->installEventFilter(this);
}

void PropertyGrid::add(const Number &number)
{
    Row &row = addRow(
        number.caption, number.set ? number.isEditable : [] { return false; });
    if (number.isRise)
        row.caption = CLoadStr(text::RoadFallsBelowZero).arg(row.caption);
    TypedField *field = newField(number.kind, m_units);
    row.show = [field, get = number.get] {
        if (field->value() != get())
            field->setValue(get());
    };
    row.take = [field, number] { return takeNumber(number, *field); };
    place(row, field);
}

void PropertyGrid::add(const Place &place)
{
    const auto coordinate = [&](int caption, double PntXYZ::*axis) {
        const auto set = [place, axis](double value) {
            PntXYZ moved = place.get();
            moved.*axis = value;
            place.set(moved);
        };
        return Number{caption, Coordinate, [get = place.get, axis] { return get().*axis; },
            place.set ? std::function<void(double)>(set) : nullptr, place.isEditable};
    };
    const Number northing = coordinate(place.northingCaption, &PntXYZ::y),
                 easting = coordinate(place.eastingCaption, &PntXYZ::x);
    const bool isNorthingFirst = m_units.coordinateOrder == NorthingFirst;
    add(isNorthingFirst ? northing : easting);
    add(isNorthingFirst ? easting : northing);
}

void PropertyGrid::addStation(const StationNumbers &stations, Number internal)
{
    Number shown = internal;
    shown.get = [&stations, internal] { return shownStation(stations, internal.get()); };
    if (internal.set)
        shown.set = [&stations, internal](double station) { internal.set(internalStation(stations, station)); };
    shown.refusal = [&stations, internal](double station) {
        const double value = internalStation(stations, station);
        return !isDefined(value) ? CLoadStr(text::RoadStationLeftOut)
            : internal.refusal   ? internal.refusal(value)
                                 : QString();
    };
    add(shown);
}

void PropertyGrid::addPoint(
    int caption, std::function<QString()> get, std::function<bool(const QString &)> set, Condition isEditable)
{
    Row &row = addRow(caption, std::move(isEditable));
    PointField *field = new Finishing<PointField>(m_units);
    row.show = [field, get] { showText(*field, get()); };
    row.take = [field, set] {
        return set(field->name()) ? QString() : CLoadStr(text::RoadPointNotFound).arg(field->name());
    };
    place(row, field);
}

void PropertyGrid::addName(int caption, std::function<QString()> get, std::function<void(const QString &)> set)
{
    Row &row = addRow(caption, {});
    CEditEx *field = addText(row.caption);
    row.show = [field, get] { showText(*field, get()); };
    row.take = [field, set] {
        set(field->text().simplified());
        return QString();
    };
    place(row, field);
}

void PropertyGrid::addChoice(int caption, std::function<QStringList()> items, std::function<QString()> get,
    std::function<void(const QString &)> set, Condition isEditable)
{
    Row &row = addRow(caption, std::move(isEditable));
    CComboEx *combo = addCombo(row.caption);
    row.editor = combo;
    row.show = [combo, items, get, shown = QStringList()]() mutable {
        if (const QStringList now = items(); now != shown) {
            shown = now;
            combo->clear();
            combo->addItems(now);
        }
        combo->setCurrentIndex(int(shown.indexOf(get())));
    };
    row.take = [combo, set] {
        set(combo->currentText());
        return QString();
    };
    connect(combo, &QComboBox::activated, this, [this, &row, combo, get](int index) {
        // Entries that were typed before belong to the previous choice, so they are taken first.
        for (const auto &other : m_rows)
            take(*other);
        combo->setCurrentIndex(index);
        row.isPending = combo->currentText() != get();
        take(row);
    });
}

void PropertyGrid::addChoice(int caption, const QList<std::pair<int, int>> &textsAndValues, std::function<int()> get,
    std::function<void(int)> set)
{
    QStringList texts;
    QList<int> values;
    for (const auto &[text, value] : textsAndValues) {
        texts << CLoadStr(text);
        values << value;
    }
    addChoice(
        caption, [texts] { return texts; }, [=] { return texts.value(values.indexOf(get())); },
        [=](const QString &text) { set(values[texts.indexOf(text)]); });
}

// Showing and taking

void PropertyGrid::endGroup()
{
    m_cards.push_back(addValues({}));
    ++m_group;
}

void PropertyGrid::refresh()
{
    if (m_cards.size() == m_group)
        m_cards.push_back(addValues({}));
    for (const auto &row : m_rows) {
        const bool isEditable = row->isEditable();
        if (!isEditable) {
            row->isPending = false;
            row->refusal.clear();
        }
        if (!row->isPending)
            row->show();
        setShown(row->editor, isEditable);
    }
    showCards();
}

void PropertyGrid::showCards()
{
    const bool isCurrent = std::ranges::all_of(m_rows, [](const auto &row) { return !row->isPending; });
    std::vector<QVector<ValueCard::Row>> closed(m_cards.size());
    for (const auto &row : m_rows)
        if (!row->isEditable() && row->edit && !row->edit->text().isEmpty())
            closed[row->group].append({row->caption, isCurrent ? row->edit->text() : QString(), row->edit->unit()});
    for (std::size_t group = 0; group < closed.size(); ++group) {
        m_cards[group]->setRows(closed[group]);
        setShown(m_cards[group], !closed[group].isEmpty());
    }
}

void PropertyGrid::type(Row &row)
{
    if (!std::exchange(row.isPending, true)) // typing here completes the entries in other fields
        for (const auto &other : m_rows)
            if (other.get() != &row)
                take(*other);
    if (typing)
        typing();
    showCards();
}

void PropertyGrid::take(Row &row)
{
    if (!row.isPending)
        return;
    row.refusal = row.take();
    row.isPending = !row.refusal.isEmpty();
    FormField::of(row.editor)->setError(row.isPending);
    if (entered)
        entered(!row.isPending);
}

bool PropertyGrid::commit()
{
    for (const auto &row : m_rows) {
        take(*row);
        if (row->isPending) {
            CPrompt(row->caption).ShowMessage(row->refusal);
            refuse(row->editor);
            return false;
        }
    }
    return true;
}

QString PropertyGrid::refusal() const
{
    for (const auto &row : m_rows)
        if (!row->refusal.isEmpty())
            return CLoadStr(text::RoadEntryRefused).arg(row->caption, row->refusal);
    return {};
}

/// Takes an entry when its field loses the focus. This is needed for texts that were fetched from elsewhere, for which
/// the field emits no editingFinished().
bool PropertyGrid::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusOut && isVisible())
        for (const auto &row : m_rows)
            if (row->editor == watched)
                take(*row);
    return CForm::eventFilter(watched, event);
}
