#include "core/model/placement.h"

#include <algorithm>
#include <cmath>

#include "core/model/model.h"
#include "core/system/matrix.h"

// VN_matrixInverseDouble refuses small pivots, which occur where several models in a row are scaled down. With its axes
// scaled to unit length, a matrix is refused only if their directions allow no inverse.
bool vn_placementInverse(const double placement[4][4], double inverse[4][4])
{
    if (VN_matrixInverseDouble(placement, inverse))
        return true;

    double axes[4][4] = {}, size[3];
    for (int i = 0; i < 3; ++i) {
        size[i] = std::hypot(placement[i][0], placement[i][1], placement[i][2]);
        if (!(size[i] > 1e-30))
            return false;
        for (int j = 0; j < 3; ++j)
            axes[i][j] = placement[i][j] / size[i];
    }
    axes[3][3] = 1.0;
    double inverseAxes[4][4];
    if (!VN_matrixInverseDouble(axes, inverseAxes))
        return false;

    const double position[3] = {placement[3][0], placement[3][1], placement[3][2]};
    for (int j = 0; j < 3; ++j) {
        inverse[3][j] = inverse[j][3] = 0.0;
        for (int i = 0; i < 3; ++i) {
            inverse[i][j] = inverseAxes[i][j] / size[j];
            inverse[3][j] -= position[i] * inverse[i][j];
        }
    }
    inverse[3][3] = 1.0;
    return true;
}

bool vn_placementInverse(const float placement[4][4], float inverse[4][4])
{
    double precise[4][4];
    for (int i = 0; i < 4; ++i)
        std::copy_n(placement[i], 4, precise[i]);
    if (!vn_placementInverse(precise, precise))
        return false;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            inverse[i][j] = float(precise[i][j]);
    return true;
}

void vn_worldToPlacement(const float placement[4][4], float matrix[4][4])
{
    VN_matrixCopy(VN_identite, matrix);
    vn_placementInverse(placement, matrix);
}

// Geometry that an ancestor deforms is stored in the ancestor's space. The model's own placement has brought it there,
// and decides whether it is mirrored. The model's box is made anew in the ancestor's space, so only the ancestor's
// placement can mirror it.
bool vn_isShownMirrored(const __VN_Model *model)
{
    const __VN_Model *carrier = model->bboxDisp && model->latdep ? model->latdep : model;
    return VN_matrixDeterminant3(carrier->gmat) < 0;
}
