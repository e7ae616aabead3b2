#pragma once

#include <functional>

class CForm;
class CSurveyUtility;
class DirectionButton;
class DistanceField;

/// A length with a button that reverses its direction. Typing a minus selects the negative direction.
class SignedField {
public:
    struct Texts {
        int label;
        int positive;
        int negative;
    };
    /// Borrows `isPositive`, which keeps the direction that was chosen with the button for the next page. A direction
    /// that comes from a typed minus is not kept.
    SignedField(CForm &form, const CSurveyUtility &units, const Texts &texts, bool &isPositive);

    DistanceField &length() const { return *m_length; }
    /// Shows the value's size and direction.
    void show(double value);
    /// Reads the value; a blank field counts as 0. Returns false if the length cannot be read; the surveyor has then
    /// been told.
    [[nodiscard]] bool readInto(double &value) const;
    /// Calls `take` with the value after each change of length or direction, unless the length cannot be read.
    void whenEdited(const std::function<void(double value)> &take);

private:
    double withDirection(double length) const;

    DistanceField *m_length;
    DirectionButton *m_direction;
};
