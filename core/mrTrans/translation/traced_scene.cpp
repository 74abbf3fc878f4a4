/*
 * Collects the lights, models, materials and textures of a render dictionary that go into the text
 * of a frame, each under a unique name. The constructors gather the lights first, because lighting
 * decides which models can share a material. Then add() handles one model at a time: it finds the
 * element that provides its textures and asks materialFor for each material, which in turn asks
 * textureFor. Both look in a map first and append to their vector only for a new key. Records
 * refer to each other by index, which stays valid while the vectors grow.
 */
#include "core/mrTrans/translation/traced_scene.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/scene_text.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/render/live_elements.h"
#include "core/render/render_scene.h"
#include "core/render/shading/shadow_map.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

__VN_Material *vn_TracedMaterial::material() const
{
    return vn_materialOf(elem);
}

// The quoting function escapes the name, and its outer quotes are cut off so that writers can add
// their own. Names are compared in this form. Asking for "wood" three times gives "wood", "wood_2"
// and "wood_3"; a number that is already taken is skipped.
std::string vn_TracedNames::uniqueName(const std::string &wanted)
{
    const std::string quoted = vn_sceneQuoted(wanted), name = quoted.substr(1, quoted.size() - 2);
    if (taken.insert(name).second)
        return name;
    for (int number = 2;; ++number) {
        const std::string other = name + "_" + std::to_string(number);
        if (taken.insert(other).second)
            return other;
    }
}

bool vn_isReflectionMap(const __VN_LclMap *texture)
{
    return texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION;
}

static std::vector<__VN_Elem *> related(VN_ElemDict *dict, const __VN_Elem *elem, VN_RelationType relation,
                                        VN_ChapKind kind)
{
    std::vector<__VN_Elem *> result =
        vn_relationTargets(dict, elem, VN_RELGR_RENDER, relation, VN_cid.id[kind]);
    // Drops elements without data, so callers may use the data unchecked. The order of the rest is
    // kept, which matters where only the first one counts.
    std::erase_if(result, [](const __VN_Elem *other) { return !other->data; });
    return result;
}

__VN_UDF *vn_tracedShader(VN_ElemDict *dict, __VN_Elem *elem, int chapter, std::string *name)
{
    // The first instance decides: if it is disabled or has no name, the result is null, even if a
    // usable one follows. `name` is set only on success.
    for (const __VN_Elem *other :
         vn_relationTargets(dict, elem, VN_RELGR_RENDER, VN_REL_SHADER_INSTANCE, chapter)) {
        __VN_UDF *shader = vn_shaderOf(other);
        char text[256];
        if (!shader || !VN_udfIsEnabled(shader) || !VN_udfGetShaderName(shader, text, sizeof text))
            return nullptr;
        *name = text;
        return shader;
    }
    return nullptr;
}

// ---- Models

struct vn_TracedScene::TexturedModel {
    // The model being added. Its lighting counts, even where its textures come from another
    // element.
    __VN_Elem *elem;
    // Provides the textures: the model itself, or the ancestor from which it inherits materials
    __VN_Elem *owner;
    std::vector<__VN_Elem *> pictures;
    __VN_Elem *solid;
    bool isLitDifferently;
};

static __VN_Elem *firstOf(const std::vector<__VN_Elem *> &elems)
{
    return elems.empty() ? nullptr : elems[0];
}

// The other bits are for mattes.
static bool isShown(const __VN_Elem *elem)
{
    return elem->dispState & (VN_SHOW_GHOSTED | VN_SHOW_VISIBLE);
}

static bool isChosen(const __VN_Elem *elem, bool all)
{
    // The range test relies on the order of the selection constants.
    return all || (elem->selState >= VN_SELECTED_NODE && elem->selState <= VN_SELECTED_HEAD);
}

vn_TracedScene::vn_TracedScene(VN_ElemDict *dictionary, bool all, bool hidden) : dict(dictionary)
{
    // Must precede add(): with an empty list of lights, every model would seem to be lit in the
    // same way.
    gatherLights();

    std::vector<__VN_Elem *> roots;
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [&roots](__VN_Elem *elem, __VN_Model *) {
        // Only roots are collected here; walking their trees below reaches the other models, so
        // none is added twice.
        if (elem->hierLevel == 0)
            roots.push_back(elem);
    });
    for (__VN_Elem *root : roots)
        for (const VN_TreeElem &node : vn_elemdictTree(dict, root)) {
            __VN_Elem *elem = node.elem;
            // The tree may still contain deleted elements. Each node is tested by itself, so
            // skipping a parent doesn't skip its children.
            const __VN_Model *model = elem->deleteState == VN_ELEM_LIVE ? vn_modelOf(elem) : nullptr;
            if (!model || !isChosen(elem, all) || !(isShown(elem) || hidden))
                continue;
            // An instance that still has this role here has no geometry of its own to write, so it
            // is reported. The models excluded by the next condition are left out silently.
            if (model->role == VN_ALGO_INSTANCE)
                vn_printMessage(VN_SEVERITY_ERROR, "The instance %s could not be expanded: it is left out",
                                model->name);
            else if (model->role != VN_ALGO_CUS_ICON && model->matteMode != 1 && vn_modelHasSurface(model) &&
                     !vn_isHiddenIcon(model))
                add(elem);
        }
}

// Skips the tests for visibility, role and surface, so the caller must pass an element that has
// model data.
vn_TracedScene::vn_TracedScene(VN_ElemDict *dictionary, __VN_Elem *model) : dict(dictionary)
{
    gatherLights();
    add(model);
}

std::string vn_TracedScene::objectName(__VN_Elem *elem)
{
    // The name is made once for each element and then reused, because textures are named after
    // their owner, too. An owner that isn't written itself still reserves its name. Prefix "car"
    // and model "door" give "car_door"; without a prefix it is "_door".
    const auto [entry, isNew] = objectNames.try_emplace(elem);
    if (isNew) {
        const char *prefix = elem->listNode ? elem->listNode->prefix : nullptr;
        const char *name = vn_modelOf(elem) && vn_modelOf(elem)->name ? vn_modelOf(elem)->name : "";
        entry->second = modelNames.uniqueName(std::string(VN_emptyString(prefix) ? "" : prefix) + "_" + name);
    }
    return entry->second;
}

void vn_TracedScene::add(__VN_Elem *elem)
{
    __VN_Elem *source = vn_elemdictLiveElem(dict, chapters::models, elem->mtrlSource);
    // If the source of the materials is deleted or has no data, the model provides its own
    // textures.
    __VN_Elem *owner = source && source->data ? source : elem;
    const TexturedModel textured = {
        elem, owner, related(dict, owner, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D),
        firstOf(related(dict, owner, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_TEXTURES3D)),
        isLitDifferently(vn_modelOf(elem))};

    vn_TracedModel traced = {objectName(elem), elem, vn_modelOf(elem), {}};
    for (__VN_Elem *material : related(dict, elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS))
        traced.materials.push_back(materialFor(material, textured));
    // Keeps the list from being empty, since writers of groups read its first entry without a
    // test.
    if (traced.materials.empty())
        traced.materials.push_back(materialFor(/*material=*/nullptr, textured));
    models.push_back(traced);
}

// ---- Lights

void vn_TracedScene::gatherLights()
{
    // Counts invisible lights, too, so a scene in which all lights are hidden gets no default
    // light.
    hasDefaultLight = VN_elemlistCountValidElems(&dict->chapters[chapters::lights]) == 0;
    vn_forLiveElements<light>(dict, VN_CHAP_LIGHTS, [this](__VN_Elem *elem, light *source) {
        if (!isShown(elem) || elem->hierLevel != 0)
            return;
        const char *prefix = elem->listNode ? elem->listNode->prefix : nullptr;
        const std::string start = VN_emptyString(prefix) ? "" : std::string(prefix) + "-";
        lights.push_back({lightNames.uniqueName(start + source->name), elem, source});
    });
}

// Whether selective lights light the model differently from models that are in none of their lists
bool vn_TracedScene::isLitDifferently(const __VN_Model *model) const
{
    // -1 stands for a model that is in no list. A light that reaches only model 7 gives true for 7
    // and false for -1, so model 7 needs its own material.
    for (const vn_TracedLight &traced : lights)
        if (vn_lightReaches(traced.source, model->elem) != vn_lightReaches(traced.source, /*model=*/-1))
            return true;
    return false;
}

// ---- Materials and textures

int vn_TracedScene::materialFor(__VN_Elem *material, const TexturedModel &textured)
{
    const bool hasTextures = !textured.pictures.empty() || textured.solid;
    // Decides how widely the statement can be shared: by one model if its lights differ, by all
    // models with the same owner if that has textures, else by all models with this material.
    const __VN_Elem *onlyFor = textured.isLitDifferently ? textured.elem
                               : hasTextures             ? textured.owner
                                                         : nullptr;
    // The flag belongs in the key: if A has textures and special lights, and B inherits from A
    // under normal lights, onlyFor is A for both. The index is stored before the material is
    // appended, so nothing in between may add to `materials`.
    const auto [entry, isNew] =
        knownMaterials.try_emplace({material, onlyFor, textured.isLitDifferently}, int(materials.size()));
    if (!isNew)
        return entry->second;

    vn_TracedMaterial traced;
    std::string name = "default";
    if (material) {
        const char *prefix = material->listNode ? material->listNode->prefix : nullptr;
        name = VN_emptyString(prefix) ? "" : std::string(prefix) + "-";
        name += vn_materialOf(material)->name;
    }
    // Material "paint" with prefix "car" becomes "car-paint_door_selective" for a model "door"
    // with its own lights.
    if (onlyFor)
        name += std::string("_") + (vn_modelOf(onlyFor)->name ? vn_modelOf(onlyFor)->name : "");
    if (textured.isLitDifferently)
        name += "_selective";
    traced.name = materialNames.uniqueName(name);
    traced.elem = material;
    // Any model that shares this entry would do, since the key gives the same lights to all of
    // them.
    traced.lit = vn_modelOf(textured.elem);
    addTextures(&traced, textured);
    materials.push_back(traced);
    return entry->second;
}

// Other types of models, and those without a definition, keep the flags as they are. The type must
// be tested before the cast, as it tells what the definition points to.
static void findClosed(const __VN_Model *model, vn_TracedTexture *texture)
{
    if (model->type == VN_MODELTYPE_PATCH && model->definition) {
        const auto *patch = static_cast<const VN_Patch *>(model->definition);
        texture->closedU = patch->uClosed;
        texture->closedV = patch->vClosed;
    } else if (model->type == VN_MODELTYPE_NURBS_SURFACE && model->definition) {
        const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
        texture->closedU = surface->uDir.closed;
        texture->closedV = surface->vDir.closed;
    }
}

// material: the owner of the texture; null: the model itself. texture null: the vertex colours
int vn_TracedScene::textureFor(__VN_Elem *texture, const TexturedModel &textured, const __VN_Elem *material,
                               int number, bool solid)
{
    // The same picture counts as two textures if it is assigned both to the material and to the
    // model, because the third part of the key is null for the model.
    const auto [entry, isNew] =
        knownTextures.try_emplace({texture, textured.owner, material}, int(textures.size()));
    if (!isNew)
        return entry->second;

    const std::string middle = material ? vn_materialOf(material)->name : "";
    const std::string name = (solid ? "3_" : "") + objectName(textured.owner) + "_" + middle + "_";
    vn_TracedTexture traced = {textureNames.uniqueName(name + std::to_string(number)), texture, solid,
                               /*closedU=*/0, /*closedV=*/0};
    findClosed(vn_modelOf(textured.owner), &traced);
    textures.push_back(traced);
    return entry->second;
}

// Adds textures in the order of a corner's coordinates: solid texture, pictures of the material, pictures of the model,
// vertex colour.
void vn_TracedScene::addTextures(vn_TracedMaterial *traced, const TexturedModel &textured)
{
    __VN_Elem *material = traced->elem, *solid = nullptr;
    std::vector<__VN_Elem *> pictures;
    if (material) {
        pictures = related(dict, material, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_TEXTURES2D);
        solid = firstOf(related(dict, material, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_TEXTURES3D));
    }
    // There is at most one solid texture, and that of the material takes precedence over that of
    // the model.
    if (solid || textured.solid)
        traced->solid = textureFor(solid ? solid : textured.solid, textured, solid ? material : nullptr,
                                   /*number=*/0, /*solid=*/true);

    // The solid texture, if there is one, takes coordinate 0, so pictures start at 1.
    int space = traced->solid >= 0;
    const auto addPicture = [&](__VN_Elem *picture, const __VN_Elem *owner, size_t number) {
        traced->pictures.push_back(textureFor(picture, textured, owner, int(number), /*solid=*/false));
        const bool hasCoordinates = !vn_isReflectionMap(vn_texture2DOf(picture));
        // A reflection map doesn't use up a coordinate. A solid texture, a picture, a reflection
        // map and another picture give the spaces 1, 0 and 2, and vertex colours would get 3.
        traced->spaces.push_back(hasCoordinates ? space++ : 0);
    };
    for (size_t i = 0; i < pictures.size(); ++i)
        addPicture(pictures[i], material, i);
    for (size_t i = 0; i < textured.pictures.size(); ++i)
        addPicture(textured.pictures[i], nullptr, i);

    // Vertex colours come after all pictures, which matches the grey that the geometry writes
    // behind the other texture vectors.
    if (material && traced->material()->shadingModel == VN_SHADING_VERTEX_COLOUR) {
        traced->colours = textureFor(/*texture=*/nullptr, textured, material, int(traced->pictures.size()),
                                     /*solid=*/false);
        traced->colourSpace = space;
    }
}
