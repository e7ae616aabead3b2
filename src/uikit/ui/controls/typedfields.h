#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"

#include <functional>
#include <optional>

class CSurveyUtility;

/// A field for a number in the project's units. These fields alone know feet, gons, bearings and south azimuths:
/// whoever uses one deals in the project's length unit and in degrees. A value that was set stays exact until it is
/// edited.
///     auto *height = addField<DistanceField>(*form(), CLoadStr(text::TargetHeight), units);
///     if (!height->readInto(target.height))
///         return; // the surveyor was told, and the field has the focus
class TypedField : public CEditEx {
    Q_OBJECT

public:
    /// Nothing while the field is blank or cannot be read.
    std::optional<double> value() const;
    /// A missing number leaves the field blank.
    void setValue(double value) { hold(value, {}); }
    /// The points that the value was taken between: those of 12..15, or the two that were tapped.
    QStringList points() const;
    bool isBlank() const { return text().trimmed().isEmpty(); }

    /// False: the surveyor was told, the field is marked, and the target is as it was.
    [[nodiscard]] bool readInto(double &target);
    /// A blank field is a missing number.
    [[nodiscard]] bool readOptionalInto(double &target);

    /// After the project's units have changed.
    void refreshUnits();
    /// A side or direction is chosen beside it: a minus that is typed chooses the negative one, and goes. Until then
    /// the value has it, too, so only its size counts.
    void onNegativeEntry(const std::function<void()> &chooseNegative);
    /// A value fetched from the map is kept exact. The text may name the points that it lies between.
    void ModeReturn(const QString &text, double value) override;

protected:
    /// The units are borrowed.
    TypedField(const CSurveyUtility &units, int modes);
    virtual std::optional<double> read(const QString &text, QString *reason) const = 0;
    virtual QString shown(double value) const = 0;
    /// What stands beside the number.
    virtual QString unitText() const { return {}; }

    const CSurveyUtility &m_units;

private:
    bool isExact() const { return isDefined(m_exact) && text() == m_exactText; }
    void hold(double value, const QStringList &points);
    void echo();

    double m_exact = undefined;
    QString m_exactText; // the value is exact while the field shows this
    QStringList m_points; // of the exact value
};

/// A length, height or coordinate. It also reads 12..15, feet and inches, other units, and one sum or product.
class DistanceField : public TypedField {
public:
    explicit DistanceField(const CSurveyUtility &units, int modes = FromCalculator | DistanceFromMap);

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
    QString unitText() const override;
};

/// 12+34.5 is 1234.5.
class StationField : public TypedField {
public:
    explicit StationField(const CSurveyUtility &units, int modes = FromCalculator) : TypedField(units, modes) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
};

/// Its value is in degrees from north, 0 to below 360, however the project counts.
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

/// An angle or a circle reading in degrees. It is never read as a bearing.
class AngleField : public TypedField {
public:
    explicit AngleField(const CSurveyUtility &units, int modes = FromCalculator) : TypedField(units, modes) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;
};

/// Holds a point's name, and looks the point up each time it is asked for.
class PointField : public CEditEx {
    Q_OBJECT

public:
    /// The units are borrowed; they know the project's points.
    explicit PointField(const CSurveyUtility &units, int modes = PointName);

    QString name() const { return text().trimmed(); }
    std::optional<Pnt> point() const;
    /// Also a point that only the design knows, if the surveyor has it stored. To be asked when the entry is used.
    std::optional<Pnt> pointOrDesign();
    /// Tells the surveyor when there is no such point. He can enter it by the field's own button.
    std::optional<Pnt> pointOrShowError(const QString &why);
    /// Without the point the surveyor is told, and the field is marked.
    std::optional<Pnt> require();
    /// The point that it holds may have a new name.
    void pointRenamed(const QString &oldName, const QString &newName);
    /// For a bar, which has no button that would tell: Enter does it.
    void setReportsUnknownPoint() { m_reportsUnknownPoint = true; }
    /// What there is to say or to ask of the name is open.
    bool isAsking() const { return m_isAsking; }

signals:
    /// Enter was pressed, and what there was to ask has been asked.
    void settled();

private:
    void settle(bool isTyped);

    const CSurveyUtility &m_units;
    bool m_reportsUnknownPoint = false;
    bool m_isAsking = false;
    QString m_declined; // a name of the design that is not to be stored
};

/// Adds one of these fields to a form.
template <class Field, class... Modes>
Field *addField(CForm &form, const QString &label, const CSurveyUtility &units, Modes... modes)
{
    auto *field = new Field(units, modes...);
    form.addWidget(new FormField(label, field, field->unit()), true);
    return field;
}
