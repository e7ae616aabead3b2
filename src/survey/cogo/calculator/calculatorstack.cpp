#include "survey/cogo/calculator/calculatorstack.h"

#include "foundation/files/wholefile.h"
#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_calculator.h"
#include "units/unitcodes.h"

#include <QDataStream>
#include <QDir>

#include <algorithm>
#include <vector>

namespace {

using Value = CalculatorValue;
using enum CalculatorValue::Unit;
using enum CalculatorStack::Operation;
/// The values that replace the operands, with the new X last; nullopt if the units do not match.
using Results = std::optional<std::vector<Value>>;

constexpr int recordSize = 12;

QString stackFile(const QString &folder) { return QDir(folder).filePath(QStringLiteral("CalcStack.bin")); }

double NearFloor(double x) { return x - std::floor(x) > 0.9999999999 ? std::ceil(x) : std::floor(x); }

/// Converts a length or an angle. A plain number only gets the unit. Returns nullopt between lengths and angles.
std::optional<Value> ConvertUnit(const Value &value, Value::Unit to)
{
    constexpr int codes[] = {0, 0, unit::Metre, unit::Foot, unit::UsFoot, unit::Radian, unit::Degrees, unit::Gon};
    if (value.unit == Plain)
        return Value{value.number, to};
    if (value.isLength() != Value{0, to}.isLength())
        return std::nullopt;
    const auto convert = value.isLength() ? unit::convertDistance : unit::convertAngle;
    return Value{convert(value.number, codes[value.unit], codes[to]), to};
}

Results one(double number, Value::Unit unit = Plain) { return std::vector<Value>{{number, unit}}; }

/// Returns the unit of a sum, difference, product or quotient. An angle keeps its unit in sums and when a plain number
/// scales it, because a field would read plain decimal degrees as DDD.MMSS. Scaled radians become plain, since radius
/// times radians is a length. All other results are plain, too.
Value::Unit unitOfResult(CalculatorStack::Operation operation, const Value &y, const Value &x)
{
    const Value::Unit unit = std::max(x.unit, y.unit);
    const bool isSum = operation == Add || operation == Subtract;
    const bool isScaled = operation == Divide ? x.unit == Plain : x.unit == Plain || y.unit == Plain;
    const bool staysAngle = isSum || (isScaled && unit != Radians);
    return staysAngle && !x.isLength() && !y.isLength() ? unit : Plain;
}

int operandsOf(CalculatorStack::Operation operation)
{
    constexpr CalculatorStack::Operation binary[] = {Swap, Add, Subtract, Multiply, Divide, Power, Root,
        PolarToRectangular, RectangularToPolar, DmsAdd, DmsSubtract};
    return operation == Pi ? 0 : std::ranges::count(binary, operation) ? 2 : 1;
}

/// Rounds tiny values to 0 and huge ones to infinity, so that the cosine of a right angle is 0 and its tangent has no
/// value.
double snapped(double ratio)
{
    return std::abs(ratio) < 1e-15 ? 0 : std::abs(ratio) > 1e15 ? std::numeric_limits<double>::infinity() : ratio;
}

/// Runs an operation on the angle `x`. A plain number counts as degrees. Returns nullopt for a length.
Results ofAngle(CalculatorStack::Operation operation, const Value &y, const Value &x)
{
    const auto angle = ConvertUnit(x, Degrees);
    if (!angle)
        return std::nullopt;
    const double radians = degToRad(std::fmod(angle->number, 360));
    const double sine = snapped(std::sin(radians)), cosine = snapped(std::cos(radians));
    switch (operation) {
    case Sin:
        return one(sine);
    case Cos:
        return one(cosine);
    case Tan:
        return one(snapped(std::tan(radians)));
    case DegreesToDms:
        return one(CalculatorStack::DegToDms(angle->number));
    default:
        return std::vector<Value>{{y.number * cosine, Plain}, {y.number * sine, Plain}};
    }
}

Results ofPacked(CalculatorStack::Operation operation, const Value &y, const Value &x)
{
    if (x.unit != Plain || (operation != DmsToDegrees && y.unit != Plain))
        return std::nullopt;
    const double degrees = CalculatorStack::DmsToDeg(x.number);
    if (operation == DmsToDegrees)
        return one(degrees, Degrees);
    const double sum = CalculatorStack::DmsToDeg(y.number) + (operation == DmsAdd ? degrees : -degrees);
    return one(CalculatorStack::DegToDms(sum));
}

double ofNumbers(CalculatorStack::Operation operation, double y, double x)
{
    switch (operation) {
    case Add:
        return y + x;
    case Subtract:
        return y - x;
    case Multiply:
        return y * x;
    case Divide:
        return y / x;
    case Reciprocal:
        return 1 / x;
    case Square:
        return x * x;
    case Power:
        return std::pow(y, x);
    case SquareRoot:
        return std::sqrt(x);
    case Root:
        return std::pow(y, 1 / x);
    case Log:
        return std::log10(x);
    case TenToThe:
        return std::pow(10, x);
    case Ln:
        return std::log(x);
    case EToThe:
        return std::exp(x);
    case Pi:
        return std::numbers::pi;
    default:
        return undefined;
    }
}

Results resultsOf(CalculatorStack::Operation operation, const Value &y, const Value &x)
{
    if (operation >= ToMetres && operation <= ToGon) { // these operations are in the order of the units
        const auto converted = ConvertUnit(x, Value::Unit(int(Metres) + (operation - ToMetres)));
        return converted ? one(converted->number, converted->unit) : std::nullopt;
    }
    switch (operation) {
    case Drop:
        return std::vector<Value>();
    case Swap:
        return std::vector{x, y};
    case ChangeSign:
        return one(-x.number, x.unit);
    case Sin:
    case Cos:
    case Tan:
    case DegreesToDms:
    case PolarToRectangular:
        return ofAngle(operation, y, x);
    case Asin:
        return one(cogo_radToDeg(std::asin(x.number)), Degrees);
    case Acos:
        return one(cogo_radToDeg(std::acos(x.number)), Degrees);
    case Atan:
        return one(cogo_radToDeg(std::atan(x.number)), Degrees);
    case RectangularToPolar:
        return std::vector<Value>{
            {std::hypot(x.number, y.number), Plain}, {cogo_radToDeg(std::atan2(x.number, y.number)), Degrees}};
    case DmsToDegrees:
    case DmsAdd:
    case DmsSubtract:
        return ofPacked(operation, y, x);
    case Add:
    case Subtract:
        if (x.unit != y.unit && x.unit != Plain && y.unit != Plain)
            return std::nullopt;
        [[fallthrough]];
    case Multiply:
    case Divide:
        return one(ofNumbers(operation, y.number, x.number), unitOfResult(operation, y, x));
    default:
        return one(ofNumbers(operation, y.number, x.number));
    }
}

std::optional<Failure> CheckFinite(const Value &value)
{
    if (std::isfinite(value.number))
        return std::nullopt;
    return Failure{CLoadStr(std::isinf(value.number) ? text::CalculatorInfinite : text::CalculatorNoNumber)};
}

QDataStream &inFileOrder(QDataStream &stream)
{
    stream.setByteOrder(QDataStream::LittleEndian);
    return stream;
}

} // namespace

void CalculatorStack::push(const CalculatorValue &value)
{
    const CalculatorValue pushed = value; // copied, because `value` may be one of the levels
    std::shift_right(m_levels.begin(), m_levels.end(), 1);
    m_levels.front() = pushed;
}

void CalculatorStack::drop()
{
    std::shift_left(m_levels.begin(), m_levels.end(), 1);
    m_levels.back() = {};
}

void CalculatorStack::roll(int number)
{
    if (level(number).isPresent())
        std::rotate(m_levels.begin(), m_levels.begin() + number - 1, m_levels.begin() + number);
}

bool CalculatorStack::NeedLevels(int count) const
{
    return std::all_of(m_levels.begin(), m_levels.begin() + count, std::mem_fn(&Value::isPresent));
}

std::optional<Failure> CalculatorStack::run(Operation operation)
{
    if (operation == Clear || operation == Duplicate) {
        if (operation == Clear)
            m_levels = {};
        else if (NeedLevels(1))
            push(level(1));
        return std::nullopt;
    }
    const int operands = operandsOf(operation);
    if (!NeedLevels(operands))
        return Failure{CLoadStr(text::CalculatorTooFew)};
    const Results results = resultsOf(operation, level(2), level(1));
    if (!results)
        return Failure{CLoadStr(text::CalculatorUnitsDiffer)};
    for (const Value &result : *results) {
        if (auto failure = CheckFinite(result))
            return failure;
    }
    for (int i = 0; i < operands; ++i)
        drop();
    for (const Value &result : *results)
        push(result);
    return std::nullopt;
}

void CalculatorStack::LoadStack(const QString &folder)
{
    QFile file(stackFile(folder));
    if (folder.isEmpty() || !file.open(QIODevice::ReadOnly))
        return;
    const QByteArray bytes = file.read(levelCount * recordSize);
    QDataStream in(bytes);
    for (std::size_t i = 0; i < std::size_t(bytes.size() / recordSize); ++i) {
        double number = 0;
        qint32 type = Empty;
        inFileOrder(in) >> number >> type;
        const bool isSound = std::isfinite(number) && type >= Plain && type <= Gon;
        m_levels[i] = isSound ? Value{number, Value::Unit(type)} : Value();
    }
}

void CalculatorStack::SaveStack(const QString &folder) const
{
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    for (const Value &value : m_levels)
        inFileOrder(out) << value.number << qint32(value.unit);
    if (!folder.isEmpty())
        std::ignore = writeWholeFile(stackFile(folder), bytes);
}

double CalculatorStack::DmsToDeg(double packed)
{
    const double size = std::abs(packed), degrees = NearFloor(size), minutes = NearFloor((size - degrees) * 100);
    const double seconds = (size - degrees - minutes * 0.01) * 10000;
    return std::copysign(degrees + minutes / 60 + seconds / 3600, packed);
}

double CalculatorStack::DegToDms(double degrees)
{
    const double size = std::abs(degrees);
    double whole = NearFloor(size), minutes = NearFloor((size - whole) * 60);
    double seconds = (size - whole - minutes / 60) * 3600;
    if (seconds > 59.999) {
        seconds = 0;
        ++minutes;
    }
    if (minutes >= 60) {
        minutes -= 60;
        ++whole;
    }
    return std::copysign(whole + minutes * 0.01 + seconds * 0.0001, degrees);
}
