// No program here calls this: it is for effects. Curves and surfaces are evaluated by nurbs_span.h.

#include <algorithm>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/alloc.h"
#include "core/system/genmatrix.h"

// What each control point of a span weighs in the left (mode 0) or right rim of de Boor's triangle: its entries are
// the control points of the span when it is cut at u, and the last one is the curve's point there.

VN_GenMatrixDbl *VN_nurbsMatrixBasisFunction(VN_NurbsDir *dir, double u, int *first, int mode)
{
    if (!dir || !vn_nurbsDirFilled(*dir))
        return nullptr;

    const vn_NurbsSpan span(*dir, u);
    const int order = span.order;
    VN_GenMatrixDbl *matrix = VN_generalMatrixIdentityDbl(order);
    if (!matrix)
        return nullptr;

    *first = vn_wrapped(span.first, dir->noPoints);
    for (int point = 0; point < order; ++point) {
        vn_SmallBuffer<double> entries(order);
        for (int i = 0; i < order; ++i)
            entries[i] = i == point;
        for (int level = 0; level < order; ++level) {
            const int last = order - 1 - level;
            matrix->data[point][mode == 0 ? level : last] = entries[mode == 0 ? 0 : last];
            for (int i = 0; i < last; ++i) {
                const double share = span.share(level, i);
                entries[i] = share * entries[i] + (1.0 - share) * entries[i + 1];
            }
        }
    }
    return matrix;
}

double *VN_nurbsCrvBasisFunctions(VN_GenMatrixDbl *matrix, int mode)
{
    if (!matrix)
        return nullptr;

    double *weights = vn_knotsAllocate(matrix->rows);
    for (int i = 0; weights && i < matrix->rows; ++i)
        weights[i] = matrix->data[i][mode == 0 ? matrix->rows - 1 : 0];
    return weights;
}
