#pragma once

#include <Eigen/Core>
#include <optional>

// Products and inverses for least-squares solutions. A size that cannot be gives no result.

using DMatrix = Eigen::MatrixXd;
using DVector = Eigen::VectorXd;

enum class Product { Plain = 0, FirstTransposed = 1, SecondTransposed = 2 };

std::optional<DMatrix> dmult2d(const DMatrix &a, const DMatrix &b, Product product = Product::Plain);
std::optional<DVector> dmult2d1d(const DMatrix &a, const DVector &v);

/// Replaces a symmetric positive-definite matrix, of which only the lower triangle is read, by its inverse and returns
/// 0. Otherwise the matrix stays: 10 empty or not square, 20 a negative diagonal element, 21 one that is nearly zero,
/// 22 not positive definite, 23 nearly singular.
int dinvert2d(DMatrix &m);
