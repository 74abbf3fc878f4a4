// Projections of pictures, and the texture coordinates that can replace them

#include "core/matter/own_looks/looks.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot_run.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"

using namespace looks;

bool looks::isRound(const __VN_LclMap &picture)
{
    return picture.method == VN_T2D_CYLINDRICAL || picture.method == VN_T2D_SPHERICAL;
}

// Relies on the order of the method constants: those after VN_T2D_SPHERICAL don't count as
// projections.
bool looks::isProjected(const __VN_LclMap *picture)
{
    return picture->method <= VN_T2D_SPHERICAL && picture->method != VN_T2D_UV;
}

bool looks::areSame(const VN_Vector &a, const VN_Vector &b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

bool looks::fitTogether(const __VN_LclMap *a, const __VN_LclMap *b)
{
    return a->method == b->method && areSame(a->rot, b->rot) && areSame(a->trans, b->trans) &&
           areSame(a->scal, b->scal);
}

// The first projected picture decides, and later ones join if their projection is exactly equal;
// others are left out. One picture with texture coordinates, even at the end, makes the result
// empty.
Pictures looks::fitForCorners(const Pictures &pictures)
{
    Pictures fit;
    for (__VN_LclMap *picture : pictures)
        if (picture->method == VN_T2D_UV)
            return {};
        else if (isProjected(picture) && (fit.empty() || fitTogether(fit[0], picture)))
            fit.push_back(picture);
    return fit;
}

void looks::layCopiesSideBySide(int times, float &scale, int16_t &repeat, int16_t &alternate)
{
    // Must come before `repeat` grows. Alternation has no effect on a single copy, but would
    // mirror every second one after the multiplication: 1 repeat laid 3 times becomes 3 repeats
    // without alternation.
    alternate = alternate && repeat > 1;
    scale *= float(times);
    repeat = int16_t(times * repeat);
}

// With texture coordinates, the slopes of a bump map follow the edges of the polygons
static bool isBumpy(const __VN_LclMap *picture)
{
    return picture->roughness != 0;
}

// Looks for a relation or a formula that drives an attribute from `first` to `last`, both
// included. Without an element nothing is driven.
bool looks::isDriven(const __VN_Elem *texture, int first, int last)
{
    if (!texture)
        return false;
    for (const VN_ARelation &relation : vn_relations(texture->forward))
        if (relation.id >= first && relation.id <= last)
            return true;
    return vn_isDrivenByFormula(texture, first, last);
}

bool looks::isDriven(__VN_LclMap *picture, int attribute)
{
    return isDriven(vn_elementOf(picture), attribute, attribute);
}

bool looks::isProjectionDriven(__VN_LclMap *picture)
{
    return isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_ROTATION) ||
           isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_SCALING) ||
           isDriven(picture, VN_ATTR_TEXTURE2D_SUPPORT_TRANSLATION);
}

// Finds the stretch of u that a round picture covers, and how many copies side by side are needed
// once the coordinates no longer close into a circle. Pictures that aren't round need one copy.
vn_Unrolled vn_unrolled(__VN_LclMap *picture)
{
    const float offset = picture->uOffset, scale = picture->uScale;
    const bool slides = isDriven(picture, VN_ATTR_TEXTURE2D_U_OFFSET),
               grows = isDriven(picture, VN_ATTR_TEXTURE2D_U_SCALE);
    if (!isRound(*picture))
        return {/*start=*/0, /*size=*/0, /*rounds=*/1, /*isWhole=*/true};
    // Such a picture doesn't go round exactly once, so it isn't continued. Offset 0.25 and scale
    // -0.5 give start -0.25 and size 0.5. If offset or scale is driven, the stretch holds just for
    // now.
    if (std::fabs(scale) != 1)
        return {std::min(offset, offset + scale), std::fabs(scale), /*rounds=*/1, !slides && !grows};

    const int group = VN_fcvGetRelGrpFromType(VN_FCV_TEXTURE2D_U_OFFSET);
    __VN_Elem *elem = vn_elementOf(picture);
    const fcurve *curve = slides ? VN_edFindFcv(elem, group, VN_ATTR_TEXTURE2D_U_OFFSET) : nullptr;
    fcurve keyed = curve ? *curve : fcurve{}; // a copy, since curves remember what was set by hand
    keyed.held = 0;
    float least = offset, most = offset;
    // Without a curve the range of frames is empty, and `least` and `most` both stay at the
    // present offset.
    const vn_FilmFrames sliding = curve ? vn_framesOf({curve}) : vn_FilmFrames{0, -1};
    for (int frame = sliding.first; frame <= sliding.last; ++frame) {
        const float value = VN_fcurveFrameValue(&keyed, frame);
        least = std::min(least, value);
        most = std::max(most, value);
    }
    // Two rounds must stay covered while the offset slides. From 0 to 1.5 this takes 2 + 2 = 4
    // copies: they reach from 0 to 4 at first and from 1.5 to 5.5 at last, so 1.5 to 3.5 is always
    // covered. That is the start `most` with size 2; a negative scale runs the other way and
    // starts at `least` - 2.
    const float rounds = 2 + std::ceil(most - least);
    // layCopiesSideBySide stores the product in 16 bits. If it is too large, two rounds are used
    // and the result isn't whole.
    const bool fits = rounds * float(picture->uRepeat) <= INT16_MAX;
    return {scale > 0 ? most : least - 2, /*size=*/2, fits ? int(rounds) : 2,
            fits && !grows && (curve || !slides)};
}

// A round picture with a scale above 1 overlaps itself, which a single coordinate for each corner
// can't show.
bool looks::changesByCorners(__VN_LclMap *picture)
{
    return isBumpy(picture) || isProjectionDriven(picture) || !vn_unrolled(picture).isWhole ||
           (isRound(*picture) && std::fabs(picture->uScale) > 1);
}

bool looks::isAnyAcross(const __VN_LclMap *round, const VN_Mesh *mesh, int material)
{
    return isRound(*round) &&
           std::any_of(mesh->polygons, mesh->polygons + mesh->nbPolygons, [=](const VN_Polygon &polygon) {
               // A spread of more than half a round counts as crossing the seam: corners at 0.1
               // and 0.9 do, those at 0.9 and 1.1 don't. Negative vertices are skipped, and a
               // polygon without valid corners has a negative spread, so it doesn't count.
               float least = FLT_MAX, most = -FLT_MAX;
               for (const VN_Node &corner : std::span(polygon.nodes, size_t(polygon.nbNodes)))
                   if (corner.vertex >= 0) {
                       least = std::min(least, corner.u);
                       most = std::max(most, corner.u);
                   }
               return (material == -1 || polygon.material == material) && most - least > 0.5f;
           });
}

// Whether instances with materials or textures of their own show pictures by the texture coordinates of their master.
static bool isAnyOnInstances(__VN_Model *master)
{
    for (const __VN_Elem *elem : instancesOf(master)) {
        __VN_Model *instance = vn_modelOf(elem);
        // Takes in just what the instance doesn't share with its master. If it shares both
        // pictures and materials, this stays empty.
        Pictures own;
        if (const __VN_Model *painted = lookOwnerOf(instance, PICTURES);
            painted != lookOwnerOf(master, PICTURES))
            own = picturesOf(painted);
        if (const __VN_Model *owner = lookOwnerOf(instance, MATERIALS);
            owner != lookOwnerOf(master, MATERIALS))
            for (const __VN_Material *material : materialsOf(owner))
                own = own + chainOf(material->texture2D);
        if (std::ranges::count(own, VN_T2D_UV, &__VN_LclMap::method))
            return true;
    }
    return false;
}

// Returns whether the stored coordinates can stand in for the projection. The model must be a
// mesh, since data[0] is read as one.
bool looks::storeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *picture, int material)
{
    // The geometry is saved before its coordinates are overwritten. The check for the seam comes
    // last, because it reads the new coordinates.
    VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                                VN_GEOTARGET_GEOMETRY);
    vn_modelTakeProjection(model, source, picture, material);
    return !isAnyAcross(picture, static_cast<VN_Mesh *>(model->data[0]), material) &&
           !isAnyOnInstances(model);
}

void looks::useTextureCoordinates(__VN_LclMap *picture)
{
    // The rounds must be found while the method is still the old one. A still cylindrical picture
    // with scale 1 and 3 repeats needs 2 rounds, so it gets scale 2 and 6 repeats.
    if (const int rounds = vn_unrolled(picture).rounds; rounds > 1)
        layCopiesSideBySide(rounds, picture->uScale, picture->uRepeat, picture->uAlternate);
    picture->method = VN_T2D_UV;
    picture->uWrap = picture->vWrap = 0;
    picture->glUpdate = VN_UPDATE_ALL; // shaded views show round pictures twice
    VN_updTxt2dEffects(picture);
    VN_texture2DSetDirty(picture);
}
