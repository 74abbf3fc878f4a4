/*
 * Lends materials and textures from model to model for a render, and clears them again afterwards.
 * VN_propagate settles the source of an appearance before its receiver, shares pointers and
 * counts, and marks each kind of loan in renFlags. VN_renExit drops the render geometry, then uses
 * those marks to tell loans from a model's own appearance, so the marks must survive in between.
 * The last two functions prepare texture lists: one counts them per material, the other sets wrap
 * flags, and sees lent textures as well if it runs during a loan.
 */
#include "core/render/shading/inherited_appearance.h"

#include <set>
#include <unordered_set>

#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/live_elements.h"
#include "core/system/errors.h"
#include "core/system/status.h"

bool vn_carriesUv(int modelType)
{
    return modelType == VN_MODELTYPE_NULL || modelType == VN_MODELTYPE_PATCH ||
           modelType == VN_MODELTYPE_MESH || modelType == VN_MODELTYPE_JOINT ||
           modelType == VN_MODELTYPE_SPLINE || modelType == VN_MODELTYPE_NURBS_CURVE ||
           modelType == VN_MODELTYPE_NURBS_SURFACE;
}

void VN_printWarnUV(const char *modelName)
{
    // A null pointer for %s would be undefined behaviour, so a model without a name is printed as
    // an empty string.
    vn_printMessage(VN_SEVERITY_WARNING, "The non-patch model '%s' received a propagated UV texture.",
                    modelName ? modelName : "");
}

// One such texture anywhere in the list is enough; an empty list gives false.
static bool liesByUv(const __VN_LclMap *texture)
{
    for (; texture; texture = texture->next)
        if (texture->method == VN_T2D_UV)
            return true;
    return false;
}

static bool hasMaterials(const __VN_Model *model)
{
    return model->mtrl && model->nbMtrl > 0;
}

// ---- Passing the appearance on

static void passAppearance(const __VN_Model *from, __VN_Model *to)
{
    // Collects the result for materials and 2D textures, so that one call warns at most once.
    bool warns = false;
    // The three kinds are passed on independently: a model with its own 2D textures but no
    // materials keeps the former and still receives the latter.
    if (!hasMaterials(to) && hasMaterials(from)) {
        to->mtrl = from->mtrl;
        to->nbMtrl = from->nbMtrl;
        to->renFlags |= VN_INHERITS_MATERIALS;
        for (int i = 0; i < to->nbMtrl; ++i)
            warns |= liesByUv(to->mtrl[i]->texture2D);
    }
    if (!to->txt && from->txt) {
        to->txt = from->txt;
        to->nbTxt = from->nbTxt;
        to->renFlags |= VN_INHERITS_TEXTURES2D;
        warns |= liesByUv(to->txt);
    }
    if (!to->txt3D && from->txt3D) {
        to->txt3D = from->txt3D;
        to->renFlags |= VN_INHERITS_TEXTURE3D;
    }
    if (warns && !vn_carriesUv(to->type))
        VN_printWarnUV(to->name);
}

// The father in the scene. An expansion hangs under a wrapper, but its instance has a father in the scene.
static __VN_Model *fatherOf(const __VN_Model *model, const __VN_Model *ofScene)
{
    // Only the top model of an expansion has the wrapper as its father; models below it keep their
    // father within the expansion.
    const bool isTop = model->father && model->father->type == VN_MODELTYPE_WRAPPER;
    return isTop ? ofScene->father : model->father;
}

// A model can pass on its appearance only after it has inherited its own, whatever the order in the scene.
class AppearanceInheritance
{
  public:
    void resolve(__VN_Model *model)
    {
        // Marked before its sources are visited, so a chain that leads back to this model ends
        // here instead of recursing for ever.
        if (!resolved.insert(model).second)
            return;
        __VN_Model *ofScene = vn_sceneModel(model);
        const bool isInstance = ofScene->role == VN_ALGO_INSTANCE;
        if (isInstance)
            inheritFrom(VN_modelMasterFromInstance(ofScene), model);
        // Runs after the master has been tried, so the test sees materials from there. If the
        // master has only a 2D texture, the instance keeps that and still gets its father's
        // materials, since only empty places are filled.
        if (!isInstance || !hasMaterials(model))
            inheritFrom(fatherOf(model, ofScene), model);
    }

    void resolveAll(__VN_Model *first)
    {
        for (__VN_Model *model = first; model; model = model->brother) {
            resolve(model);
            resolveAll(model->son);
        }
    }

  private:
    void inheritFrom(__VN_Model *from, __VN_Model *to)
    {
        if (!from)
            return;
        resolve(from);
        passAppearance(from, to);
    }

    std::unordered_set<const __VN_Model *> resolved;
};

void VN_propagate(VN_ElemDict *dict)
{
    if (!dict)
        return;

    // One object serves both passes, so a master reached early through an instance isn't resolved
    // again.
    AppearanceInheritance inheritance;
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&](__VN_Elem *, __VN_Model *model) {
        if (!model->father)
            inheritance.resolveAll(model);
    });

    // Expansions aren't in the dictionary.
    for (__VN_Model *wrapper = VN_database.root; wrapper; wrapper = wrapper->brother)
        if (wrapper->role == VN_ALGO_INSTANCE)
            inheritance.resolveAll(wrapper->son);
}

// ---- Taking back

static void takeBackAppearance(__VN_Model *first)
{
    for (__VN_Model *model = first; model; model = model->brother) {
        if (model->renFlags & VN_INHERITS_MATERIALS) {
            model->mtrl = nullptr;
            model->nbMtrl = 0;
        }
        if (model->renFlags & VN_INHERITS_TEXTURES2D) {
            model->txt = nullptr;
            model->nbTxt = 0;
        }
        if (model->renFlags & VN_INHERITS_TEXTURE3D)
            model->txt3D = nullptr;
        // Without this, a model that gets its own material after the render would lose it at the
        // next VN_renExit, because the old mark would still be set.
        model->renFlags &= ~(VN_INHERITS_MATERIALS | VN_INHERITS_TEXTURES2D | VN_INHERITS_TEXTURE3D);
        takeBackAppearance(model->son);
    }
}

static void dropGeometry(__VN_Model *first, bool freeCoords)
{
    for (__VN_Model *model = first; model; model = model->brother) {
        if (model->type == VN_MODELTYPE_WRAPPER && model->role == VN_ALGO_INSTANCE) {
            if (freeCoords)
                vn_saveRenderArrays(model->son);
            // Disposes of the expansion but leaves the wrapper, whose brother the loop reads next.
            VN_instanceDispose(&model->son, VN_WITHOUT_BROTHERS);
            continue;
        }
        if (freeCoords && !model->renSource)
            vn_freeRenderArrays(model);
        dropGeometry(model->son, freeCoords);
    }
}

void VN_renExit(__VN_Model *chain, int freeCoords)
{
    // Has to come before dropGeometry, which saves the arrays of expansions itself.
    if (freeCoords)
        vn_dropSavedArrays();
    dropGeometry(chain, freeCoords);

    // Models that aren't shown have inherited, too.
    if (VN_ElemDict *dict = vn_currentDict())
        vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [](__VN_Elem *, __VN_Model *model) {
            if (!model->father)
                takeBackAppearance(model);
        });
    VN_deleteMemReferences();
}

// ---- Properties of textures

void VN_initTxtCnt(VN_ElemDict *dict)
{
    if (!dict)
        return;

    vn_forLiveElements<__VN_Material>(dict, VN_CHAP_MATERIALS, [](__VN_Elem *, __VN_Material *material) {
        // Counts from zero, so repeated calls give the same number.
        material->nbTexture2D = 0;
        for (const __VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
            ++material->nbTexture2D;
    });
}

// Sets the wrap flags of each texture by the first model that shows it. A model that is regenerated may be empty now,
// and is skipped: it is a mesh otherwise
void VN_setUvWrapFlags(VN_ElemDict *dict)
{
    if (!dict)
        return;

    std::set<const __VN_LclMap *> visited;
    const auto setFlags = [&visited](__VN_Model *model, __VN_LclMap *texture) {
        // A texture already visited doesn't end the walk, as later ones in the list may still be
        // new.
        for (; texture; texture = texture->next)
            if (visited.insert(texture).second)
                VN_txt2dSetWrap(model, texture);
    };
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&setFlags](__VN_Elem *, __VN_Model *model) {
        if (model->type == VN_MODELTYPE_NULL && VN_modelHasRegenModellingRel(model))
            return;
        setFlags(model, model->txt);
        for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
            setFlags(model, model->mtrl[i]->texture2D);
    });
}
