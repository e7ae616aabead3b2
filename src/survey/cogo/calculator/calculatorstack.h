#pragma once

#include "foundation/failure.h"

#include <array>
#include <optional>

/// A value on the calculator's stack.
struct CalculatorValue {
    /// The stack file stores these numbers.
    enum Unit : qint32 { Empty, Plain, Metres, Feet, UsFeet, Radians, Degrees, Gon };

    double number = 0;
    Unit unit = Empty;

    bool isPresent() const { return unit != Empty; }
    bool isLength() const { return unit >= Metres && unit <= UsFeet; }
    bool isAngle() const { return unit >= Radians; }
};

/// The stack of a reverse-Polish calculator. X is level 1 and Y level 2. What fails leaves the stack as it was.
class CalculatorStack {
public:
    static constexpr int levelCount = 20;
    enum Operation {
        Duplicate,
        Drop,
        Clear,
        Swap,
        ChangeSign,
        Add,
        Subtract,
        Multiply,
        Divide,
        Reciprocal,
        Pi,
        Square,
        Power,
        SquareRoot,
        Root,
        Log,
        TenToThe,
        Ln,
        EToThe,
        Sin,
        Cos,
        Tan,
        Asin,
        Acos,
        Atan,
        ToMetres,
        ToFeet,
        ToUsFeet,
        ToRadians,
        ToDegrees,
        ToGon,
        PolarToRectangular,
        RectangularToPolar,
        DmsToDegrees,
        DegreesToDms,
        DmsAdd,
        DmsSubtract
    };

    /// Counted from 1.
    const CalculatorValue &level(int number) const { return m_levels[std::size_t(number - 1)]; }
    /// The top level is lost.
    void push(const CalculatorValue &value);
    /// Brings a level that is present to the bottom.
    void roll(int number);
    [[nodiscard]] std::optional<Failure> run(Operation operation);

    /// A file that is missing leaves the stack as it is, and a short one the levels that it does not hold.
    void LoadStack(const QString &folder);
    /// The stack is only a convenience, so a failure is not told.
    void SaveStack(const QString &folder) const;

    /// Between decimal degrees and DDD.MMSS.
    static double DmsToDeg(double packed);
    static double DegToDms(double degrees);

private:
    bool NeedLevels(int count) const;
    void drop();

    std::array<CalculatorValue, levelCount> m_levels;
};
