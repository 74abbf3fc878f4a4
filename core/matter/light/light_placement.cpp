// Position and interest of lights, and their changes by the user. A light stores no matrix: it is computed from these
// two points

#include <string.h>

#include "core/matter/light.h"
#include "core/matter/sight.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

__VN_Model *VN_lightIcon, *VN_bulbIcon, *VN_cameraIcon;

void vn_lightPlacementMatrix(const light *lig, float matrix[4][4])
{
    vn_sightMatrix(lig->position, lig->interest, matrix);
}

static vn_Sight sightOf(light *lig)
{
    vn_Sight sight = {lig->position, lig->interest, {}};
    vn_lightPlacementMatrix(lig, sight.axes);
    return sight;
}

void VN_addLigTrans(light *lig, const VN_Vector *delta)
{
    sightOf(lig).movePosition(*delta);
}

void VN_addLitTrans(light *lig, const VN_Vector *delta)
{
    sightOf(lig).moveInterest(*delta);
}

void vn_addLigRot(light *lig, const VN_Vector *angles)
{
    sightOf(lig).turn(*angles);
}

void VN_getLigTransformations(light *lig, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation)
{
    float matrix[4][4];
    vn_lightPlacementMatrix(lig, matrix);
    *rotation = {0, 0, 0};
    VN_matrixExtractTransformations(matrix, scaling, rotation, translation);
}

// --- the icons that views draw for spots and point lights

void VN_setLigModel(light *lig)
{
    if (VN_lightIcon)
        vn_lightPlacementMatrix(lig, VN_lightIcon->gmat);
}

void VN_setBlbModel(light *lig)
{
    if (!VN_bulbIcon)
        return;

    const VN_Vector position = lig->position;
    const float row[3] = {position.x, position.y, position.z};
    memcpy(VN_bulbIcon->gmat[3], row, sizeof row);
}
