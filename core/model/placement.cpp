#include "core/model/placement.h"

#include <cmath>

#include "core/system/matrix.h"

// Models on shrunken models soon fall below the smallest pivot. With axes of unit length only their directions
// decide whether there is an inverse.
int vn_placementInverse(const float placement[4][4], float inverse[4][4])
{
    if (VN_matrixInverse(placement, inverse))
        return 1;

    double axes[4][4] = {}, size[3];
    for (int i = 0; i < 3; ++i) {
        size[i] = std::hypot(double(placement[i][0]), double(placement[i][1]), double(placement[i][2]));
        if (!(size[i] > 1e-30))
            return 0;
        for (int j = 0; j < 3; ++j)
            axes[i][j] = placement[i][j] / size[i];
    }
    axes[3][3] = 1.0;
    if (!VN_matrixInverseDouble(axes, axes))
        return 0;

    const double position[3] = {placement[3][0], placement[3][1], placement[3][2]};
    for (int j = 0; j < 3; ++j) {
        double moved = 0.0;
        for (int i = 0; i < 3; ++i) {
            const double element = axes[i][j] / size[j];
            moved -= position[i] * element;
            inverse[i][j] = float(element);
        }
        inverse[3][j] = float(moved);
        inverse[j][3] = 0.0f;
    }
    inverse[3][3] = 1.0f;
    return 1;
}
