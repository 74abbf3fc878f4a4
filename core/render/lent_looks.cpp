/*
 * Lets models without materials, 2D textures or 3D textures borrow those of their father or, for
 * instances, of their master, and takes them back later. A loan copies the pointer, not what it
 * points to, and leaves a bit in renFlags. VN_propagate hands looks down from the top of each
 * tree, and VN_renExit walks a chain of models and clears what the bits mark. The last two
 * functions go through the dictionary to count the textures of materials and to set up the
 * wrapping of textures.
 */
#include "core/render/lent_looks.h"

#include <set>

#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/duplicate.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/render/framestate.h"
#include "core/render/live_elements.h"
#include "core/render/rendertri.h"
#include "core/ui/status.h"

// Bits in renFlags, one for each kind of loan. They are the only record that tells a borrowed
// pointer from a model's own.
enum Lent { MATERIALS = 1, PICTURES = 4, SOLID = 8 };

int vn_carriesUv(int modelType)
{
    return modelType == VN_MODELTYPE_NULL || modelType == VN_MODELTYPE_PATCH ||
           modelType == VN_MODELTYPE_MESH || modelType == VN_MODELTYPE_JOINT ||
           modelType == VN_MODELTYPE_SPLINE || modelType == VN_MODELTYPE_NURBS_CURVE ||
           modelType == VN_MODELTYPE_NURBS_SURFACE;
}

void VN_printWarnUV(const char *modelName)
{
    vn_printMessage(2, "The non-patch model '%s' received a propagated UV texture.",
                    modelName ? modelName : "");
}

static bool liesByUv(const __VN_LclMap *texture)
{
    // One UV texture anywhere in the list is enough; an empty list gives false.
    for (; texture; texture = texture->next)
        if (texture->method == VN_T2D_UV)
            return true;
    return false;
}

static bool hasMaterials(const __VN_Model *model)
{
    return model->mtrl && model->nbMtrl > 0;
}

// ---- Lending

static void lend(const __VN_Model *from, __VN_Model *to)
{
    bool warns = false;
    // A loan only fills a gap, so a model's own materials win. Pointer, count and bit are set
    // together, because takeBack relies on the bit to clear the other two.
    if (!hasMaterials(to) && hasMaterials(from)) {
        to->mtrl = from->mtrl;
        to->nbMtrl = from->nbMtrl;
        to->renFlags |= MATERIALS;
        for (int i = 0; i < to->nbMtrl; ++i)
            warns |= liesByUv(to->mtrl[i]->texture2D);
    }
    if (!to->txt && from->txt) {
        to->txt = from->txt;
        to->nbTxt = from->nbTxt;
        to->renFlags |= PICTURES;
        warns |= liesByUv(to->txt);
    }
    if (!to->txt3D && from->txt3D) {
        to->txt3D = from->txt3D;
        to->renFlags |= SOLID;
    }
    // The warning waits until all loans are made, so one call prints it at most once, however many
    // UV textures were borrowed.
    if (warns && !vn_carriesUv(to->type))
        VN_printWarnUV(to->name);
}

static void lendDown(__VN_Model *model)
{
    // When this model is a son, its father has already lent to it, so the master supplies only
    // what the father lacks.
    if (model->role == VN_ALGO_INSTANCE && model->type != VN_MODELTYPE_WRAPPER)
        if (const __VN_Model *master = VN_modelMasterFromInstance(model))
            lend(master, model);
    for (__VN_Model *son = model->son; son; son = son->brother) {
        // Lending before descending carries looks through several generations: if only the
        // grandfather has materials, the father borrows them first and then passes them on.
        lend(model, son);
        lendDown(son);
    }
}

void VN_propagate(VN_ElemDict *dict)
{
    if (!dict)
        return;

    // Only models without a father start a walk; the recursion reaches their descendants.
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [](__VN_Elem *, __VN_Model *model) {
        if (!model->father)
            lendDown(model);
    });

    // Expansions are in no dictionary.
    for (__VN_Model *wrapper = VN_database.root; wrapper; wrapper = wrapper->brother)
        if (wrapper->role == VN_ALGO_INSTANCE && wrapper->son)
            lendDown(wrapper->son);
}

// ---- Taking back

static void takeBack(__VN_Model *model)
{
    // The pointers are dropped and not freed, since they still belong to the lender.
    if (model->renFlags & MATERIALS) {
        model->mtrl = nullptr;
        model->nbMtrl = 0;
    }
    if (model->renFlags & PICTURES) {
        model->txt = nullptr;
        model->nbTxt = 0;
    }
    if (model->renFlags & SOLID)
        model->txt3D = nullptr;
    model->renFlags &= ~(MATERIALS | PICTURES | SOLID);
}

static void leave(__VN_Model *first, int freeCoords)
{
    for (__VN_Model *model = first; model; model = model->brother) {
        // The models below such a wrapper are disposed of as a whole, so there is no need to clean
        // them one by one.
        if (model->type == VN_MODELTYPE_WRAPPER && model->role == VN_ALGO_INSTANCE) {
            VN_instanceDispose(&model->son, 0);
            continue;
        }
        if (freeCoords)
            vn_freeRenderArrays(model);
        takeBack(model);
        leave(model->son, freeCoords);
    }
}

void VN_renExit(__VN_Model *chain, int freeCoords)
{
    leave(chain, freeCoords);
    VN_deleteMemReferences();
}

// ---- What textures need to know

void VN_initTxtCnt(VN_ElemDict *dict)
{
    if (!dict)
        return;

    vn_forLiveElements<__VN_Material>(dict, VN_CHAP_MATERIALS, [](__VN_Elem *, __VN_Material *material) {
        // Counting restarts at zero, so repeated calls don't add up.
        material->nbTexture2D = 0;
        for (const __VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
            ++material->nbTexture2D;
    });
}

// Each for the first model that shows it
void VN_setUvWrapFlags(VN_ElemDict *dict)
{
    if (!dict)
        return;

    // Lending makes several models point to the same textures. The set lets each texture through
    // once, even if it is reached by way of both a model and a material.
    std::set<const __VN_LclMap *> done;
    const auto set = [&done](__VN_Model *model, __VN_LclMap *texture) {
        for (; texture; texture = texture->next)
            if (done.insert(texture).second)
                VN_txt2dSetWrap(model, texture);
    };
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&set](__VN_Elem *, __VN_Model *model) {
        set(model, model->txt);
        for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
            set(model, model->mtrl[i]->texture2D);
    });
}
