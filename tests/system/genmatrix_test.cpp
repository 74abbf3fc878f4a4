/*
 * Checks the matrix functions by the laws their results must obey, or against products worked out
 * by hand. Several calls write into one of their own arguments, which must give the same result as
 * a separate target. Matrices are held by smart pointers that dispose of them; the functions get
 * the bare pointers.
 */
#include <gtest/gtest.h>
#include <initializer_list>
#include <memory>

#include "core/system/genmatrix.h"

// The dispose function wants the address of a pointer. It gets that of the parameter, a copy,
// which does no harm as the smart pointer is done with its own.
struct Dispose {
    void operator()(VN_GenMatrixDbl *m) const { VN_generalMatrixDisposeDbl(&m); }
};
using GenMatrix = std::unique_ptr<VN_GenMatrixDbl, Dispose>;

// Fills the matrix row by row: with three columns, the fourth element goes to [1][0]. There must
// not be more elements than places. Without elements, the matrix serves as a target for results.
static GenMatrix matrix(int rows, int cols, std::initializer_list<double> elements = {})
{
    GenMatrix m(VN_generalMatrixAllocateDbl(rows, cols));
    int at = 0;
    for (double element : elements) {
        m->data[at / cols][at % cols] = element;
        ++at;
    }
    return m;
}

// The expected matrix sets the range compared. The sizes themselves are not checked, and the other
// matrix must not be smaller.
static void expectMatrix(const GenMatrix &m, const GenMatrix &expected, const char *what = "")
{
    for (int i = 0; i < expected->rows; ++i)
        for (int j = 0; j < expected->cols; ++j)
            EXPECT_NEAR(m->data[i][j], expected->data[i][j], 1e-9) << what << " [" << i << "][" << j << "]";
}

TEST(GenMatrix, ProductIntoAFactor)
{
    const GenMatrix a = matrix(2, 2, {1, 2, 3, 4}), b = matrix(2, 2, {0, 1, 5, 6});
    const GenMatrix product = matrix(2, 2, {10, 13, 20, 27});
    const GenMatrix overA(VN_generalMatrixCopyDbl(a.get())), overB(VN_generalMatrixCopyDbl(b.get()));
    // Written straight into the left factor, the first result, 10, would replace the 1 that the
    // next one needs: 1 * 1 + 2 * 6 = 13 would become 22.
    VN_generalMatrixMultiplyDbl(overA.get(), b.get(), overA.get());
    VN_generalMatrixMultiplyDbl(a.get(), overB.get(), overB.get());
    expectMatrix(overA, product);
    expectMatrix(overB, product);
}

TEST(GenMatrix, LoweredSizesBoundTheWork)
{
    const GenMatrix a = matrix(3, 3, {1, 2, 9, 3, 4, 9, 9, 9, 9}), out = matrix(2, 2);
    // The rows stay where they are, but the nines are now outside. The target has just two rows
    // and columns, so work in the old size would also write past its end.
    a->rows = a->cols = 2;
    VN_generalMatrixMultiplyDbl(a.get(), a.get(), out.get());
    expectMatrix(out, matrix(2, 2, {7, 10, 15, 22}));
}

TEST(GenMatrix, SmallInversesInPlace)
{
    // The determinants are -1 and 11. The larger matrix begins with a zero, so its inverse can't
    // be had by simply dividing by the first element.
    const GenMatrix two = matrix(2, 2, {1, 2, 3, 5}), three = matrix(3, 3, {0, 2, 1, 1, 0, 3, 2, 1, 1});
    const GenMatrix identity2(VN_generalMatrixIdentityDbl(2)), identity3(VN_generalMatrixIdentityDbl(3));
    const GenMatrix inverse2(VN_generalMatrixCopyDbl(two.get()));
    const GenMatrix inverse3(VN_generalMatrixCopyDbl(three.get()));

    ASSERT_EQ(VN_generalMatrixInverse2Dbl(inverse2.get(), inverse2.get()), 1);
    VN_generalMatrixMultiplyDbl(two.get(), inverse2.get(), inverse2.get());
    expectMatrix(inverse2, identity2);
    ASSERT_EQ(VN_generalMatrixInverse3Dbl(inverse3.get(), inverse3.get()), 1);
    VN_generalMatrixMultiplyDbl(three.get(), inverse3.get(), inverse3.get());
    expectMatrix(inverse3, identity3);

    // The determinant is 0.00001, which counts as zero here. The target must keep what the product
    // above left in it, the identity.
    const GenMatrix nearlyFlat = matrix(2, 2, {1, 2, 2, 4.00001});
    EXPECT_EQ(VN_generalMatrixInverse2Dbl(nearlyFlat.get(), inverse2.get()), 0);
    expectMatrix(inverse2, identity2, "untouched");
}

// The properties of a pseudo-inverse: M P M = M, P M P = P, and both products are symmetric.
TEST(GenMatrix, GrevilleForEveryShapeAndRank)
{
    // In turn: square with full rank, two equal columns, more columns than rows, more rows than
    // columns, and square with a column of zeros.
    const GenMatrix cases[] = {
        matrix(3, 3, {2, 0, 1, 0, 3, 0, 1, 0, 1}), matrix(3, 2, {1, 1, 0, 0, 0, 0}),
        matrix(2, 4, {1, 2, 3, 4, 0, 1, 0, 2}),    matrix(4, 2, {1, 0, 2, 1, 3, 0, 4, 2}),
        matrix(3, 3, {1, 0, 2, 2, 0, 4, 3, 0, 7}),
    };
    for (const GenMatrix &m : cases) {
        // The pseudo-inverse has the shape of the transposed matrix, so the two products are
        // square but may differ in size.
        const GenMatrix p = matrix(m->cols, m->rows), mp = matrix(m->rows, m->rows),
                        pm = matrix(m->cols, m->cols), mpm = matrix(m->rows, m->cols),
                        pmp = matrix(m->cols, m->rows);
        ASSERT_EQ(VN_generalMatrixGrevilleInverseDbl(m.get(), p.get()), 1);
        VN_generalMatrixMultiplyDbl(m.get(), p.get(), mp.get());
        VN_generalMatrixMultiplyDbl(p.get(), m.get(), pm.get());
        VN_generalMatrixMultiplyDbl(mp.get(), m.get(), mpm.get());
        VN_generalMatrixMultiplyDbl(pm.get(), p.get(), pmp.get());
        expectMatrix(mpm, m, "M P M");
        expectMatrix(pmp, p, "P M P");
        for (const GenMatrix *product : {&mp, &pm}) {
            const GenMatrix transpose = matrix((*product)->rows, (*product)->rows);
            VN_generalMatrixTransposeDbl(product->get(), transpose.get());
            expectMatrix(transpose, *product, "symmetric");
        }
    }
}

TEST(GenMatrix, PseudoInverseOfTwoAndThreeRows)
{
    for (const GenMatrix &m :
         {matrix(2, 4, {1, 2, 3, 4, 0, 1, 0, 2}), matrix(3, 4, {1, 2, 3, 4, 0, 1, 0, 2, 5, 0, 0, 1})}) {
        // With independent rows, the matrix times its pseudo-inverse is the identity. The other
        // order would give a 4 by 4 matrix of lower rank.
        const GenMatrix p = matrix(4, m->rows), product = matrix(m->rows, m->rows);
        ASSERT_EQ(VN_generalMatrixPseudoInverseDbl(m.get(), p.get()), 1);
        VN_generalMatrixMultiplyDbl(m.get(), p.get(), product.get());
        expectMatrix(product, GenMatrix(VN_generalMatrixIdentityDbl(m->rows)));
    }
    // The second row is twice the first, so no matrix can make the product the identity and the
    // call must report 0.
    const GenMatrix dependent = matrix(2, 3, {1, 2, 3, 2, 4, 6}), p = matrix(3, 2);
    EXPECT_EQ(VN_generalMatrixPseudoInverseDbl(dependent.get(), p.get()), 0);
}

TEST(GenMatrix, NoMemoryForImpossibleSizes)
{
    // This would take about 2^65 bytes, more than a 64-bit size can hold.
    EXPECT_EQ(VN_generalMatrixAllocateDbl(INT32_MAX, INT32_MAX), nullptr);
    EXPECT_EQ(VN_generalMatrixCopyDbl(nullptr), nullptr);
}

TEST(GenMatrix, PrintsItsSizeAndRows)
{
    testing::internal::CaptureStdout();
    // The temporary matrix lives until the end of this statement, so the pointer is good for the
    // whole call.
    VN_generalMatrixPrintDbl("J", matrix(2, 3, {1, 2, 3, 4, 5, 6.5}).get());
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "--- J    2    3\n"
                                                      "    1.0000    2.0000    3.0000\n"
                                                      "    4.0000    5.0000    6.5000\n");
}
