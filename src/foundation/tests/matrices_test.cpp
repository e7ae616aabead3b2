#include "foundation/geometry/matrices.h"

#include <gtest/gtest.h>

TEST(Matrices, Multiply)
{
    DMatrix a(3, 2), b(3, 1);
    a << 1, 2, 3, 4, 5, 6;
    b << 1, 1, 2;
    const auto product = dmult2d(a, b, Product::FirstTransposed);
    ASSERT_TRUE(product);
    EXPECT_EQ(*product, (DMatrix(2, 1) << 14, 18).finished());
    EXPECT_EQ(dmult2d(a, a, Product::SecondTransposed)->rows(), 3);
    EXPECT_EQ(*dmult2d1d(a, DVector::Ones(2)), (DVector(3) << 3, 7, 11).finished());
    EXPECT_FALSE(dmult2d(a, DMatrix(2, 2), Product::FirstTransposed));
    EXPECT_FALSE(dmult2d(a, b));
    EXPECT_FALSE(dmult2d(DMatrix(), DMatrix()));
    EXPECT_FALSE(dmult2d1d(a, DVector::Ones(3)));
}

TEST(Matrices, InvertFromTheLowerTriangle)
{
    DMatrix m(2, 2);
    m << 4, 99, 2, 3;
    ASSERT_EQ(dinvert2d(m), 0);
    EXPECT_TRUE(m.isApprox((DMatrix(2, 2) << 0.375, -0.25, -0.25, 0.5).finished()));

    DMatrix hilbert(6, 6);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j)
            hilbert(i, j) = 1.0 / (i + j + 1);
    DMatrix inverse = hilbert;
    ASSERT_EQ(dinvert2d(inverse), 0);
    EXPECT_NEAR(inverse(0, 0), 36, 1e-6); // the exact inverse has whole numbers
    EXPECT_NEAR(inverse(5, 5), 698544, 1e-1);
}

TEST(Matrices, TellWhyTheyCannotBeInverted)
{
    const struct {
        const char *name;
        double a, b, c;
        int code;
    } rows[] = {
        {"negative", -1, 0, 1, 20}, {"tiny", 1e-13, 0, 1, 21}, {"indefinite", 1, 2, 1, 22}, {"singular", 1, 1, 1, 23}};
    for (const auto &row : rows) {
        DMatrix m(2, 2);
        m << row.a, row.b, row.b, row.c;
        const DMatrix before = m;
        EXPECT_EQ(dinvert2d(m), row.code) << row.name;
        EXPECT_EQ(m, before) << row.name;
    }
    DMatrix empty, wide(2, 3);
    EXPECT_EQ(dinvert2d(empty), 10);
    EXPECT_EQ(dinvert2d(wide), 10);
}
