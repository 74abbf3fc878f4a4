/*
 * Brings models from files of other programs into the current scene, and writes the scene as
 * Wavefront. A reader chosen by the kind of file builds a tree of models outside of the scene. The
 * tree then goes one of two ways: vn_sceneTakeModel cleans its names, adds it, merges equal
 * materials and numbers clashing names, or vn_foreignModelDispose frees it with its materials. The
 * second way needs materials that aren't shared, so it doesn't suit a tree that took the first.
 */
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/wavefront_writer.h"
#include "core/database/foreign_model/world_position.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/model_internals.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/latin.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

// Returns null for a kind without a reader and when the Vertigo reader gives no mesh. That reader
// yields a bare mesh, which gets its node here, named after the file without folder and suffix.
__VN_Model *vn_foreignModelRead(const char *path, VN_ModelFile kind)
{
    switch (kind) {
    case VN_MODEL_FILE_WAVEFRONT:
        return vn_objectReadWavefront(path, /*orderMeshes=*/0);
    case VN_MODEL_FILE_MOVIE:
        return vn_movieToVantor(path, /*verbose=*/0);
    case VN_MODEL_FILE_VERTIGO:
        if (VN_Mesh *mesh = vn_readVertigoModel(path)) {
            const std::string name = vn_withoutModelSuffix(VN_shortName(path), kind);
            return VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name.c_str());
        }
        break;
    case VN_MODEL_FILE_NONE:
        break;
    }

    return nullptr;
}

std::string vn_foreignElementName(const char *name, const char *otherwise)
{
    // The check gets its own heap copy, and what it returns is freed here, after `result` has
    // copied it. Null selects `otherwise`.
    char *safe =
        VN_dbnameCheckValidity(stringCopy(VN_latinFromUtf8(VN_shortName(name)).c_str()), /*isPrefix=*/0);
    const std::string result = safe ? safe : otherwise;
    free(safe);

    return result;
}

// Removes the brackets from a name such as "<rt>", which stands for a whole file. Elements can't have brackets.
static void removeBrackets(__VN_Model *root)
{
    const std::string name = root->name;
    if (name.size() > 2 && name.starts_with('<') && name.ends_with('>'))
        VN_modelChangeName(root, name.substr(1, name.size() - 2).c_str());
}

static void prepareNames(__VN_Model *root)
{
    removeBrackets(root);
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        VN_modelChangeName(model, vn_foreignElementName(model->name, "obj").c_str());
        for (int i = 0; i < model->nbMtrl; ++i) {
            // A reference to the array, so that sizeof gives its capacity. copy() returns the
            // number of characters written, at most the capacity less 1, and the terminator goes
            // there.
            char(&name)[sizeof model->mtrl[i]->name] = model->mtrl[i]->name;
            name[vn_foreignElementName(name, "material").copy(name, sizeof name - 1)] = 0;
        }
    }
}

static void disposeMaterial(__VN_Material *material)
{
    __VN_Material *const record = material;
    VN_materialDispose(nullptr, &material);
    free(record);
}

// A reader creates one material for each model that uses it. In a scene, models share the material, and the relations
// of its element tell which models use it.
static void shareMaterials(__VN_Model *root)
{
    std::unordered_map<std::string, __VN_Material *> known;
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        for (int i = 0; i < model->nbMtrl; ++i) {
            // The first material of a name stays, and later ones are replaced by it and freed:
            // with "red" in three models, two records go. A model that already points to the first
            // record frees nothing.
            __VN_Material *&material = model->mtrl[i];
            __VN_Material *const first = known.try_emplace(material->name, material).first->second;
            if (first != material)
                disposeMaterial(std::exchange(material, first));
        }
}

static std::unordered_set<const __VN_Elem *> liveElements(const VN_ElemDict *dict)
{
    std::unordered_set<const __VN_Elem *> elems;
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            elems.insert(elem);
    return elems;
}

// Appends numbers to the names of new models and materials if the scene has these names already. Its former elements
// keep theirs.
static void numberNewNames(VN_ElemDict *dict, const std::unordered_set<const __VN_Elem *> &former)
{
    // The new elements count as loading during the check, which sets them apart from the former
    // ones, and get their own state back afterwards.
    std::vector<std::pair<__VN_Elem *, decltype(__VN_Elem::isNew)>> added;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (!former.contains(elem))
                added.emplace_back(elem, std::exchange(elem->isNew, VN_ELEM_LOADING));
    VN_dbCheckDuplicateNames(dict);
    for (const auto &[elem, isNew] : added)
        elem->isNew = isNew;
}

__VN_GrafNode *vn_sceneTakeModel(__VN_Model *root, bool select)
{
    // Must be taken before the model is added, or its own elements would count as former ones.
    const std::unordered_set<const __VN_Elem *> former = liveElements(vn_currentDict());
    prepareNames(root);
    __VN_GrafNode *node;
    {
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0); // although new objects usually get a number
        VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
        node = VN_graflistAddData(vn_currentGrafList(), root, VN_GRAF_MODEL, select);
        if (node) {
            // Merging comes before the conversion, which then meets one record for each name in
            // the tree.
            shareMaterials(root);
            VN_dbConvertModelMatTxt2DB(root, /*force=*/1, /*hierarchy=*/1);
        }
    }
    if (node && vn_currentDict())
        numberNewNames(vn_currentDict(), former);

    return node;
}

// Models outside of the scene don't share materials, so each one's can be freed.
static void disposeMaterials(__VN_Model *model)
{
    // The list is emptied first, so that the model keeps no pointers to freed materials. The
    // recursion reaches sons and their brothers, but not brothers of the first model, which fits
    // VN_WITHOUT_BROTHERS.
    __VN_Material **materials = std::exchange(model->mtrl, nullptr);
    for (int i = std::exchange(model->nbMtrl, 0); i-- > 0;)
        disposeMaterial(materials[i]);
    free(materials);
    for (__VN_Model *son = model->son; son; son = son->brother)
        disposeMaterials(son);
}

void vn_foreignModelDispose(__VN_Model **root)
{
    if (*root)
        disposeMaterials(*root);
    VN_modelDispose(root, VN_WITHOUT_BROTHERS);
}

bool vn_sceneWriteWavefront(const char *name, const char *path)
{
    WavefrontWriter writer(name, /*root=*/nullptr);
    if (!writer.open(path))
        return false;

    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model *model = vn_modelOf(node);
        if (model && node->display != VN_SHOW_HIDDEN && vn_hasSurfaceOrCurve(model) &&
            model->role != VN_ALGO_CUS_ICON && !vn_isControlVolume(model))
            writer.add(model, {.patchesAsMeshes = true});
    }

    return writer.close();
}

// The bounding box of all geometry below `root` in world coordinates; false: there is none
static bool findExtent(__VN_Model *root, VN_Vector *low, VN_Vector *high)
{
    bool isFound = false;
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
        if (!vn_hasSurfaceOrCurve(model))
            continue;
        VN_modelComputeBounding(model);
        // The bits of `corner` choose the sides: 5 is binary 101 and takes the lowest x and z with
        // the highest y. All eight are needed, because after a rotation any corner can be the
        // outermost.
        for (int corner = 0; corner < 8; ++corner) {
            const VN_Dvector position = vn_worldPosition(model, {corner & 1 ? model->bmin.x : model->bmax.x,
                                                                 corner & 2 ? model->bmin.y : model->bmax.y,
                                                                 corner & 4 ? model->bmin.z : model->bmax.z});
            const VN_Vector point = {float(position.x), float(position.y), float(position.z)};
            // The first point sets both ends, so `low` and `high` need no start values. They stay
            // untouched if there is no geometry.
            if (!std::exchange(isFound, true))
                *low = *high = point;
            for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
                low->*axis = std::min(low->*axis, point.*axis);
                high->*axis = std::max(high->*axis, point.*axis);
            }
        }
    }

    return isFound;
}

void vn_placeCameraFor(__VN_Model *root)
{
    VN_Camera *camera = VN_procData->camera;
    VN_Vector low, high;
    if (!camera || !findExtent(root, &low, &high))
        return;

    // Looks from the front, slightly from above and from the right
    const VN_Vector centre = (low + high) * 0.5f, side = {0.45f, 0.35f, 0.82f};
    // A sphere around the box just fits the view when sin(fov / 2) = radius / distance: radius 5
    // and an angle of 60 degrees give 10. `side` has a length of almost 1, so it doesn't distort
    // the distance. A single point gets a tiny radius, since with 0 the camera would sit on its
    // own target.
    const float extent = length(high - low) / 2, radius = extent > 0 ? extent : 1e-3f,
                distance = radius / std::sin(camera->fov / 2);
    camera->interest = centre;
    camera->position = centre + side * distance;
    // The planes only move outwards. With radius 5 and distance 10 the near one is at most 2.5 and
    // the far one at least 30, so the sphere from 5 to 15 lies between them.
    camera->nearPlane = std::min(camera->nearPlane, (distance - radius) / 2);
    camera->farPlane = std::max(camera->farPlane, 2 * (distance + radius));
    VN_elemdictSetDirty(vn_elementOf(camera), /*dirty=*/1);
}
