#pragma once

#include "survey/cogo/calculator/calculatorstack.h"

class CSurveyUtility;

/// Ten significant digits, and more where a large coordinate would otherwise have fewer than four decimals.
QString FormatValue(double number);
/// "_m" for metres, as the fields read it; empty for a plain number.
QString UnitSuffix(CalculatorValue::Unit unit);

/// What was typed into the calculator: a number, or anything that a field for distances reads.
std::optional<double> ParseEntry(const QString &entry, const CSurveyUtility &units, QString *error = nullptr);

enum class FieldKind { Unknown, Distance, Station, Angle, Direction };
/// For a field: with its unit, and never with an exponent. A direction is never negative, as no bearing is. Empty for
/// an empty level.
QString resultText(const CalculatorValue &value, FieldKind field = FieldKind::Unknown);
/// The text of a field as a value that means the same when it goes back there. Degrees, minutes and seconds become
/// DDD.MMSS where the project shows angles so. Nothing when the text is no number.
std::optional<CalculatorValue> startingValue(const QString &text, FieldKind field, const CSurveyUtility &units);

/// Changes the sign of the exponent when the caret stands behind the E, else that of the number.
void changeSignOfEntry(QString &entry, int &caret);
