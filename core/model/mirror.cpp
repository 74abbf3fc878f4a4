// Mirror images of models.
//
// No scaling, rotation and translation can mirror a model without negative scaling. So the geometry of a model is
// mirrored along its own Z axis, and the model is placed where this gives the mirror image in the world. The same is
// done to each model of the branch. Since the space of the father is mirrored along Z too, a son is placed by mirroring
// its values along Z.

#include <math.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/point_remap.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/instance.h"
#include "core/model/mirror.h"
#include "core/model/mirror_motion.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/temporary_value.h"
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

void vn_mirroredAngles(const float turn[4][4], const VN_Vector &normal, VN_Vector *angles)
{
    float mirror[4][4], mirrored[4][4];
    VN_matrixSymmetry(&normal, mirror);
    VN_matrixMultiplySub3(ALONG_Z, turn, mirrored);
    VN_matrixMultiplySub3(mirrored, mirror, mirrored);
    VN_matrixExtractXyzRotation(mirrored, angles);
}

static VN_Vector anglesOfImage(const __VN_Model *model, const VN_Vector &normal)
{
    VN_Vector angles = mirroredAngles(model->vrot);
    vn_mirroredAngles(model->grot, normal, &angles);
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

// Mirrors all but the placement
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
    return VN_modelSymmetry(model, plane, branch, {});
}

__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch,
                             const vn_CopiedBranch &copied)
{
    const float size = model && plane ? length(plane->normal) : 0;
    if (!(size > 0.0001f))
        return nullptr;
    __VN_Model *image = branch ? VN_modelCopy(model, /*father=*/nullptr, copied)
                               : VN_modelCopyNode(model, VN_SINGLE_COPY, copied);
    if (!image)
        return nullptr;
    if (branch)
        VN_envelopRebuild(image, /*afterLoad=*/0, /*oldFormat=*/0);

    const VN_Vector normal = plane->normal * (1 / size);
    image->scal = VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL ? model->cScl : model->gscl;
    image->vrot = anglesOfImage(model, normal);
    image->trans = model->gtrs - normal * (2 * dot(model->gtrs - plane->point, normal));
    mirrorInside(image);

    // The originals are visited side by side, since their global values are known
    __VN_Model *original = VN_modelNextSon(model, nullptr), *part = VN_modelNextSon(image, nullptr);
    for (; part && original;
         part = VN_modelNextSon(image, part), original = VN_modelNextSon(model, original)) {
        part->vrot = vn_effectorTurnsByItself(original->father, original) ? anglesOfImage(original, normal)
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

// ---- What is copied once the image is in the scene

static void mirrorLattice(VN_Lattice *lattice)
{
    std::swap(lattice->boxMin.z, lattice->boxMax.z);
    for (float *z : {&lattice->boxMin.z, &lattice->boxMax.z})
        *z = -*z;
    const int count = lattice->nx * lattice->ny;
    for (int column = 0; column < count; ++column) {
        VN_Vector *points = lattice->points + ptrdiff_t(column) * lattice->nz;
        std::reverse(points, points + lattice->nz);
        std::transform(points, points + lattice->nz, points, mirroredPoint);
        if (uint16_t *flags = lattice->flags ? lattice->flags + ptrdiff_t(column) * lattice->nz : nullptr)
            std::reverse(flags, flags + lattice->nz);
    }
}

static void mirrorKey(VN_ClusterKey *key, int floats)
{
    for (float *entry = key->entries, *end = entry + ptrdiff_t(key->nbEntries) * floats; entry < end;
         entry += floats)
        for (int z = 2; z < floats; z += 3)
            entry[z] = -entry[z];
}

static void mirrorClusters(__VN_Model *model, const vn_GeometryKind &kind)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        for (VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next)
            mirrorKey(key, vn_clusterKeyFloats(model->type));

    // The geometry was inverted, which has given the points new numbers. Clusters get these numbers here; the joints of
    // a skin already have them.
    const TemporaryValue role(model->envRole, VN_ENV_NONE);
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
    if (void *scratch = VN_gblIndex ? kind.copy(model->data[0]) : nullptr) {
        vn_geometryInverse(model->type, scratch);
        kind.dispose(scratch);
    }
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    vn_clustersFollowReversal(model);
}

// ---- Instances

// The axis along which an instance is scaled by -1 to show the mirror image. An instance can't change the points of its
// master, and scalings are inherited axis by axis, so all parts below the master may only be rotated about this axis.
// -1: there is no such axis, or scalings are inherited in another way
static int axisOfImage(__VN_Model *instance)
{
    __VN_Model *master = VN_modelMasterFromInstance(instance);
    if (!master)
        return 2;
    if (instance->son || VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        return -1;
    bool fits[3] = {true, true, true};
    std::vector<__VN_Model *> masters = {master}; // also masters of instances inside them
    for (size_t i = 0; i < masters.size(); ++i)
        for (__VN_Model *top = masters[i], *part = top; part; part = VN_modelNextSon(top, part)) {
            for (int axis = 0; part != top && axis < 3; ++axis)
                fits[axis] &= fabsf(part->mrot[axis][axis]) > 0.999999f;
            __VN_Model *inner = part->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(part) : nullptr;
            if (inner && std::ranges::find(masters, inner) == masters.end())
                masters.push_back(inner);
        }
    return fits[2] ? 2 : fits[1] ? 1 : fits[0] ? 0 : -1;
}

const __VN_Model *vn_unmirrorableInstance(__VN_Model *model, bool branch)
{
    for (__VN_Model *part = model; part; part = branch ? VN_modelNextSon(model, part) : nullptr)
        if (part->role == VN_ALGO_INSTANCE && axisOfImage(part) < 0)
            return part;
    return nullptr;
}

// The instance was already rotated like a model whose points are mirrored along Z. This mirrors it along another axis
// instead.
static void mirrorInstance(__VN_Model *instance)
{
    constexpr vn_MirrorRule same, otherWay = {-1, 0}, halfRound = {1, 180};
    const int axis = axisOfImage(instance);
    std::vector<vn_MirrorRule> size(3), turn(3);
    size[size_t(std::max(axis, 0))] = otherWay;
    if (axis == 1)
        turn = {halfRound, same, same};
    else if (axis == 0)
        turn = {otherWay, halfRound, same};

    __VN_Elem *elem = vn_elementOf(instance);
    vn_MirroredValues{VN_ATTR_MODEL_SCALING, &instance->scal.x, size}.mirror(elem);
    vn_MirroredValues{VN_ATTR_MODEL_ROTATION, &instance->vrot.x, turn, float(180 / M_PI)}.mirror(elem);
    vn_modelUpdateBranch(instance->father, instance);
}

void vn_modelMirrorCopied(__VN_Model *original, __VN_Model *image, const VN_Plane *plane)
{
    for (__VN_Model *part = image, *source = original; part && source;
         part = VN_modelNextSon(image, part), source = VN_modelNextSon(original, source)) {
        vn_mirrorMotion(source, part, plane, !part->father);
        if (part->role == VN_ALGO_INSTANCE)
            mirrorInstance(part);
    }

    for (__VN_Model *model = image; model; model = VN_modelNextSon(image, model)) {
        std::for_each_n(model->nodeLat, model->nodeLat ? model->nbNodeLat : 0, mirrorLattice);
        std::for_each_n(model->branchLat, model->branchLat ? model->nbBranchLat : 0, mirrorLattice);
        const vn_GeometryKind *kind = vn_geometryKind(model->type);
        for (int i = 1; kind && i < model->nbdef; ++i) {
            kind->transform(model->data[i], ALONG_Z, ALONG_Z);
            vn_geometryInverse(model->type, model->data[i]);
        }
        if (kind && model->nbdef > 0)
            mirrorClusters(model, *kind);
    }
}
