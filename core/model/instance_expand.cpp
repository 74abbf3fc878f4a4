// Instances for renderers: temporary models in which every instance is replaced by the hierarchy that it shows. They
// own their placement, while geometry, materials and textures still belong to the masters.

#include <algorithm>
#include <cfloat>
#include <cstdlib>
#include <string>
#include <unordered_set>
#include <vector>

#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"

// Materials and textures

static std::vector<void *> keptArrays;
static bool keepArrays = false;

void VN_setRegisterInstMatArraysBool(int on)
{
    keepArrays = on != 0;
}

void VN_deleteMemReferences()
{
    for (void *array : keptArrays)
        free(array);
    keptArrays.clear();
    keepArrays = false;
}

// Inherited materials are in an array of the father. A render may still hold a copy of the record that owned the
// array.
static void releaseMaterials(__VN_Model *model)
{
    if (model->nbMtrl > 0 && !(model->renFlags & VN_INHERITS_MATERIALS)) {
        if (keepArrays)
            keptArrays.push_back(model->mtrl);
        else
            free(model->mtrl);
    }
    model->mtrl = nullptr;
    model->nbMtrl = 0;
}

void VN_instanceMaterialShare(__VN_Model *from, __VN_Model *to)
{
    if (!from || !to || from == to || from->nbMtrl <= 0 || !from->mtrl)
        return;

    const size_t count = size_t(from->nbMtrl);
    auto **materials = static_cast<__VN_Material **>(VN_malloc(count * sizeof(__VN_Material *)));
    if (!materials)
        return;
    std::copy_n(from->mtrl, count, materials);

    releaseMaterials(to);
    to->mtrl = materials;
    to->nbMtrl = from->nbMtrl;
    to->curMtrl = from->curMtrl;
}

void VN_instanceTextureShare(__VN_Model *from, __VN_Model *to)
{
    if (!from || !to || (!from->txt && !from->txt3D))
        return;

    to->txt = from->txt;
    to->gTxt = from->gTxt;
    to->nbTxt = from->nbTxt;
    if (from->txt3D)
        to->txt3D = from->txt3D;
}

static void shareAppearance(__VN_Model *from, __VN_Model *to)
{
    VN_instanceMaterialShare(from, to);
    VN_instanceTextureShare(from, to);
}

// Placement

static VN_Vector anglesOf(const float rotation[4][4])
{
    VN_Vector angles = {0.0f, 0.0f, 0.0f};
    VN_matrixExtractXyzRotation(rotation, &angles);
    return angles;
}

void VN_instanceCopyTransformation(__VN_Model *instance, __VN_Model *expansion)
{
    if (!instance || !expansion)
        return;

    expansion->scal = instance->gscl;
    expansion->trans = instance->gtrs;
    VN_matrixCopy(instance->grot, expansion->mrot);

    __VN_Model *father = expansion->father;
    if (father) {
        float back[4][4];
        expansion->scal = vn_scaleOver(instance->gscl, father->gscl, FLT_MIN);
        VN_matrixTranspose(father->grot, back);
        VN_matrixMultiplySub3(instance->grot, back, expansion->mrot);
        vn_worldToPlacement(father->gmat, back);
        VN_vectorMultiplyMatrix(&instance->gtrs, back, &expansion->trans, 1);
    }

    expansion->vrot = anglesOf(expansion->mrot);
    VN_modelUpdateSonState(father, expansion, VN_MODEL_ALONE);
}

void VN_expandCopyInfoFromInstance(__VN_Model *instance, __VN_Model *expansion)
{
    if (!instance || !expansion)
        return;

    expansion->elem = instance->elem;
    shareAppearance(instance, expansion);

    expansion->scal = instance->gscl;
    expansion->vrot = anglesOf(instance->grot);
    expansion->trans = instance->gtrs;
    VN_modelUpdateSonState(nullptr, expansion, VN_WITH_SUBTREE);
}

// One node

// A skin that is selected alone is shown without its skeleton.
static int32_t envelopeRole(__VN_Model *model)
{
    if (model->envRole == VN_ENV_TUBE)
        return VN_ENV_NONE;

    const bool isSkin = model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL;
    const bool picked = isSkin && VN_stateGlData(vn_currentGrafList(), model) == VN_SELECTED_NODE;
    return picked ? int32_t(VN_ENV_NONE) : model->envRole;
}

static __VN_Model *copyNode(__VN_Model *model)
{
    __VN_Model *node = VN_modelAllocate(model->name);
    if (!node)
        return nullptr;

    node->flags |= VN_MARK_SHARES_GEOMETRY;
    node->type = model->type;
    node->elem = model->elem;
    node->bboxDisp = model->bboxDisp;
    node->bmin = model->bmin;
    node->bmax = model->bmax;
    node->scal = model->scal;
    node->vrot = model->vrot;
    node->trans = model->trans;
    node->renderFlags = model->renderFlags;
    node->renderMode = model->renderMode;
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        VN_classicModelCompInfoCopy(model, node);

    node->nbdef = model->nbdef;
    node->curdef = model->curdef;
    node->data = model->data;
    node->definition = model->definition;
    node->orgdef = model->orgdef;

    node->role = model->role;
    if (model->role != VN_ALGO_NONE)
        VN_modelAlgoTypeCopy(model, node);
    node->envRole = envelopeRole(model);
    node->invKin = model->invKin ? VN_invKinCopy(model->invKin) : nullptr;
    shareAppearance(model, node);
    return node;
}

static void disposeNode(__VN_Model **pointer)
{
    __VN_Model *node = *pointer;
    releaseMaterials(node);
    free(node->name);
    free(node->tcoord);
    free(node->renVrt);
    free(node->renTri);
    if (node->cCompList)
        VN_classicMdlCompInfoDispose(&node->cCompList);
    if (node->invKin)
        VN_invKinDispose(&node->invKin);
    if (node->envInfo)
        VN_envelopInfoDispose(&node->envInfo);

    free(node);
    *pointer = nullptr;
}

void VN_instanceDispose(__VN_Model **expansion, int siblings)
{
    vn_modelDisposeTree(expansion, siblings, disposeNode);
}

// Hierarchies

bool vn_isDisplayed(__VN_Model *model)
{
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_ANY);
    return !node || node->display != VN_SHOW_HIDDEN;
}

namespace
{

class Expansion
{
  public:
    Expansion(bool instances, bool envelopes) : expandInstances(instances), withEnvelopes(envelopes) {}

    __VN_Model *build(__VN_Model *model, __VN_Model *father, bool show);

  private:
    // Models that are still to be copied, brother after brother, as sons of one new node.
    struct Brothers {
        __VN_Model *next;
        __VN_Model *father;
        vn_InstanceSight sight;
        const __VN_Model *master; // the master whose sons they are, or null
    };

    bool findShown(__VN_Model *model, vn_InstanceSight sight);
    void forgetMasters();
    __VN_Model *add(__VN_Model *model, __VN_Model *father, vn_InstanceSight sight);

    const bool expandInstances, withEnvelopes;
    std::vector<Brothers> open;
    std::unordered_set<const __VN_Model *> masters; // masters that are being expanded

    // A model and, if it is an instance, its master, and so on as long as the master is an instance too.
    struct ShownInstance {
        __VN_Model *model;
        vn_InstanceSight sight;
    };
    std::vector<ShownInstance> chain;
};

} // namespace

// Fills `chain`. Returns false if the instance would contain itself
bool Expansion::findShown(__VN_Model *model, vn_InstanceSight sight)
{
    chain = {{model, sight}};
    while (expandInstances && model->role == VN_ALGO_INSTANCE) {
        __VN_Model *master = VN_modelMasterFromInstance(model);
        if (!master)
            break;
        if (!masters.insert(master).second) {
            if (!(model->flags & VN_MARK_LOOP_TOLD)) // only once, since each frame comes here
                VN_error(VN_ERR_WARNING,
                         (std::string("Instance inside its own master left out: ") + model->name).c_str());
            model->flags |= VN_MARK_LOOP_TOLD;
            forgetMasters();
            return false;
        }
        sight = {sight.shows(model, vn_isDisplayed(model)), vn_isDisplayed(master) ? nullptr : master};
        chain.push_back({master, sight});
        model = master;
    }
    return true;
}

void Expansion::forgetMasters()
{
    for (size_t i = 1; i < chain.size(); ++i)
        masters.erase(chain[i].model);
}

// Places the expansion of an instance below its father, whose own expansion may stand elsewhere, or in the world.
static void place(__VN_Model *instance, __VN_Model *node)
{
    node->scal = node->father ? instance->scal : instance->gscl;
    node->trans = node->father ? instance->trans : instance->gtrs;
    node->vrot = node->father ? instance->vrot : anglesOf(instance->grot);
}

// Makes a new node at its place, and adds its future sons to `open`.
__VN_Model *Expansion::add(__VN_Model *model, __VN_Model *father, vn_InstanceSight sight)
{
    if (!findShown(model, sight))
        return nullptr;

    const ShownInstance last = chain.back();
    const bool replaced = chain.size() > 1;
    __VN_Model *node = copyNode(last.model);
    if (!node) {
        forgetMasters();
        return nullptr;
    }

    node->father = father;
    if (father && !replaced && model->latdep != model)
        node->latdep = father->latdep;
    if (withEnvelopes) {
        node->shown = last.sight.shows(last.model, vn_isDisplayed(last.model));
        VN_envelopCopy(last.model, replaced ? nullptr : father, node);
    } else {
        node->envRole = VN_ENV_NONE;
    }

    // An instance's own materials and textures replace those of its master.
    for (size_t i = chain.size() - 1; i-- > 0;) {
        node->elem = chain[i].model->elem;
        shareAppearance(chain[i].model, node);
    }
    if (replaced)
        place(model, node);
    VN_modelUpdateSonState(father, node, VN_MODEL_ALONE);

    // The sons of the master come first, then those of the instance itself.
    for (size_t i = 0; i < chain.size(); ++i)
        open.push_back({chain[i].model->son, node, chain[i].sight, i > 0 ? chain[i].model : nullptr});
    return node;
}

static void appendSon(__VN_Model *father, __VN_Model *son)
{
    if (__VN_Model *last = father->lastSon) {
        last->brother = son;
        last->lastSonOf = nullptr;
    } else {
        father->son = son;
    }
    father->lastSon = son;
    son->lastSonOf = father;
}

// If `father` isn't null, the brothers behind the model are copied too. `father` itself isn't changed.
__VN_Model *Expansion::build(__VN_Model *model, __VN_Model *father, bool show)
{
    __VN_Model *first = nullptr, *last = nullptr;
    for (; model; model = father ? model->brother : nullptr) {
        __VN_Model *root = add(model, father, {show, vn_isDisplayed(model) ? nullptr : model});
        while (!open.empty()) {
            Brothers &brothers = open.back();
            __VN_Model *next = brothers.next;
            if (!next) {
                masters.erase(brothers.master);
                open.pop_back();
                continue;
            }
            brothers.next = next->brother;
            __VN_Model *above = brothers.father;
            if (__VN_Model *son = add(next, above, brothers.sight))
                appendSon(above, son);
        }

        if (root) {
            (last ? last->brother : first) = root;
            last = root;
        }
    }
    return first;
}

__VN_Model *VN_modelExpandAllWithoutGeometry(__VN_Model *model, __VN_Model *father, int show, int expand)
{
    return Expansion(expand != 0, /*envelopes=*/true).build(model, father, show != 0);
}

__VN_Model *VN_modelExpandAllWithoutGeometryAbsolute(__VN_Model *model, __VN_Model *father, int expand)
{
    return Expansion(expand != 0, /*envelopes=*/false).build(model, father, /*show=*/false);
}
