// Mirror images of models.
//
// No scaling, rotation and translation can mirror a model without turning its scaling negative. So its geometry is mirrored
// along its own Z axis, and the model placed where that gives the image in the world. The same done to each model of a
// branch leaves little to do below its root: in the space of the father, who has mirrored his Z axis too, a son is mirrored
// along Z as well.

#include "core/deform/envelope.h"
#include "core/geometry/model_command.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/settings.h"
#include "core/system/vector_operators.h"

static constexpr float ALONG_Z[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}};

static VN_Vector mirroredAngles(VN_Vector angles)
{
    return {-angles.x, -angles.y, angles.z};
}

static VN_Vector mirroredPoint(VN_Vector point)
{
    return {point.x, point.y, -point.z};
}

// The angles of what turns the model in the world, mirrored in its own space and in the world
static VN_Vector anglesOfImage(const __VN_Model *model, const float mirror[4][4])
{
    float turn[4][4];
    VN_matrixMultiplySub3(ALONG_Z, model->grot, turn);
    VN_matrixMultiplySub3(turn, mirror, turn);
    VN_Vector angles = mirroredAngles(model->vrot);
    VN_matrixExtractXyzRotation(turn, &angles);
    return angles;
}

static void mirrorShear(__VN_Model *model)
{
    const auto mirror = [](VN_Vector &y, VN_Vector &z) {
        y = mirroredPoint(y);
        z = -mirroredPoint(z);
    };
    mirror(model->cComp[0], model->cComp[1]);
    for (int i = 0; model->cCompList && i < model->cCompList->count; ++i)
        mirror(model->cCompList->items[i].deltaY, model->cCompList->items[i].deltaZ);
}

// All but the placement
static void mirrorInside(__VN_Model *model)
{
    if (model->nbdef > 0) {
        VN_modelMultiplyDefinition(model, ALONG_Z);
        VN_modelInverse(model);
    }
    if (model->invKin)
        model->invKin->prot = mirroredAngles(model->invKin->prot);
    if (model->envRest) {
        model->envRest->rotation = mirroredAngles(model->envRest->rotation);
        model->envRest->translation = mirroredPoint(model->envRest->translation);
    }
    mirrorShear(model);
}

__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch)
{
    const float size = model && plane ? length(plane->normal) : 0;
    if (!(size > 0.0001f))
        return nullptr;
    __VN_Model *image = branch ? VN_modelCopy(model, nullptr) : VN_modelCopyNode(model, 1);
    if (!image)
        return nullptr;
    if (branch)
        VN_envelopRebuild(image, 0, 0);

    const VN_Vector normal = plane->normal * (1 / size);
    float mirror[4][4];
    VN_matrixSymmetry(&normal, mirror);
    image->scal = VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL ? model->cScl : model->gscl;
    image->vrot = anglesOfImage(model, mirror);
    image->trans = model->gtrs - normal * (2 * dot(model->gtrs - plane->point, normal));
    mirrorInside(image);

    // Side by side with the originals, which know their places in the world
    __VN_Model *original = VN_modelNextSon(model, nullptr), *part = VN_modelNextSon(image, nullptr);
    for (; part && original;
         part = VN_modelNextSon(image, part), original = VN_modelNextSon(model, original)) {
        part->vrot = vn_effectorTurnsByItself(original->father, original) ? anglesOfImage(original, mirror)
                                                                          : mirroredAngles(part->vrot);
        part->trans = mirroredPoint(part->trans);
        mirrorInside(part);
    }
    vn_modelUpdateBranch(nullptr, image);

    for (part = image; part; part = VN_modelNextSon(image, part))
        if (vn_modelIsSkin(part))
            VN_envelopCompUpdate(part);
    return image;
}
