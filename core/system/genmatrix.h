#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_GenMatrixDbl;

// VN_generalMatrixAllocateDbl, VN_generalMatrixDisposeDbl
struct VN_GenMatrixDbl {
    int32_t rows;  // may be lowered for a while by fitting and IK and put back before disposal
    int32_t cols;  // likewise
    double **data; // one block a row
};

VN_GenMatrixDbl *VN_generalMatrixAllocateDbl(int rows, int cols);   // not cleared; null without memory
VN_GenMatrixDbl *VN_generalMatrixIdentityDbl(int n);                // new
VN_GenMatrixDbl *VN_generalMatrixCopyDbl(const VN_GenMatrixDbl *m); // new; null for null
void VN_generalMatrixDisposeDbl(VN_GenMatrixDbl **m);               // slot; null allowed

// dst at least as large
void VN_generalMatrixCopyElement(const VN_GenMatrixDbl *src, VN_GenMatrixDbl *dst);

// out allocated, may be a or b
void VN_generalMatrixMultiplyDbl(const VN_GenMatrixDbl *a, const VN_GenMatrixDbl *b, VN_GenMatrixDbl *out);

// always 1; pseudo-inverse; out allocated a.cols x a.rows
int VN_generalMatrixGrevilleInverseDbl(const VN_GenMatrixDbl *a, VN_GenMatrixDbl *out);
