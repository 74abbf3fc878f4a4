#include "core/render/expanded_instances.h"

#include <string.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/render/frame.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"

void vn_borrowGeometry(const __VN_Model *model, __VN_Model *part)
{
    if (model->type != part->type)
        return;
    part->nbdef = model->nbdef;
    part->curdef = model->curdef;
    part->data = model->data;
    part->definition = model->definition;
    part->orgdef = model->orgdef;
}

static void followPlace(const __VN_Model *model, __VN_Model *expansion)
{
    expansion->scal = model->scal;
    expansion->vrot = model->vrot;
    memcpy(expansion->mrot, model->mrot, sizeof expansion->mrot);
    expansion->trans = model->trans;
    memcpy(expansion->lmat, model->lmat, sizeof expansion->lmat);
}

// Returns null if the model isn't an instance
static __VN_Model *masterOf(const __VN_Model *model)
{
    return model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(const_cast<__VN_Model *>(model))
                                           : nullptr;
}

static void followShape(const __VN_Model *model, __VN_Model *expansion)
{
    while (const __VN_Model *master = masterOf(model))
        model = master;
    vn_borrowGeometry(model, expansion);
}

// Visits the sons of a model and of its expansion in step. For an instance, the expansion has the sons of its master
// first, then its own. Returns the first son of the expansion that is left.
static __VN_Model *followSons(__VN_Model *father, __VN_Model *son, vn_InstanceSight sight)
{
    if (__VN_Model *master = son ? masterOf(father) : nullptr)
        son = followSons(master, son, {sight.shows(father, father->shown), master->shown ? nullptr : master});
    for (__VN_Model *model = father->son; model && son; model = model->brother) {
        if (son->elem != model->elem) // left out of the expansion, since it would contain itself without end
            continue;
        followPlace(model, son);
        son->shown = sight.shows(model, model->shown);
        followShape(model, son);
        followSons(model, son->son, sight);
        son = son->brother;
    }
    return son;
}

// With classical scaling, a placement can be mirrored or sheared, which scale and rotation can't express
static void placeBelow(const __VN_Model *father)
{
    for (__VN_Model *son = father->son; son; son = son->brother) {
        VN_matrixMultiply(son->lmat, father->gmat, son->gmat);
        placeBelow(son);
    }
}

void VN_expandUpdateTransfo(__VN_Model *master, __VN_Model *instance, __VN_Model *expansion)
{
    if (!master || !instance || !expansion)
        return;

    VN_instanceCopyTransformation(instance, expansion);
    expansion->shown = instance->shown;
    followShape(master, expansion);
    followSons(master, expansion->son, {instance->shown != 0, master->shown ? nullptr : master});
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) {
        VN_matrixCopy(instance->gmat, expansion->gmat);
        placeBelow(expansion);
    } else {
        VN_modelUpdateSonState(expansion->father, expansion, VN_WITH_SUBTREE);
    }
}

void vn_traverseExpandedInstance(__VN_Model *root)
{
    VN_ElemDict *dict = vn_currentDict();
    for (__VN_Model *model = root; dict && model; model = model->brother) {
        vn_renInterruptPoll();
        __VN_Model *expansion = model->role == VN_ALGO_INSTANCE ? model->son : nullptr;
        const __VN_Elem *elem =
            expansion ? VN_elemdictGetElem(dict, chapters::models, expansion->elem) : nullptr;
        __VN_Model *instance = vn_modelOf(elem);
        if (instance)
            VN_expandUpdateTransfo(VN_modelMasterFromInstance(instance), instance, expansion);
    }
}
