#pragma once

#include <Eigen/Core>
#include <optional>

// Products and inverses for least-squares solutions. The products are nullopt if the sizes do not match.

using DMatrix = Eigen::MatrixXd;
using DVector = Eigen::VectorXd;

enum class Product { Plain = 0, FirstTransposed = 1, SecondTransposed = 2 };

std::optional<DMatrix> dmult2d(const DMatrix &a, const DMatrix &b, Product product = Product::Plain);
std::optional<DVector> dmult2d1d(const DMatrix &a, const DVector &v);

/// Replaces a symmetric positive-definite matrix by its inverse and returns 0; reads only the lower triangle. Otherwise
/// leaves the matrix unchanged and returns 10 if it is empty or not square, 20 for a negative element on the diagonal,
/// 21 for one that is nearly zero, 22 if it is not positive definite, and 23 if it is nearly singular.
int dinvert2d(DMatrix &m);
