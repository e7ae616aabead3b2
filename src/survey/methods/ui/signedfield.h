#pragma once

#include <functional>

class CForm;
class CSurveyUtility;
class DirectionButton;
class DistanceField;

/// A length and, beside it, a button that turns its direction round. A minus that is typed chooses the negative one.
class SignedField {
public:
    struct Texts {
        int label;
        int positive;
        int negative;
    };
    /// The direction that was chosen with the button is borrowed, so that it can outlast the page. That of a typed
    /// minus ends with its length.
    SignedField(CForm &form, const CSurveyUtility &units, const Texts &texts, bool &isPositive);

    DistanceField &length() const { return *m_length; }
    /// Shows the value's size and direction.
    void show(double value);
    /// A blank field is 0. False: the surveyor was told.
    [[nodiscard]] bool readInto(double &value) const;
    /// Hands the value over whenever it is typed or turned round, but for what cannot be read.
    void whenEdited(const std::function<void(double value)> &take);

private:
    double withDirection(double length) const;

    DistanceField *m_length;
    DirectionButton *m_direction;
};
