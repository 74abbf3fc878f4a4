// Some relations have their data in the models that they connect. A save copies the data into the relation while it is
// being written.

#include "core/database/reldata.h"

#include <algorithm>
#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/deform/fitting.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"

// The caller provides room for the whole list at `out`, since the length isn't checked here.
static void put(std::initializer_list<float> values, float *out)
{
    std::copy(values.begin(), values.end(), out);
}

// Fills eight values. The last one is the inverted flag: 0 for an active fitting, 1 for an
// inactive one. Without a fitting, `out` stays untouched and the result is false.
static bool storeFitting(const VN_SplFitting *fitting, float *out)
{
    if (!fitting)
        return false;
    const VN_Vector &s = fitting->scaling, &t = fitting->translation;
    put({s.x, s.y, s.z, fitting->rotation, t.x, t.y, t.z, float(!fitting->active)}, out);
    return true;
}

// Ten values instead of eight, since the rotation has three components here.
static bool storeFitting(const VN_PtchFitting *fitting, float *out)
{
    if (!fitting)
        return false;
    const VN_Vector &s = fitting->scaling, &r = fitting->rotation, &t = fitting->translation;
    put({s.x, s.y, s.z, r.x, r.y, r.z, t.x, t.y, t.z, float(!fitting->active)}, out);
    return true;
}

// The relation starts at the effector of a chain, but its settings are stored at the root.
std::vector<int32_t *> vn_relDynamicsSettings(__VN_Model *model)
{
    // Climbs from the effector to its root. If no ancestor is a root, `model` ends as null and the
    // list is empty. A model that isn't an effector is taken as it is.
    if (model && vn_modelIsEffector(model))
        while (model && !vn_modelIsChainRoot(model))
            model = model->father;
    if (!model || !model->chnVars)
        return {};

    __VN_DynaChnVars &v = *model->chnVars;
    // storeDynamics writes one float per entry in this order, so inserting or moving an entry
    // shifts the stored values. The pointers lead into the model's own `chnVars` and are valid
    // only as long as that exists.
    return {&v.posLock,         &v.posLockX,    &v.posLockY,   &v.posLockZ, &v.followTrans, //
            &v.rotLock,         &v.rotLockX,    &v.rotLockY,   &v.rotLockZ, &v.followRot,   //
            &v.collisionActive, &v.contactKind, &v.windActive, &v.windType, &v.gravityActive, &v.geomUpdate};
}

static bool storeDynamics(__VN_Model *model, float *out)
{
    const std::vector<int32_t *> settings = vn_relDynamicsSettings(model);
    for (const int32_t *setting : settings)
        *out++ = static_cast<float>(*setting);

    return !settings.empty();
}

static bool storeObstacle(__VN_Model *model, const VN_ARelation *rel, float *out)
{
    __VN_Elem *other = vn_elementAt(vn_currentDict(), *rel);
    if (!other || !other->data)
        return false;

    const __VN_DynaConstrInfo *entry = vn_conslistFind(model, VN_DYNCONS_OBSTACLE, vn_modelOf(other));
    // Without an entry or a surface contact, `out` keeps what the allocation put there, and the
    // relation is still stored.
    if (entry && entry->surfContact)
        *out = float(entry->surfContact->obstacleKind);
    return true;
}

static bool store(__VN_Model *model, const VN_ARelation *rel, float *out)
{
    switch (rel->id) {
    case VN_REL_NODE_CURVE_FITTING:
        return storeFitting(model->nodeSplFit, out);
    case VN_REL_BRANCH_CURVE_FITTING:
        return storeFitting(model->branchSplFit, out);
    case VN_REL_NODE_SURFACE_FITTING:
        return storeFitting(model->nodePtchFit, out);
    case VN_REL_BRANCH_SURFACE_FITTING:
        return storeFitting(model->branchPtchFit, out);
    case VN_REL_MODEL_DYNAMICS:
        return storeDynamics(model, out);
    default:
        // Any id without a case above ends here, so a new kind of relation with data needs its own
        // case.
        return storeObstacle(model, rel, out);
    }
}

int VN_elemdictStoreRelationData(int chapter, __VN_Elem *elem, VN_ARelation *rel)
{
    if (rel->id == VN_REL_EXPRESSION_LINK || rel->id == VN_REL_CLUSTER_CENTRE_MATRIX) // always has data
        return 1;
    if (chapter != chapters::models || !elem->data)
        return 0;

    float *values = vn_elemdictGenericRelDataAllocate(rel->id, nullptr);
    if (!values)
        return 0;
    // The values go into a new buffer first, so `rel->data` is unchanged if the models have
    // nothing to store.
    if (!store(vn_modelOf(elem), rel, values)) {
        free(values);
        return 0;
    }

    free(rel->data);
    rel->data = values;
    return 1;
}
