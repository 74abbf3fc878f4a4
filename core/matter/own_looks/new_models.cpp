// New models look like those that they were made from.

#include "core/matter/own_looks/looks.h"

#include <algorithm>
#include <cmath>

#include "core/database/relation_types.h"
#include "core/geometry/mesh.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/model.h"
#include "core/model/placement.h"

using namespace looks;

// Gives new models the looks of those that they were made from, and fits pictures to cut surfaces.
// vn_looksOf lists what a model shows, with the owners of inherited parts, and vn_copyLooks turns
// such a list into materials of the new model. If the new model has another bounding box or
// several sources, vn_meshTakeProjections must first store the projections in the corners of each
// part. vn_copyLooks then switches the same choice of pictures to texture coordinates and moves
// global textures into the materials.
std::vector<vn_Look> vn_looksOf(__VN_Model *model)
{
    __VN_Model *owner = lookOwnerOf(model, MATERIALS);
    Materials materials = materialsOf(owner);
    // The null entry stands for the default look, so the list has at least one element and the
    // global textures are still recorded.
    if (materials.empty())
        materials.push_back(nullptr);
    std::vector<vn_Look> looks;
    for (__VN_Material *material : materials)
        looks.push_back({material, model, owner, lookOwnerOf(model, PICTURES), lookOwnerOf(model, SOLID)});
    return looks;
}

static __VN_Texture3D *solidOf(const vn_Look &look)
{
    // A solid texture of the material goes before the global one.
    __VN_Texture3D *own = look.material ? look.material->texture3D : nullptr;
    return own ? own : look.solidOwner ? look.solidOwner->txt3D : nullptr;
}

// Looks with a solid texture are equal only on the same model, since the texture fills the space of each model.
bool vn_Look::operator==(const vn_Look &other) const
{
    return material == other.material && pictureOwner == other.pictureOwner &&
           solidOwner == other.solidOwner && (shown == other.shown || !solidOf(*this));
}

static Pictures picturesOf(const vn_Look &look)
{
    return chainOf(look.material ? look.material->texture2D : nullptr) + picturesOf(look.pictureOwner);
}

void vn_meshTakeProjections(VN_Mesh *part, const __VN_Model *model, __VN_Model *shown)
{
    float into[4][4];
    // Leads from the axes of `model` through the world into those of `shown`, where the projection
    // is defined.
    vn_worldToPlacement(shown->gmat, into);
    VN_matrixMultiply(model->gmat, into, into);
    const std::vector<vn_Look> looks = vn_looksOf(shown);
    for (size_t i = 0; i < looks.size(); ++i)
        if (const Pictures fit = fitForCorners(picturesOf(looks[i])); !fit.empty()) {
            // With a single look, -1 covers all polygons, whatever number they carry.
            const int material = looks.size() == 1 ? -1 : int(i);
            // One projection is enough, since all pictures in `fit` share that of the first one.
            vn_meshTakeProjection(part, shown, fit[0], material, model == shown ? nullptr : into);
            if (isAnyAcross(fit[0], part, material))
                warnOfUnadaptedTextures();
        }
}

// Adds the textures that lay over all materials of a part to this material.
static void paintOver(__VN_Material *material, const vn_Look &look, __VN_Model *made)
{
    for (__VN_LclMap *globalPicture : picturesOf(look.pictureOwner))
        vn_materialAddTexture(material, vn_textureCopyInScene(globalPicture, made, VN_WITH_ANIMATION));
    // The material's own solid texture hides the global one, as in solidOf, so the global one is
    // added only where there is none.
    if (look.solidOwner && !material->texture3D)
        vn_texture3Dlassociate(material, vn_textureCopyInScene(look.solidOwner->txt3D, VN_WITH_ANIMATION));
}

// Keeps a solid texture in its place in the world. False: it can't follow
static bool moveSolid(__VN_Texture3D *solid, const __VN_Model &from, const __VN_Model &to)
{
    float back[4][4];
    // Leads from the axes of the new model through the world back to those of the source, as
    // findPosition expects.
    vn_worldToPlacement(from.gmat, back);
    VN_matrixMultiply(to.gmat, back, back);
    TexturePosition position;
    const bool follows = findPosition(solid, back, &position);
    setPosition(solid, position);
    return follows;
}

void vn_copyLooks(const std::vector<vn_Look> &looks, __VN_Model *made, vn_LookCopy how)
{
    const vn_CopyExtent extent = how == VN_LOOKS_OF_NOW ? VN_WITHOUT_ANIMATION : VN_WITH_ANIMATION;
    const bool byCorners = how == VN_LOOKS_BY_CORNERS;
    // Without corners, an owner is required: its current material is read further down.
    if (looks.empty() || (!looks[0].owner && !byCorners))
        return;

    const bool isMesh = made->type == VN_MODELTYPE_MESH;
    bool isAnyUnadapted = false;
    for (const vn_Look &look : looks) {
        // A default look gets a real material here, so that the numbers in the polygons still
        // match the order of the looks.
        __VN_Material *copy = look.material
                                  ? vn_materialCopyWithTextures(look.material, look.owner, made, extent)
                                  : vn_materialCopyInScene(&VN_defaultMaterial);
        vn_modelAddMaterial(made, copy);
        if (!byCorners)
            continue;
        paintOver(copy, look, made);
        const Pictures pictures = chainOf(copy->texture2D);
        // Must choose as vn_meshTakeProjections did, because the corners hold the projection of
        // just these pictures. Hence the global ones are added to the material before.
        if (isMesh)
            for (__VN_LclMap *picture : fitForCorners(pictures)) {
                isAnyUnadapted |= changesByCorners(picture);
                useTextureCoordinates(picture);
            }
        // Pictures of a mesh that are still projected now use the box of the new model and may
        // shift. Without a mesh there are no corners to use, so any picture is reported.
        isAnyUnadapted |=
            isMesh ? std::any_of(pictures.begin(), pictures.end(), isProjected) : !pictures.empty();
        if (copy->texture3D)
            isAnyUnadapted |= !moveSolid(copy->texture3D, *look.shown, *made);
    }
    if (!byCorners)
        vn_modelMakeMaterialCurrent(made, looks[0].owner->curMtrl);
    if (isAnyUnadapted)
        warnOfUnadaptedTextures();
    // With corners, paintOver has already put the global textures into each material, and a second
    // set over the model would show them twice.
    for (const LookKind kind : {PICTURES, SOLID})
        if (const __VN_Model *lookOwner = kind == PICTURES ? looks[0].pictureOwner : looks[0].solidOwner;
            lookOwner && !byCorners)
            useCopies(made, lookOwner, kind, extent);
}

void vn_fitPicturesToPiece(__VN_Model *piece, bool alongV, float first, float last)
{
    Pictures pictures = picturesOf(piece);
    for (const __VN_Material *material : materialsOf(piece))
        pictures = pictures + chainOf(material->texture2D);
    const bool isOpened = last >= first + 1; // nothing was cut off, and projected pictures stay as they are
    bool isAnyUnadapted = false;
    for (__VN_LclMap *picture : pictures) {
        if (picture->method != VN_T2D_UV && isOpened)
            continue;
        // Only a picture that lies by the surface's coordinates can be fitted, and only if no keys
        // or formula would overwrite the new window.
        if (picture->method != VN_T2D_UV ||
            isDriven(picture, alongV ? VN_ATTR_TEXTURE2D_V_SCALE : VN_ATTR_TEXTURE2D_U_SCALE) ||
            isDriven(picture, alongV ? VN_ATTR_TEXTURE2D_V_OFFSET : VN_ATTR_TEXTURE2D_U_OFFSET)) {
            isAnyUnadapted = true;
            continue;
        }
        float &offset = alongV ? picture->vOffset : picture->uOffset,
              &scale = alongV ? picture->vScale : picture->uScale;
        // Maps first to 0 and last to 1. For a piece from 0.25 to 0.75, offset 0 and scale 1
        // become -0.5 and 2, so the piece shows the middle half of the picture.
        offset = (offset - first) / (last - first);
        // A surface opened at 0.3 runs from 0.3 to 1.3, and offset 0 becomes -0.3. One copy would
        // end at 0.7, so a second one follows and reaches 1.7. With a negative scale the picture
        // runs backwards, and the offset becomes 1.7, from where two copies reach down to -0.3.
        if (isOpened && std::fabs(scale) == 1) { // the picture was periodic
            alongV ? layCopiesSideBySide(/*times=*/2, scale, picture->vRepeat, picture->vAlternate)
                   : layCopiesSideBySide(/*times=*/2, scale, picture->uRepeat, picture->uAlternate);
            // By whole rounds, so that both copies together cover the piece
            offset -= scale > 0 ? std::ceil(offset) : std::floor(offset) - 1;
        }
        scale /= last - first;
        VN_texture2DSetDirty(picture);
    }
    if (isAnyUnadapted)
        warnOfUnadaptedTextures();
}
