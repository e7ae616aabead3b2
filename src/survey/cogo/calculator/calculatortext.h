#pragma once

#include "survey/cogo/calculator/calculatorstack.h"

class CSurveyUtility;

/// Formats a number with ten significant digits, or with more where a large coordinate needs them for four decimals.
QString FormatValue(double number);
/// Returns the suffix that entry fields understand, such as "_m" for metres. It is empty for a plain number.
QString UnitSuffix(CalculatorValue::Unit unit);

/// Parses what was typed into the calculator: a number, or anything that a distance field accepts. If it is neither,
/// returns nullopt and sets `error` to the reason.
std::optional<double> ParseEntry(const QString &entry, const CSurveyUtility &units, QString *error = nullptr);

enum class FieldKind { Unknown, Distance, Station, Angle, Direction };
/// Formats a value for a field: with its unit, and never with an exponent. A direction is never negative. Returns an
/// empty text for an empty level.
QString resultText(const CalculatorValue &value, FieldKind field = FieldKind::Unknown);
/// Parses the text of a field into a value that means the same when it is written back. If the project shows angles in
/// degrees, minutes and seconds, they become DDD.MMSS. Returns nullopt if the text is not a number.
std::optional<CalculatorValue> startingValue(const QString &text, FieldKind field, const CSurveyUtility &units);

/// Changes the sign of the exponent if the caret is behind the E, and otherwise the sign of the number.
void changeSignOfEntry(QString &entry, int &caret);
