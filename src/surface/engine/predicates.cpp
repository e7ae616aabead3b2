#include "surface/engine/predicates.h"

namespace {

/// An exact number, stored as a sum of at most Capacity doubles. Their bits do not overlap, none of them is 0, and the
/// smallest comes first.
template <int Capacity> class ExactSum {
public:
    // Leaves m_terms uninitialised, because clearing it would take longer than all the arithmetic.
    ExactSum() { }

    void add(double value)
    {
        int kept = 0;
        for (int i = 0; i < m_count; ++i) {
            const double sum = value + m_terms[i];
            const double taken = sum - value;
            const double lost = (value - (sum - taken)) + (m_terms[i] - taken);
            if (lost != 0)
                m_terms[kept++] = lost;
            value = sum;
        }
        if (value != 0)
            m_terms[kept++] = value;
        m_count = kept;
    }

    template <int A, int B> void addProduct(const ExactSum<A> &first, const ExactSum<B> &second, double sign = 1)
    {
        for (const double a : first) {
            for (const double b : second) {
                const double product = a * b;
                if (const double lost = std::fma(a, b, -product); lost != 0)
                    add(sign * lost);
                add(sign * product);
            }
        }
    }

    double largestTerm() const { return m_count > 0 ? m_terms[m_count - 1] : 0; }
    const double *begin() const { return m_terms; }
    const double *end() const { return m_terms + m_count; }

private:
    double m_terms[Capacity];
    int m_count = 0;
};

struct ExactOffset {
    ExactOffset(const PntXYZ &point, const PntXYZ &origin)
    {
        x.add(point.x);
        x.add(-origin.x);
        y.add(point.y);
        y.add(-origin.y);
    }
    ExactSum<2> x, y;
};

using TwoProducts = ExactSum<16>;

TwoProducts cross(const ExactOffset &a, const ExactOffset &b)
{
    TwoProducts result;
    result.addProduct(a.x, b.y);
    result.addProduct(a.y, b.x, -1);
    return result;
}

TwoProducts square(const ExactOffset &a)
{
    TwoProducts result;
    result.addProduct(a.x, a.x);
    result.addProduct(a.y, a.y);
    return result;
}

} // namespace

double exactOrientation(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    return cross({a, c}, {b, c}).largestTerm();
}

double exactInCircle(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d)
{
    const ExactOffset toA(a, d), toB(b, d), toC(c, d);
    ExactSum<3 * 2 * 16 * 16> result;
    result.addProduct(square(toA), cross(toB, toC));
    result.addProduct(square(toB), cross(toC, toA));
    result.addProduct(square(toC), cross(toA, toB));
    return result.largestTerm();
}
