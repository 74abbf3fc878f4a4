// One picture gets texture coordinates.

#include "core/matter/own_looks/looks.h"

#include <algorithm>
#include <map>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/instance.h"
#include "core/model/model.h"

using namespace looks;

namespace
{
// The part of a model that shows a picture
struct PictureUse {
    int material;      // index of the material whose polygons show it; -1: all polygons
    Pictures pictures; // all pictures on these polygons
};
} // namespace

static bool holds(const Pictures &pictures, const __VN_LclMap *picture)
{
    return std::find(pictures.begin(), pictures.end(), picture) != pictures.end();
}

// Gives the polygons that show the picture, by material index, and the pictures lying there with
// it. If the first and third of three materials have the picture in their chains, the entries are
// 0 and 2. An empty result means that the model doesn't show the picture, which is the test in
// vn_modelsWithTexture.
static std::vector<PictureUse> whereShown(__VN_Model *model, const __VN_LclMap *picture)
{
    const Pictures globalPictures = picturesOf(lookOwnerOf(model, PICTURES));
    const Materials materials = materialsOf(lookOwnerOf(model, MATERIALS));
    std::vector<PictureUse> uses;
    Pictures allPictures = globalPictures;
    for (size_t i = 0; i < materials.size(); ++i) {
        const Pictures own = chainOf(materials[i]->texture2D);
        allPictures = allPictures + own;
        // A single material covers all polygons, so its index becomes -1. An instance with one
        // material then matches a master that shows the picture everywhere.
        if (holds(own, picture))
            uses.push_back({materials.size() == 1 ? -1 : int(i), own + globalPictures});
    }
    // A picture outside the materials lies on all polygons, so one entry replaces those found
    // above. It takes in the chains of all materials, since these share polygons with the picture.
    return holds(globalPictures, picture) ? std::vector<PictureUse>{{-1, allPictures}} : uses;
}

std::vector<__VN_Model *> vn_modelsWithTexture(const __VN_LclMap *picture)
{
    std::vector<__VN_Model *> models;
    const VN_ElemList &chapter = vn_currentDict()->chapters[chapters::models];
    for (int i = 0; i < chapter.nbElems; ++i)
        if (__VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), chapters::models, i))
            if (__VN_Model *model = vn_modelOf(elem); model && !whereShown(model, picture).empty())
                models.push_back(model);
    return models;
}

// True if a picture on the same polygons already uses texture coordinates. Storing a projection
// there would overwrite the coordinates that place it.
static bool isPlacedByCorners(const std::vector<PictureUse> &uses)
{
    return std::any_of(uses.begin(), uses.end(), [](const PictureUse &use) {
        return std::any_of(use.pictures.begin(), use.pictures.end(),
                           [](const __VN_LclMap *picture) { return picture->method == VN_T2D_UV; });
    });
}

// Whether a model can go on showing the picture when it lies by texture coordinates. `othersCan` says whether models
// other than the edited one can. Instances use the texture coordinates of their master
static bool canFollow(__VN_Model *model, const __VN_LclMap *picture, const __VN_Model *edited, bool othersCan)
{
    const std::vector<PictureUse> uses = whereShown(model, picture);
    if (model->role != VN_ALGO_INSTANCE)
        return model == edited ||
               (othersCan && model->type == VN_MODELTYPE_MESH && !uses.empty() && !isPlacedByCorners(uses));
    // An instance can follow if it shows the picture on the same materials as its master, and the
    // master can follow, too. The recursion ends at a model that is no instance; without a master
    // the answer is no.
    __VN_Model *master = VN_modelMasterFromInstance(model);
    const auto isSame = [](const PictureUse &a, const PictureUse &b) { return a.material == b.material; };
    return master && std::ranges::equal(uses, whereShown(master, picture), isSame) &&
           canFollow(master, picture, edited, othersCan);
}

// Models that share a material share its copy, too.
static void useCopyOfPicture(__VN_Model *model, const __VN_LclMap *picture,
                             std::map<const __VN_Material *, __VN_Material *> *copies)
{
    const __VN_Model *owner = lookOwnerOf(model, MATERIALS), *painted = lookOwnerOf(model, PICTURES);
    if (holds(picturesOf(painted), picture))
        useCopies(model, painted, PICTURES, VN_WITH_ANIMATION);
    const Materials former = materialsOf(owner);
    Materials now = former;
    for (__VN_Material *&material : now)
        if (holds(chainOf(material->texture2D), picture)) {
            // The reference points into the map, and a new entry starts as null. The first model
            // with this material makes the copy, and later models find it here.
            __VN_Material *&copy = (*copies)[material];
            if (!copy)
                copy = vn_materialCopyWithTextures(material, owner, model, VN_WITH_ANIMATION);
            material = copy;
        }
    // Without a replaced material nothing is assigned, so a model that inherits its materials goes
    // on inheriting them.
    if (now != former)
        assign(model, now);
}

// Models that can't follow first get copies of the picture as it is. Then the remaining ones store
// its projection as texture coordinates, and the picture itself is switched last.
void vn_useTextureCoordinates(__VN_LclMap *picture, __VN_Model *edited)
{
    const vn_HistoryStep step;
    // Both values describe the picture before the switch and must be found first: vn_unrolled, for
    // example, no longer sees a round projection afterwards.
    const bool isMesh = edited->type == VN_MODELTYPE_MESH, changes = changesByCorners(picture);
    bool isWhole = !changes && !isPlacedByCorners(whereShown(edited, picture));
    std::vector<__VN_Model *> leaving;
    // For a surface, or if the switch would alter the look, `othersCan` is false. Then just the
    // edited model and instances that match it keep the picture.
    for (__VN_Model *model : vn_modelsWithTexture(picture))
        if (!canFollow(model, picture, edited, isMesh && !changes))
            leaving.push_back(model);
    std::ranges::stable_partition( // models that inherit their materials come last: they follow the owners
        leaving, [](__VN_Model *model) { return lookOwnerOf(model, MATERIALS) == model; });
    std::map<const __VN_Material *, __VN_Material *> copies;
    for (__VN_Model *model : leaving)
        useCopyOfPicture(model, picture, &copies);

    if (!isMesh) { // a surface has coordinates of its own, which the whole picture covers
        picture->method = VN_T2D_UV;
        picture->uvSwap = 0;
        picture->uScale = picture->vScale = 1;
        picture->uOffset = picture->vOffset = 0;
        picture->glUpdate = VN_UPDATE_ALL;
        VN_txt2dSetWrap(edited, picture);
        return VN_texture2DSetDirty(picture);
    }
    // The list is made again because the models in `leaving` have had their pictures exchanged.
    // Instances are passed over, as they use the coordinates of their master.
    for (__VN_Model *model : vn_modelsWithTexture(picture)) {
        if (model->role == VN_ALGO_INSTANCE)
            continue;
        // The operator &= doesn't stop at the first false, so the projection is stored for the
        // remaining polygons even when the warning is already certain.
        for (const PictureUse &use : whereShown(model, picture))
            isWhole &= storeProjection(model, model, picture, use.material);
    }
    // This has to follow the loop, since storeProjection still needs the old method of the
    // picture, for instance to recognize a round one.
    useTextureCoordinates(picture);
    if (!isWhole)
        warnOfUnadaptedTextures();
}
