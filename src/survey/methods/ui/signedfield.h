#pragma once

#include <cmath>
#include <functional>

class CBtn;
class CForm;
class CSurveyUtility;
class DistanceField;

/// A length and, beside it, a button that turns its direction round. The sign that is typed does not count.
class SignedField {
public:
    struct Texts {
        int label;
        int positive;
        int negative;
    };
    /// The direction is borrowed, so that it can outlast the page.
    SignedField(CForm &form, const CSurveyUtility &units, const Texts &texts, bool &isPositive);

    DistanceField &length() const { return *m_length; }
    /// Shows the value's size, and the direction as it is now.
    void show(double value);
    /// A blank field is 0. False: the surveyor was told.
    [[nodiscard]] bool readInto(double &value) const;
    /// Hands the value over whenever it is typed or turned round, but for what cannot be read.
    void whenEdited(const std::function<void(double value)> &take);

private:
    double withDirection(double length) const
    {
        return m_isPositive || length == 0 ? std::abs(length) : -std::abs(length);
    }

    DistanceField *m_length;
    CBtn *m_direction;
    Texts m_texts;
    const bool &m_isPositive;
};
