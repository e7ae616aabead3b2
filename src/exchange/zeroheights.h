#pragma once

#include <cmath>

class JobQuestions;
class QString;

/// Many files cannot leave out a height, and have 0 where there is none.
class ZeroHeights {
public:
    void add(double height)
    {
        m_zeros += height == 0;
        m_hasNear |= height != 0 && std::abs(height) < nearZero;
        m_hasFar |= std::abs(height) >= nearZero;
    }
    /// True when the surveyor says that 0 stands for a missing elevation. He is asked where vertices lie at exactly 0,
    /// unless all others lie near it.
    bool areMissing(JobQuestions &questions, const QString &title) const;
    bool areDoubtful() const { return m_zeros && (m_hasFar || !m_hasNear); }

private:
    static constexpr double nearZero = 1;
    int m_zeros = 0;
    bool m_hasNear = false;
    bool m_hasFar = false;
};
