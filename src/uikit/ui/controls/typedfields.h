#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"

#include <functional>
#include <optional>

class CSurveyUtility;

/// A field for a number in the project's units. It handles feet, gons, bearings and south azimuths, so that its users
/// deal only with the project's length unit and with degrees. A value that was set stays exact until it is edited.
///     auto *height = addField<DistanceField>(*form(), CLoadStr(text::TargetHeight), units);
///     if (!height->readInto(target.height))
///         return; // the surveyor was told, and the field has the focus
class TypedField : public CEditEx {
    Q_OBJECT

public:
    /// Returns nullopt if the field is blank or cannot be read.
    std::optional<double> value() const;
    /// Shows `value`; NaN leaves the field blank.
    void setValue(double value) { hold(value, {}); }
    /// Returns the names of the points between which the value was taken: typed as in 12..15, or tapped on the map.
    QStringList points() const;
    bool isBlank() const { return text().trimmed().isEmpty(); }

    /// Reads the value into `target`. If there is none, tells the surveyor why, marks the field, leaves `target`
    /// unchanged and returns false.
    [[nodiscard]] bool readInto(double &target);
    /// Like readInto(), but a blank field gives NaN.
    [[nodiscard]] bool readOptionalInto(double &target);

    /// Shows the value in the project's new units. Call it after the units have changed.
    void refreshUnits();
    /// For a field beside which the surveyor chooses a side or direction. A negative entry calls `chooseNegative`, and
    /// loses its minus sign when it is finished. Until then value() is negative, so use only its magnitude.
    void onNegativeEntry(const std::function<void()> &chooseNegative);
    /// Keeps a value that was picked on the map exact. `text` may name the points between which it was taken.
    void ModeReturn(const QString &text, double value) override;

protected:
    /// Borrows `units`.
    TypedField(const CSurveyUtility &units, int modes);
    virtual std::optional<double> read(const QString &text, QString *reason) const = 0;
    virtual QString shown(double value) const = 0;
    /// Returns the unit that stands beside the number.
    virtual QString unitText() const { return {}; }

    const CSurveyUtility &m_units;

private:
    bool isExact() const { return isDefined(m_exact) && text() == m_exactText; }
    void hold(double value, const QStringList &points);
    void showAsUnderstood();

    double m_exact = undefined;
    QString m_exactText; // the text of the exact value, which is valid while the field shows this text
    QStringList m_points; // the points between which the exact value was taken
};

/// A field for a length, height or coordinate. Besides numbers it reads 12..15 as the distance between two points, feet
/// and inches, other units, and one sum or product.
class DistanceField : public TypedField {
public:
    explicit DistanceField(const CSurveyUtility &units, int modes = FromCalculator | DistanceFromMap);

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
    QString unitText() const override;
};

/// A field for a station (chainage). It reads 12+34.5 as 1234.5.
class StationField : public TypedField {
public:
    explicit StationField(const CSurveyUtility &units, int modes = FromCalculator) : TypedField(units, modes) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
};

/// A field for a direction. Its value is in degrees clockwise from north, 0 to below 360, whatever the project's
/// direction type is.
class DirectionField : public TypedField {
public:
    explicit DirectionField(const CSurveyUtility &units, int modes = FromCalculator | DirectionFromMap)
        : TypedField(units, modes)
    {
    }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
};

/// A field for an angle or a circle reading, in degrees. A number is never read as a bearing.
class AngleField : public TypedField {
public:
    explicit AngleField(const CSurveyUtility &units, int modes = FromCalculator) : TypedField(units, modes) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
};

/// A field for the name of a point. The point is looked up each time it is needed.
class PointField : public CEditEx {
    Q_OBJECT

public:
    /// Borrows `units`, through which it finds the project's points.
    explicit PointField(const CSurveyUtility &units, int modes = PointName);

    QString name() const { return text().trimmed(); }
    std::optional<Pnt> point() const;
    /// Returns the point, or nullopt. If only the design has a point of this name, offers to store it. Call it when the
    /// entry is used, not while it is typed.
    std::optional<Pnt> pointOrDesign();
    /// Like pointOrDesign(), but shows the message `why` if there is no such point. The message does not offer to
    /// create the point, since the field has a button for that.
    std::optional<Pnt> pointOrShowError(const QString &why);
    /// Returns the point. If there is none, tells the surveyor and marks the field.
    std::optional<Pnt> require();
    /// Shows the new name if the field contains the renamed point.
    void pointRenamed(const QString &oldName, const QString &newName);
    /// Makes Enter report an unknown point. For bars, which have no other button that would do so.
    void setReportsUnknownPoint() { m_reportsUnknownPoint = true; }
    /// Returns whether a question or message about the name is open.
    bool isAsking() const { return m_isAsking; }

signals:
    /// Emitted after Enter was pressed, once all questions about the name have been answered.
    void settled();

private:
    void checkName(bool isTyped);

    const CSurveyUtility &m_units;
    bool m_reportsUnknownPoint = false;
    bool m_isAsking = false;
    QString m_declined; // name of a design point that the surveyor did not want to store
};

/// Adds a field of one of these classes to a form, with its label and unit.
template <class Field, class... Modes>
Field *addField(CForm &form, const QString &label, const CSurveyUtility &units, Modes... modes)
{
    auto *field = new Field(units, modes...);
    form.addWidget(new FormField(label, field, field->unit()), true);
    return field;
}
