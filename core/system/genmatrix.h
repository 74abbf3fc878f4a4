#pragma once

#include <stdint.h>

// Matrices of any size, in double precision. They are for custom effects; the system itself doesn't use them. Results
// are written into matrices that the caller has allocated; their sizes aren't checked.

struct VN_GenMatrixDbl {
    int32_t rows; // rows and cols may be lowered for a while: the functions then work on that part
    int32_t cols;
    double **data; // data[row][column], in the same block as the record
};

VN_GenMatrixDbl *VN_generalMatrixAllocateDbl(int rows, int cols);   // new, not cleared; null without memory
VN_GenMatrixDbl *VN_generalMatrixIdentityDbl(int n);                // new
VN_GenMatrixDbl *VN_generalMatrixCopyDbl(const VN_GenMatrixDbl *m); // new; null for null

// Sets the pointer to null, which may be null already
void VN_generalMatrixDisposeDbl(VN_GenMatrixDbl **m);
void VN_generalMatrixCopyElement(const VN_GenMatrixDbl *src, VN_GenMatrixDbl *dst);

// out may be a or b
void VN_generalMatrixAddDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixSubtractDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixMultiplyDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);
void VN_generalMatrixTransposeDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out); // out is another matrix

// For 2 x 2 and 3 x 3; out may be m. 0: the determinant is below 0.0001, and out stays as it was
int VN_generalMatrixInverse2Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);
int VN_generalMatrixInverse3Dbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);

// Pseudo-inverses. `out` is another matrix with m.cols rows and m.rows columns

// For 2 or 3 rows only, which must be independent; else this returns 0, and out stays as it was
int VN_generalMatrixPseudoInverseDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);
// For any matrix; 0: no memory
int VN_generalMatrixGrevilleInverseDbl(const VN_GenMatrixDbl *m, VN_GenMatrixDbl *out);

void VN_generalMatrixPrintDbl(const char *title, const VN_GenMatrixDbl *m); // on standard output
