// Restores envelopes after loading and copying, when joints identify their skins only by order. Also finds out which
// skeletons moved since the last frame.

#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bone_motion.h"
#include "core/deform/envelope/records.h"
#include "core/geometry/mesh.h"
#include "core/model/control_points.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// ---- Old files

// Old files have records for joints, but not for the root of their chain. Adds the root's record, and sets the
// levels.
static void completeChain(__VN_Model *model, int level)
{
    __VN_Model *son = model->son;
    const bool isRoot = vn_modelIsChainRoot(model) && son && son->envInfo;
    if (!isRoot && !model->envInfo)
        return;

    if (isRoot && !model->envInfo) {
        if (model->envRole == VN_ENV_NONE)
            model->envRole = VN_ENV_SKEL;
        model->envInfo = VN_envelopInfoAllocate();
        if (!model->envInfo)
            return;
        for (const envlist *list = son->envInfo->lists; list; list = list->next)
            vn_envelopListAppend(model->envInfo, list->model);
        if (!model->envRest)
            vn_saveRestPose(model);
    } else if (!isRoot && model->envRole != VN_ENV_ROOT_CHAIN) {
        model->envRole = VN_ENV_SKEL;
    }

    model->envInfo->level = level;
    for (; son; son = son->brother)
        completeChain(son, level + 1);
}

// Old files also have a matrix for each point of a joint. The reader leaves them in the joint's first user data: a
// table with a pointer for each skin, followed by all matrices. They are applied to the rest geometry here.
static void applyOldMatrices(__VN_Model *joint)
{
    using Matrix = float[4][4];
    __VN_UserNode *node = joint->userData;
    if (!node || node->tag || !node->data)
        return;

    auto *const *table = static_cast<Matrix **>(node->data);
    const auto *end = reinterpret_cast<const Matrix *>(static_cast<char *>(node->data) + node->size);
    int k = 0;
    for (const envlist *list = joint->envInfo->lists; list; list = list->next, ++k) {
        const Matrix *matrix = table[k];
        vn_PointRun run;
        if (!matrix || !list->model || list->model->nbdef == 0 ||
            !vn_pointRun(list->model->data[0], list->model->type, /*runIndex=*/0, &run) || run.rational)
            continue;

        // The matrices of a skin end where those of the next one begin. Further points aren't transformed.
        const Matrix *last = end;
        int nextSkin = k + 1;
        for (const envlist *other = list->next; other && last == end; other = other->next, ++nextSkin)
            last = table[nextSkin] ? table[nextSkin] : end;
        for (const envvert *vertex = list->verts; vertex && matrix < last; vertex = vertex->next, ++matrix) {
            if (vertex->vertex < 0 || vertex->vertex >= run.count)
                continue;
            auto *point = reinterpret_cast<VN_Vector *>(vn_pointAt(run, vertex->vertex));
            *point = vn_transformPoint(*matrix, *point);
            if (list->model->type == VN_MODELTYPE_SPLINE)
                for (VN_Vector *handle : {point - 1, point + 1})
                    *handle = vn_transformPoint(*matrix, *handle);
        }
        if (list->model->type == VN_MODELTYPE_MESH)
            vn_meshChanged(static_cast<VN_Mesh *>(list->model->data[0]));
    }

    joint->userData = node->next;
    node->next = nullptr;
    VN_userDataDispose(&node);
}

// ---- Connecting skins with their joints

static int nbPoints(__VN_Model *skin)
{
    return skin->nbdef > 0 ? vn_nbControlPoints(skin->data[0], skin->type) : 0;
}

// Removes entries for points that don't exist. A rigid envelope has a single entry, with number -1.
static void dropStrayPoints(envlist *list)
{
    const bool isWhole = list->model->envRole == VN_ENV_RIGID;
    const int count = nbPoints(list->model);
    for (envvert **link = &list->verts; envvert *vertex = *link;) {
        if (isWhole ? vertex->vertex == -1 : vertex->vertex >= 0 && vertex->vertex < count) {
            link = &vertex->next;
            continue;
        }
        *link = vertex->next;
        free(vertex);
    }
    vn_envelopRecordsChanged();
}

static void setSkins(__VN_EnvSkelJnt *record, const std::vector<__VN_Model *> &skins)
{
    envlist *list = record->lists;
    while (list && list->next)
        list = list->next;
    for (auto skin = skins.rbegin(); list && skin != skins.rend(); list = list->prev, ++skin)
        list->model = *skin;
}

static void reconnect(__VN_Model *root, bool oldFormat)
{
    const std::vector<__VN_Model *> skins = vn_skinsOfSkeleton(root);
    __VN_Model *envelope = vn_isLocalRoot(root) ? vn_localEnvelopeOf(root) : root->father;
    if (!envelope)
        return;
    if (envelope->envRole == VN_ENV_NONE)
        envelope->envRole = VN_ENV_GLOBAL;

    for (const vn_Bone &bone : vn_bonesOf(envelope, root)) {
        setSkins(bone.model->envInfo, skins);
        if (oldFormat)
            applyOldMatrices(bone.model);
        for (envlist *list = bone.model->envInfo->lists; list; list = list->next)
            if (list->model)
                dropStrayPoints(list);
    }
    for (__VN_Model *skin : skins)
        VN_envelopDispDef(skin);
    VN_envelopHierUpdate(root);
}

void VN_envelopRebuild(__VN_Model *model, int afterLoad, int oldFormat)
{
    if (!model)
        return;

    vn_modelUpdateBranch(model->father, model);
    for (__VN_Model *node = model; node; node = VN_modelNextSon(model, node == model ? nullptr : node)) {
        if (vn_modelIsChainRoot(node) && !node->envInfo && VN_envelopLevel(node->son) == 0)
            completeChain(node, /*level=*/0);
        if (node->envRole == VN_ENV_RIGID && !node->envRest)
            vn_saveWorldRest(node);
        if (VN_envelopLevel(node) == 0 && vn_isEnvelopeSkeleton(node))
            reconnect(node, afterLoad && oldFormat);
        if (vn_isAssignmentBound(node) && !node->envRest && node->father && node->father->envInfo)
            vn_saveRestPose(node);
    }
}

// ---- Motion since the last frame

static bool differs(const VN_Vector &a, const VN_Vector &b)
{
    const VN_Vector d = a - b;
    return !(std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)}) < 0.0001f);
}

void VN_envSkelSetFlag(__VN_Model *envelope, __VN_Model *root)
{
    for (const vn_Bone &bone : vn_bonesOf(envelope, root)) {
        __VN_Model *model = bone.model;
        const envsrt *last = model->envWork;
        if (bone.father < 0)
            model->flags |= VN_MARK_SKELETON_CHANGED;
        if (!last || differs(last->scaling, model->scal) || differs(last->rotation, model->vrot) ||
            differs(last->translation, model->trans))
            model->flags |= VN_MARK_SKELETON_MOVED;
    }
}

int VN_envelopNeedUpdate(__VN_Model *envelope, __VN_Model *root)
{
    // Children of a joint that moved have moved, too.
    const std::vector<vn_Bone> bones = vn_bonesOf(envelope, root);
    std::vector<bool> moved(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        const auto [model, father] = bones[i];
        moved[i] = (model->flags & VN_MARK_SKELETON_MOVED) || (father >= 0 && moved[father]);
        const envlist *list = moved[i] ? vn_bonePoints(model, envelope) : nullptr;
        if (list && list->verts)
            return 1;
    }
    return 0;
}

void VN_envSkelResetFlag(VN_ElemDict *dict)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (const __VN_Elem *elem : vn_liveElements(models)) {
        __VN_Model *model = vn_modelOf(elem);
        if (VN_envelopLevel(model) < 0)
            continue;

        // Keeps the old position until the model counts as moved, so that many tiny steps add up.
        if (model->flags & VN_MARK_SKELETON_MOVED) {
            if (!model->envWork)
                model->envWork = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)));
            if (model->envWork)
                *model->envWork = {model->scal, model->vrot, model->trans};
        }
        model->flags &= ~(VN_MARK_SKELETON_CHANGED | VN_MARK_SKELETON_MOVED);
    }
}
