#include "foundation/geometry/matrices.h"

#include <Eigen/Dense>
#include <cmath>

std::optional<DMatrix> dmult2d(const DMatrix &a, const DMatrix &b, Product product)
{
    const auto inner = product == Product::FirstTransposed ? a.rows() : a.cols();
    if (inner == 0 || inner != (product == Product::SecondTransposed ? b.cols() : b.rows()))
        return std::nullopt;
    switch (product) {
    case Product::FirstTransposed:
        return a.transpose() * b;
    case Product::SecondTransposed:
        return a * b.transpose();
    case Product::Plain:
        break;
    }
    return a * b;
}

std::optional<DVector> dmult2d1d(const DMatrix &a, const DVector &v)
{
    if (v.size() == 0 || a.cols() != v.size())
        return std::nullopt;
    return a * v;
}

int dinvert2d(DMatrix &m)
{
    const Eigen::Index size = m.rows();
    if (size == 0 || m.cols() != size)
        return 10;
    constexpr double tiny = 1e-12;
    for (Eigen::Index i = 0; i < size; ++i) {
        if (!(m(i, i) >= 0))
            return 20;
        if (m(i, i) < tiny)
            return 21;
    }

    // Cholesky's factor, column by column, to tell a negative pivot from one that is nearly zero.
    DMatrix factor = m.triangularView<Eigen::Lower>();
    for (Eigen::Index i = 0; i < size; ++i) {
        const double pivot = factor(i, i) - factor.row(i).head(i).squaredNorm();
        if (!(pivot >= 0))
            return 22;
        factor(i, i) = std::sqrt(pivot);
        if (factor(i, i) < tiny)
            return 23;
        const Eigen::Index below = size - i - 1;
        factor.col(i).tail(below) -= factor.bottomLeftCorner(below, i) * factor.row(i).head(i).transpose();
        factor.col(i).tail(below) /= factor(i, i);
    }
    const DMatrix inverse = factor.triangularView<Eigen::Lower>().solve(DMatrix::Identity(size, size));
    m = inverse.transpose() * inverse;
    return 0;
}
