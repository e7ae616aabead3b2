#pragma once

#include "foundation/failure.h"

#include <array>
#include <optional>

/// A value on the calculator's stack.
struct CalculatorValue {
    /// The stack file stores these values, so they must not change.
    enum Unit : qint32 { Empty, Plain, Metres, Feet, UsFeet, Radians, Degrees, Gon };

    double number = 0;
    Unit unit = Empty;

    bool isPresent() const { return unit != Empty; }
    bool isLength() const { return unit >= Metres && unit <= UsFeet; }
    bool isAngle() const { return unit >= Radians; }
};

/// The stack of a reverse-Polish calculator. X is level 1 and Y level 2. An operation that fails leaves the stack
/// unchanged.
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

    /// Returns a level; `number` counts from 1.
    const CalculatorValue &level(int number) const { return m_levels[std::size_t(number - 1)]; }
    /// Pushes a value. The value of the highest level is lost.
    void push(const CalculatorValue &value);
    /// Moves a level to the bottom of the stack, where it becomes X. Does nothing if the level is empty.
    void roll(int number);
    [[nodiscard]] std::optional<Failure> run(Operation operation);

    /// Loads the stack file. Without a file, the stack stays unchanged; a short file replaces only the levels that it
    /// contains.
    void LoadStack(const QString &folder);
    /// Saves the stack file. Failures are ignored, since the stack is only a convenience.
    void SaveStack(const QString &folder) const;

    /// Converts DDD.MMSS to decimal degrees; DegToDms() does the reverse.
    static double DmsToDeg(double packed);
    static double DegToDms(double degrees);

private:
    bool NeedLevels(int count) const;
    void drop();

    std::array<CalculatorValue, levelCount> m_levels;
};
