/*
 * Computes the axes of a camera and fits views to a box. VN_camMat takes the axes without roll
 * from vn_sightMatrix, turns them by the stored roll, and only then lets an up-vector constraint
 * store a new roll in the camera. Calling it can therefore change the camera. VN_setCamView works
 * apart from this: it moves position and interest together and then chooses the visible height by
 * the type of view.
 */
#include <algorithm>
#include <math.h>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/matter/sight.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// --- up-vector constraint

// The model towards which the camera's up vector points at the current frame, or null.
static const __VN_Model *upVectorModel(VN_Camera *camera)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(camera);
    const __VN_Elem *target =
        elem ? VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_TRANSFO, VN_REL_CAMERA_UP_VECTOR,
                                          chapters::models, /*outChapter=*/nullptr, /*outIndex=*/nullptr)
             : nullptr;
    if (!target)
        return nullptr;

    // Reads the dictionary's current relation, so it has to follow the search above directly.
    const VN_ARelation *relation = VN_elemdictGetCurRelation(dict, elem, VN_FORWARD, VN_RELGR_TRANSFO);
    if (!relation || relation->active != 1)
        return nullptr;

    // Without an f-curve the active flag alone decides. With one, its value at the current time
    // must be above 0; the time is in seconds, so frame 48 at 24 frames per second is read at 2.
    fcurve *activation = VN_edGetFcvFromRelation(relation);
    if (activation && VN_fcurveIntegerValue(activation, float(VN_frameCurrent) / VN_frameRate,
                                            VN_READ_ACTIVE_RANGE, VN_AS_SWITCH) <= 0)
        return nullptr;

    return vn_modelOf(target);
}

// Expects the view and up axes before any roll, because the angle it stores is a full roll and not
// a change to the former one.
static void rollTowards(VN_Camera *camera, const __VN_Model *model, VN_Vector view, VN_Vector up)
{
    VN_Vector towards = model->gtrs - camera->position;
    VN_vectorNormalize(&towards);

    // A model in the line of sight gives no direction, so the roll stays
    const VN_Vector side = cross(view, towards);
    if (dot(side, side) < 0.00000001f)
        return;

    const VN_Vector wanted = vn_quarterTurn(view, side);
    const float roll = VN_vectorAngle(&up, &wanted);
    // The sign tells to which side the camera rolls. Looking along -Z with up +Y, a model towards
    // +X gives a side along -Y, so the roll is negative.
    camera->rotation.z = dot(side, up) < 0 ? -roll : roll;
}

// --- matrix

void VN_camMat(VN_Camera *camera, float matrix[4][4])
{
    if (!vn_sightMatrix(camera->position, camera->interest, matrix))
        return;

    // Both axes are taken before the multiplication, which writes the rolled axes into the same
    // matrix.
    const VN_Vector up = {matrix[1][0], matrix[1][1], matrix[1][2]};
    const VN_Vector view = {-matrix[2][0], -matrix[2][1], -matrix[2][2]};
    float roll[4][4];
    VN_matrixZRotation(camera->rotation.z, roll);
    VN_matrixMultiply(roll, matrix, matrix);

    if (const __VN_Model *model = upVectorModel(camera))
        rollTowards(camera, model, view, up);
}

// --- framing

void VN_setCamView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, int stretches)
{
    // Flat sides are widened because dy is a divisor below and a size of 0 would give an empty
    // view. A side at 5 becomes about 4.9995 to 5.0005; scaling can't widen a side at 0, so that
    // one becomes -0.1 to 0.1.
    for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
        float &low = min->*axis, &high = max->*axis;
        if (fabsf(high - low) >= 0.0001f)
            continue;
        if (fabsf(high) < 0.0001f) {
            low -= 0.1f;
            high += 0.1f;
        } else {
            low /= 1.0001f;
            high *= 1.0001f;
        }
    }

    // Moving both ends by the same vector keeps direction and distance of the view.
    const VN_Vector shift = camera->interest - (*min + *max) * 0.5f;
    camera->interest -= shift;
    camera->position -= shift;

    const float dx = fabsf(max->x - min->x), dy = fabsf(max->y - min->y), dz = fabsf(max->z - min->z);
    switch (camera->viewType) {
    case VN_VIEW_FRONT:
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
    case VN_VIEW_DOPESHEET:
        if (stretches) {
            // Dividing by the former scale gives back the unstretched aspect, so repeated calls
            // don't add up. With aspect 2 and a box of 100 by 10, the scale becomes 5 and the
            // aspect 10; the next call starts from 10 / 5 = 2 again.
            const float aspect = camera->aspect / (camera->aspectScale != 0 ? camera->aspectScale : 1);
            camera->fov = dy;
            camera->aspectScale = dx / (dy * aspect);
            camera->aspect = aspect * camera->aspectScale;
        } else {
            // The width needs a height too: a box of 40 by 10 at aspect 2 needs max(10, 20) = 20.
            camera->fov = std::max(dy, dx / camera->aspect);
        }
        break;
    case VN_VIEW_TOP:
        camera->fov = std::max(dz, dx / camera->aspect);
        break;
    case VN_VIEW_RIGHT:
        camera->fov = std::max(dy, dz / camera->aspect);
        break;
    default:
        break;
    }
}
