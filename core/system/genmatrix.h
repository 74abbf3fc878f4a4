#pragma once

#include <stdint.h>

// Matrices of any size, in double, for effects: no program here uses them. Results are written into matrices that the
// caller has allocated large enough; sizes aren't checked.

struct VN_GenMatrixDbl {
    int32_t rows; // may be lowered for a while, as cols: the functions then work on that part
    int32_t cols;
    double **data; // data[row][column]; belongs to the record's own block
};

VN_GenMatrixDbl *VN_generalMatrixAllocateDbl(int rows, int cols);   // not cleared; null without memory
VN_GenMatrixDbl *VN_generalMatrixIdentityDbl(int n);                // new
VN_GenMatrixDbl *VN_generalMatrixCopyDbl(const VN_GenMatrixDbl *m); // new; null for null
void VN_generalMatrixDisposeDbl(VN_GenMatrixDbl **m);               // slot; null allowed
void VN_generalMatrixCopyElement(const VN_GenMatrixDbl *src, VN_GenMatrixDbl *dst);

// out may be a or b
void VN_generalMatrixAddDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixSubtractDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixMultiplyDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixTransposeDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out); // out is another matrix

// 2 x 2 and 3 x 3; out may be m. 0: determinant below 0.0001, out untouched
int VN_generalMatrixInverse2Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);
int VN_generalMatrixInverse3Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);

// Pseudo-inverses; out is another matrix, m.cols x m.rows

// only 2 or 3 rows, which must be independent: else 0, out untouched
int VN_generalMatrixPseudoInverseDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);
int VN_generalMatrixGrevilleInverseDbl(const VN_GenMatrixDbl *m,
                                       VN_GenMatrixDbl *out); // any; 0 only without memory

void VN_generalMatrixPrintDbl(const char *title, const VN_GenMatrixDbl *m); // to standard output
