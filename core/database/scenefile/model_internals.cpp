// Creates elements for what models contain after they were read from a file or created by a command: materials,
// textures, shaders, clusters, lattices, dynamics.

#include "core/database/scenefile/model_internals.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_elements.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"

// --- appearance. force: objects that have an element already also get their relation

static void addShaderElement(__VN_UDF *shader, VN_ChapKind owners, void *owner)
{
    // Accepts null, so callers can pass each shader slot without a test.
    if (shader)
        VN_edAddUDF(owner, VN_cid.id[owners], shader);
}

// relate() connects the element with its user.
template <class Relate>
static void addTexture2dElement(__VN_LclMap *texture, bool force, Relate relate)
{
    // Without `force`, an element means that the texture was handled before, together with its
    // shader.
    if (!force && vn_elementOf(texture))
        return;
    // Makes the element first, because relate() and the shader's relation both refer to it.
    VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    relate(texture);
    addShaderElement(texture->shader, VN_CHAP_TEXTURES2D, texture);
}

template <class Relate>
static void addTexture3dElement(__VN_Texture3D *texture, bool force, Relate relate)
{
    // The texture may be null, as callers pass a single slot here. The 2D variant gets its
    // textures from loops that end at null.
    if (!texture || (!force && vn_elementOf(texture)))
        return;
    VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    relate(texture);
    addShaderElement(texture->udf, VN_CHAP_TEXTURES3D, texture);
}

// model null: no model uses the material yet
static void addMaterialElements(__VN_Model *model, __VN_Material *material, bool force)
{
    // With `force` 0, a material that several models share gets in here for the first of them;
    // afterwards it has an element.
    if (force || !vn_elementOf(material)) {
        VN_graflistAddData(vn_currentGrafList(), material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        if (model)
            VN_edModelSetMaterial(model, material);
        for (__VN_UDF *shader : {material->materialShader, material->volumeShader, material->shadowShader})
            addShaderElement(shader, VN_CHAP_MATERIALS, material);
    }

    // Outside of the condition above, so a texture that was added to a material with an element
    // still gets its own element.
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
        addTexture2dElement(texture, force,
                            [=](__VN_LclMap *own) { VN_edModelSetLTexture2D(material, own); });
    addTexture3dElement(material->texture3D, force,
                        [=](__VN_Texture3D *own) { VN_edModelSetLTexture3D(material, own); });
}

// For a material that isn't on a model: its textures and shaders are related to it, but it gets no
// relation with a model.
void vn_addMaterialElements(__VN_Material *material)
{
    addMaterialElements(nullptr, material, /*force=*/false);
}

// Textures come from two places: those of a material are related to the material, those that hang
// on the model itself to the model.
static void addAppearanceElements(__VN_Model *model, bool force)
{
    // Slots of the array may be empty.
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            addMaterialElements(model, model->mtrl[i], force);
    for (__VN_LclMap *texture = model->txt; texture; texture = texture->next)
        addTexture2dElement(texture, force, [=](__VN_LclMap *own) { VN_edModelSetGTexture2D(model, own); });
    addTexture3dElement(model->txt3D, force,
                        [=](__VN_Texture3D *own) { VN_edModelSetGTexture3D(model, own); });
}

void VN_dbConvertModelMatTxt2DB(__VN_Model *model, int force, int hierarchy)
{
    // Without `hierarchy` the loop ends after the first model. A null model does nothing.
    for (__VN_Model *node = model; node; node = hierarchy ? vn_modelNextWithSiblings(model, node) : nullptr)
        addAppearanceElements(node, force != 0);
}

void vn_dbCheckConvertModelsMatTxt(VN_ElemDict *dict)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    // Starting at the roots is enough, since the call goes through the models below them; starting
    // at each model would visit the lower ones repeatedly. A root without an object is a null
    // model, for which the call does nothing.
    for (const __VN_Elem *elem : vn_liveElements(models))
        if (elem->hierLevel == 0 && elem->isNew == VN_ELEM_LOADING)
            VN_dbConvertModelMatTxt2DB(vn_modelOf(elem), /*force=*/0, /*hierarchy=*/1);
}

// --- the rest

// The root of an envelope is marked by a relation with itself.
static void markEnvelope(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    // A model without an element can't have relations.
    if (!elem)
        return;
    // The search returns the element itself if the mark exists. Any other result, including null,
    // means that it has to be added; this test keeps repeated calls from adding it twice.
    if (VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_GEOM, VN_REL_MODEL_ENVELOPE,
                                   chapters::models, nullptr, nullptr) != elem)
        VN_elemdictAddRelation(dict, &VN_RD, elem->index, elem->index, VN_REL_MODEL_ENVELOPE);
}

// `force` matters just for the appearance. Clusters, dynamics and lattices are passed on at each
// call, whether they have elements or not.
static void addPartElements(__VN_Model *model, bool force)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        VN_edAddCluster(model, cluster);
    if (model->chnVars) // otherwise it is only part of a body, or not simulated
        VN_edElementSetDynamics(model, vn_dynamicsHolder(model));

    addAppearanceElements(model, force);

    if (model->chnVars)
        VN_dynaLinkRootToGravity(model);
    // Lattices on nodes and on branches are independent: a model with both gets two calls, one
    // with neither gets none.
    if (model->nbNodeLat > 0)
        VN_edAddLattice(model, /*branch=*/0);
    if (model->nbBranchLat > 0)
        VN_edAddLattice(model, /*branch=*/1);
    // Models with any other role in an envelope aren't marked as its root.
    if (model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL ||
        model->envRole == VN_ENV_FLEXIBLE)
        markEnvelope(model);
}

// Goes through the same models as VN_dbConvertModelMatTxt2DB() with `hierarchy` 1, so later
// siblings of the given model are converted too.
void VN_dbConvertModelInternals2DB(__VN_Model *model, int force)
{
    for (__VN_Model *node = model; node; node = vn_modelNextWithSiblings(model, node))
        addPartElements(node, force != 0);
}
