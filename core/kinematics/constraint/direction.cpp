// Turns models towards directions in the world, which surfaces, curves or other models give.

#include <cmath>
#include <numbers>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/face.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"

// Converts a direction to the parent's axes. The parent's scaling only matters if it shears the model.
static VN_Vector inFathersAxes(const __VN_Model *model, VN_Vector direction)
{
    if (!model->father)
        return direction;

    float back[4][4];
    VN_matrixTranspose(model->father->grot, back);
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        vn_placementInverse(model->father->gmat, back);
    return vn_transformDirection(direction, back);
}

// roll: a turn about the model's X axis before. Only that angle contains it, since a formula may replace the angle.
static bool setRotation(__VN_Model *model, const float rotation[4][4], float roll = 0.0f)
{
    VN_Vector angles = VN_origin;
    VN_matrixExtractXyzRotation(rotation, &angles);
    angles.x = std::remainder(angles.x + roll, 2 * std::numbers::pi_v<float>);
    VN_modelSetRotation(model, &angles, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    return true;
}

// Turns the model so that its Y axis points along the normal
static bool alignToNormal(__VN_Model *model, VN_Vector x, VN_Vector normal, float roll)
{
    x = inFathersAxes(model, x);
    normal = inFathersAxes(model, normal);
    float rotation[4][4], rollMatrix[4][4];
    if (!VN_matrixAlignYAxes(&x, &normal, rotation))
        return false;

    VN_matrixYRotation(roll, rollMatrix);
    VN_matrixMultiply(rollMatrix, rotation, rotation);
    return setRotation(model, rotation);
}

int vn_norConstrMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal)
{
    return alignToNormal(model, xDirection, normal, model->pathParam[1]);
}

int vn_constr3PtsMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal)
{
    return alignToNormal(model, xDirection, normal, 0.0f);
}

int vn_tanConstrMapDirection(__VN_Model *model, VN_Vector tangent)
{
    const VN_ARelation *rel = VN_elemdictGetRelation(vn_currentDict(), vn_elementOf(model),
                                                     VN_REL_UP_VECTOR_CONSTRAINT, chapters::models, 0);
    const __VN_Elem *above = rel ? vn_elementAt(vn_currentDict(), *rel) : nullptr;
    const __VN_Model *up = vn_modelOf(above);

    tangent = inFathersAxes(model, tangent);
    const VN_Vector towards = inFathersAxes(model, up ? up->gtrs - model->gtrs : VN_yAxis);
    float rotation[4][4];
    return VN_matrixAlignAxes(&tangent, &towards, rotation)
               ? setRotation(model, rotation, model->pathParam[0])
               : 0;
}

// A triangle, made of a cardinal curve without tension: its sides are straight, but the constraint can bend them.
__VN_Model *vn_constr3PntsFormFace()
{
    VN_Face *face = VN_faceAllocate();
    if (!face)
        return nullptr;

    VN_Spline &contour = face->contour;
    contour.type = VN_SPLINETYPE_CARDINAL;
    contour.tension = 0.0f;
    contour.closed = 1;
    for (const VN_Vector &corner : {VN_Vector{1, 0, 0}, VN_Vector{-1, 0, -1}, VN_Vector{-1, 0, 1}})
        if (!VN_splineAddPoint(&contour, contour.nbKey, &corner)) {
            VN_faceDispose(&face);
            return nullptr;
        }
    VN_splineUpdateMatrix(&contour);
    VN_splineTouch(&contour);

    __VN_Model *model = VN_modelGetNode(face, VN_MODELTYPE_FACE, "face");
    if (!model) {
        VN_faceDispose(&face);
        return nullptr;
    }
    vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_SELECTED);
    return model;
}
