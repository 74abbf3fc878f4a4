// Relations of models with materials, textures and waves, and of selective lights with models.

#include "core/database/sceneelem.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/wave.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"

// Records which materials, textures and waves a model uses, and which models a light is restricted
// to, as relations in the current element dictionary. The relations run from the user to what it
// uses, for example from a model to its material or from a material to its texture. A setter and
// its relaxing counterpart have to name the same relation id, and nothing is written if either
// element is missing. Setters for materials and textures then tell the schematic view, while
// waves, light selections and all removals leave it alone.
static void relate(const __VN_Elem *source, const __VN_Elem *dest, int id, int rule = 1)
{
    if (source && dest)
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, source->index, dest->index, id, rule);
}

// Identifies a relation by its two elements and its id. No rule is passed, so relations that
// differ only in their rule can't be told apart here.
static void relax(const __VN_Elem *source, const __VN_Elem *dest, int id)
{
    if (source && dest)
        VN_elemdictRemoveRelationPair(vn_currentDict(), &VN_RD, source->index, dest->index, id);
}

// Makes the schematic view show a new link.
static void showLink(__VN_Elem *elem, VN_ChapKind kind)
{
    // With the flag set, only the view isn't told. The relation itself has been recorded by then.
    if (!vn_schematicNoRefreshFlag)
        VN_schematicHierOperation(nullptr, vn_currentDict(), elem, VN_cid.id[kind], VN_SCHEMATIC_LINKED);
}

// The schematic view shows a material below the first model that uses it, or alone.
static void showMaterialLink(__VN_Material *material)
{
    __VN_Elem *elem = vn_elementOf(material);
    const std::vector<__VN_Elem *> models =
        vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, VN_REL_MODEL_MATERIAL, chapters::models);
    // The kind passed on has to match the element, because showLink uses it to look up the id that
    // goes with the element.
    if (models.empty())
        showLink(elem, VN_CHAP_MATERIALS);
    else
        showLink(models.front(), VN_CHAP_MODELS);
}

static void addToModel(__VN_Model *model, const __VN_Elem *added, int id)
{
    relate(vn_elementOf(model), added, id);
    showLink(vn_elementOf(model), VN_CHAP_MODELS);
}

static void addToMaterial(__VN_Material *material, const __VN_Elem *texture, int id)
{
    relate(vn_elementOf(material), texture, id);
    showMaterialLink(material);
}

void VN_edModelSetMaterial(__VN_Model *model, __VN_Material *material)
{
    addToModel(model, vn_elementOf(material), VN_REL_MODEL_MATERIAL);
}

void VN_edModelRelaxMaterial(__VN_Model *model, __VN_Material *material)
{
    relax(vn_elementOf(model), vn_elementOf(material), VN_REL_MODEL_MATERIAL);
}

// Global textures are related directly to the model. Local ones are related to a material, and so
// are shared by the models that use it.
void VN_edModelSetGTexture2D(__VN_Model *model, __VN_LclMap *texture)
{
    addToModel(model, vn_elementOf(texture), VN_REL_GLOBAL_TEXTURE2D);
}

void VN_edModelRelaxGTexture2D(__VN_Model *model, __VN_LclMap *texture)
{
    relax(vn_elementOf(model), vn_elementOf(texture), VN_REL_GLOBAL_TEXTURE2D);
}

void VN_edModelSetGTexture3D(__VN_Model *model, __VN_Texture3D *texture)
{
    addToModel(model, vn_elementOf(texture), VN_REL_GLOBAL_TEXTURE3D);
}

void VN_edModelRelaxGTexture3D(__VN_Model *model, __VN_Texture3D *texture)
{
    relax(vn_elementOf(model), vn_elementOf(texture), VN_REL_GLOBAL_TEXTURE3D);
}

void VN_edModelSetLTexture2D(__VN_Material *material, __VN_LclMap *texture)
{
    addToMaterial(material, vn_elementOf(texture), VN_REL_LOCAL_TEXTURE2D);
}

void VN_edModelRelaxLTexture2D(__VN_Material *material, __VN_LclMap *texture)
{
    // Scenes may contain another relation for reflection maps, in addition to the usual one or in its place.
    for (const int id : {VN_REL_LOCAL_TEXTURE2D, VN_REL_REFLECTION_TEXTURE})
        relax(vn_elementOf(material), vn_elementOf(texture), id);
}

void VN_edModelSetLTexture3D(__VN_Material *material, __VN_Texture3D *texture)
{
    addToMaterial(material, vn_elementOf(texture), VN_REL_LOCAL_TEXTURE3D);
}

void VN_edModelRelaxLTexture3D(__VN_Material *material, __VN_Texture3D *texture)
{
    relax(vn_elementOf(material), vn_elementOf(texture), VN_REL_LOCAL_TEXTURE3D);
}

void VN_edModelSetLigSelection(light *lig, __VN_Model *model)
{
    relate(vn_elementOf(lig), vn_elementOf(model), VN_REL_SELECTIVE_MODELS);
}

void VN_edModelRemoveLigSelection(light *lig, __VN_Model *model)
{
    relax(vn_elementOf(lig), vn_elementOf(model), VN_REL_SELECTIVE_MODELS);
}

static int waveRelation(const wave_list_struct *wave)
{
    // Linking and unlinking both derive the id from isBranch, so the flag must not change in
    // between. Otherwise unlinking looks for the wrong relation.
    return wave->isBranch ? VN_REL_BRANCH_WAVE : VN_REL_NODE_WAVE;
}

void VN_edModelLinkWave(__VN_Model *model, wave_list_struct *wave)
{
    if (!model || !wave)
        return;

    const int id = waveRelation(wave);
    __VN_Elem *elem = vn_elementOf(wave);
    // The search covers all models, not just this one. A wave that already has a model under this
    // id is left as it is, so a repeated call adds no duplicates.
    if (!vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, id, chapters::models).empty())
        return;

    for (const int rule : {1, 2}) // the model depends on the settings of the wave and on its place
        relate(vn_elementOf(model), vn_elementOf(wave), id, rule);
}

void VN_edModelUnlinkWave(__VN_Model *model, wave_list_struct *wave)
{
    // The wave is tested here because waveRelation reads its flag. A missing element is handled by
    // relax.
    if (wave)
        relax(vn_elementOf(model), vn_elementOf(wave), waveRelation(wave));
}
