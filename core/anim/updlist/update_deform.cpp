// Evaluates the deformers of a model. They change its geometry one after the other, and a last step finishes it.

#include <algorithm>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/unkeyed_points.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/qstretch/quick_stretch.h"

// Brings a model's skin, lattices, curve and surface fittings and waves up to date, then finishes
// its geometry. The skin update works alone, while the other deformers leave a request in the
// shared VN_UpdPostInfo, for the node or the whole branch, as postOf chooses. A request overwrites
// the one before it, so the last deformer to write decides. vn_animPostGeomUpdate has to run after
// them: it acts on the request, clears it and renews a mesh's normals.
static VN_UpdPostInfo postOf(bool isBranch)
{
    return isBranch ? VN_UPDPOST_BRANCH : VN_UPDPOST_NODE;
}

// --- envelopes

// A skin whose envelope is switched off shows its own geometry, or a copy if other deformers follow.
static void switchOffEnvelope(__VN_Model *model)
{
    VN_envelopDispDef(model);
    if (vn_modelHasDeformer(model) || VN_quickStretchActive(model) || model->latdep != model ||
        model->nbCus > 0)
        VN_envelopCopyDef(model, /*updateSurface=*/1);
}

void vn_animEnvelopeUpdate(VN_UpdNode *node, float)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || node->nbInputs == 0 || model->envRole < VN_ENV_LOCAL || model->envRole > VN_ENV_FLEXIBLE)
        return;
    if (!node->active || !node->inputs[0].active) {
        switchOffEnvelope(model);
        return;
    }
    if (!VN_glbAnim.envOptim) {
        VN_envelopCompUpdate(model);
        return;
    }

    __VN_Model *root = VN_envelopSkelRoot(model);
    if (!root)
        return;
    if (!(root->flags & VN_MARK_SKELETON_CHANGED))
        VN_envSkelSetFlag(model, root);
    // An nbdef above 1 or animated clusters force the computation. VN_envelopNeedUpdate is asked
    // only when neither holds, because the || stops early.
    if (model->nbdef > 1 || model->clusterAnim || VN_envelopNeedUpdate(model, root))
        VN_envelopCompUpdate(model);
}

// --- lattices

void vn_animLatticeUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    __VN_Model *model = vn_modelOf(node);
    const VN_Lattice *working = node->nbInputs > 0 ? vn_latticeOf(node->inputs[0]) : nullptr;
    const bool isBranch = node->relation != VN_REL_NODE_LATTICE;
    __VN_Elem *elem = model && working ? VN_edGetElemFromLattice(model, isBranch, nullptr) : nullptr;
    if (!elem)
        return;

    VN_Lattice **lattices = isBranch ? model->branchLat : model->nodeLat;
    const int last = (isBranch ? model->nbBranchLat : model->nbNodeLat) - 1;
    if (!lattices || last < 0)
        return;
    *post = postOf(isBranch);
    // The request in post is already written here, so the geometry is finished even if no
    // interpolation follows, for instance with last at 0, when there is no key beside lattices[0].
    if (last < 1 ||
        !VN_edFindFcv(elem, VN_RELGR_GEOM,
                      isBranch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS) ||
        vn_hasUnkeyedPoints(model, vn_evaluatedTime()))
        return;

    // The value k - 1 shows key k, counted from 1.
    const int index = int(std::clamp(working->keyValue, -1e6f, 1e6f));
    // With last at 3, a value of 1.25 gives index 1 and passes the fraction 0.25 with lattices[2]
    // and lattices[3]. A value of 2 passes 0 with lattices[3] twice, since the clamp keeps both
    // indexes from 1 to last; lattices[0] is never taken as a key.
    VN_latticeInterpolate(lattices[0], working->keyValue - float(index),
                          lattices[std::clamp(index + 1, 1, last)], lattices[std::clamp(index + 2, 1, last)]);
}

// --- curve and surface deformations, waves

// Also updates the matrix if there are no curves, since the first evaluation after a load needs it.
template <class Fitting>
static void updateFitting(VN_UpdNode *node, float time, bool isBranch, Fitting *fitting,
                          void (*updateMatrix)(Fitting *), VN_UpdPostInfo *post)
{
    if (!fitting)
        return;

    *post = postOf(isBranch);
    // The curves are written first, so that the matrix is made from the values of this time and
    // not from those of the former evaluation.
    vn_writeCurves(node, node->object, [=](fcurve *fcv) { return vn_drivenValue(fcv, time); });
    updateMatrix(fitting);
}

void vn_animSplFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    const bool isBranch = node->relation != VN_REL_NODE_CURVE_FITTING;
    if (const __VN_Model *model = vn_modelOf(node))
        updateFitting(node, time, isBranch, isBranch ? model->branchSplFit : model->nodeSplFit,
                      VN_fittingUpdateMatrix, post);
}

void vn_animPtchFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    const bool isBranch = node->relation != VN_REL_NODE_SURFACE_FITTING;
    if (const __VN_Model *model = vn_modelOf(node))
        updateFitting(node, time, isBranch, isBranch ? model->branchPtchFit : model->nodePtchFit,
                      VN_pfittingUpdateMatrix, post);
}

void vn_animWaveDeformUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    // Only leaves the request and touches no geometry. Unlike in the lattice and fitting updates,
    // a relation that isn't named here counts as a node, not a branch.
    if (node->object && node->nbInputs > 0 && node->inputs[0].active)
        *post = postOf(node->relation == VN_REL_BRANCH_WAVE);
}

// --- the end

void vn_animPostGeomUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;

    // The exchange empties the request while reading it, so a later call doesn't repeat the step
    // unless a deformer has asked again.
    switch (std::exchange(*post, VN_UPDPOST_NONE)) {
    case VN_UPDPOST_NONE:
        break;
    case VN_UPDPOST_BRANCH:
        VN_postAnimTouch(model, /*branch=*/1);
        break;
    case VN_UPDPOST_NODE:
        VN_postAnimTouch(model, /*branch=*/0);
        break;
    case VN_UPDPOST_QUICK_STRETCH:
    case VN_UPDPOST_CLUSTER_CENTRE:
        VN_modelReadjustDefinition(model);
        break;
    }
    // Also runs for VN_UPDPOST_NONE, since an envelope is computed without leaving a request. The
    // type is tested first because the cast itself checks nothing.
    if (model->type == VN_MODELTYPE_MESH && model->definition)
        vn_meshRenewPolygonNormals(static_cast<VN_Mesh *>(model->definition));
}
