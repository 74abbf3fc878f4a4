// The projection of a 2D texture on a model: the box, cylinder or sphere around the model from which the picture is
// projected, and the position of a point in the picture.

#include "core/matter/texture2d.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>

#include "core/geometry/bound.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"

// ---- The support

static VN_Vector toSupport(const __VN_LclMap *texture, VN_Vector p)
{
    // Uses only the turning part of txtsup and ignores a translation. VN_txtProjectionInfo must
    // have filled the matrix before.
    const float(*m)[4] = texture->txtsup;
    return {m[0][0] * p.x + m[0][1] * p.y + m[0][2] * p.z, m[1][0] * p.x + m[1][1] * p.y + m[1][2] * p.z,
            m[2][0] * p.x + m[2][1] * p.y + m[2][2] * p.z};
}

namespace
{
// The size of a set of points: a box, and the squared radii around the Y axis and around the
// origin. Keeping squares saves a root for each point; VN_modelComputeRotBounding takes the roots
// once at the end.
struct Extent {
    // Finite values, so that the middle of a model without points is the origin.
    VN_Vector min = {1e10f, 1e10f, 1e10f}, max = {-1e10f, -1e10f, -1e10f};
    float cylinder = 0, sphere = 0; // squares

    void add(VN_Vector p)
    {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
        const float aroundY = p.x * p.x + p.z * p.z;
        cylinder = std::max(cylinder, aroundY);
        sphere = std::max(sphere, p.x * p.x + p.y * p.y + p.z * p.z);
    }

    // An extent without points changes nothing here: its min is larger and its max smaller than
    // real coordinates, and its squares are 0.
    void add(const Extent &other)
    {
        min = {std::min(min.x, other.min.x), std::min(min.y, other.min.y), std::min(min.z, other.min.z)};
        max = {std::max(max.x, other.max.x), std::max(max.y, other.max.y), std::max(max.z, other.max.z)};
        cylinder = std::max(cylinder, other.cylinder);
        sphere = std::max(sphere, other.sphere);
    }
};
} // namespace

// Measures the model after turning it by `rotation`. It reads refPosition, so a deformation of the
// model doesn't change the result. Batches are measured in parallel and then merged.
void VN_modelComputeRotBounding(__VN_Model *model, const VN_Vector *rotation, VN_Vector *min, VN_Vector *max,
                                float *cylRadius, float *sphRadius)
{
    // Vertices that were kept from a render no longer have their undeformed positions.
    if (!model->renVrt || model->renSource) {
        vn_freeRenderArrays(model);
        VN_makeVertices(model, /*detail=*/-1);
    }

    float turn[4][4];
    VN_matrixXyzRotation(rotation, turn);

    constexpr int64_t batchSize = 32768;
    const int64_t count = model->renVrt ? model->nbRenVrt : 0;
    // One more than the full batches, so there is an extents[0] even without vertices. 70000
    // vertices give 70000 / 32768 + 1 = 3 extents; 65536 also give 3, and the last one stays
    // empty.
    std::vector<Extent> extents(size_t(count / batchSize + 1));
    VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
        Extent extent;
        for (const VN_RVertex *vertex = model->renVrt + first; vertex < model->renVrt + last; ++vertex) {
            VN_Vector turned;
            VN_vectorMultiplyMatrix(&vertex->refPosition, turn, &turned, 1);
            extent.add(turned);
        }
        // Each batch writes its own slot, so no lock is needed: the batch that begins at vertex
        // 32768 writes slot 1.
        extents[size_t(first / batchSize)] = extent;
    });
    // The first round adds extents[0] to itself, which changes nothing.
    for (const Extent &extent : extents)
        extents[0].add(extent);

    *min = extents[0].min;
    *max = extents[0].max;
    // The box is set by now, but the two radii keep whatever values the caller had in them.
    if (VN_viewerUpdOpt & VN_UPDOPT_WITHOUT_RADII)
        return;
    *cylRadius = sqrtf(extents[0].cylinder);
    *sphRadius = sqrtf(extents[0].sphere);
}

VN_Vector VN_modelCtrBbox(__VN_Model *, VN_Vector min, VN_Vector max)
{
    return (min + max) * 0.5f;
}

// Returns half the size of the support. A cylinder stands along Y, so it keeps the height of the
// box: for a box of 4 x 2 x 6 and cylRadius 3.5, the result is {3.5, 1, 3.5}. A sphere ignores the
// box.
VN_Vector VN_modelGeoBbox(__VN_Model *, int method, VN_Vector min, VN_Vector max, float cylRadius,
                          float sphRadius)
{
    VN_Vector half = (max - min) * 0.5f;
    if (method == VN_T2D_CYLINDRICAL)
        half.x = half.z = cylRadius;
    else if (method == VN_T2D_SPHERICAL)
        half = {sphRadius, sphRadius, sphRadius};
    return half;
}

static VN_Vector scaled(VN_Vector v, VN_Vector scale)
{
    return {v.x * scale.x, v.y * scale.y, v.z * scale.z};
}

// Undoes scaled(). A scale of 0 leaves the coordinate as it is, to avoid a division by zero.
static VN_Vector unscaled(VN_Vector v, VN_Vector scale)
{
    return {scale.x ? v.x / scale.x : v.x, scale.y ? v.y / scale.y : v.y, scale.z ? v.z / scale.z : v.z};
}

// Updates the support in the texture: measures the model, or uses the values stored for it.
static void updateSupport(__VN_Model *model, __VN_LclMap *texture)
{
    // A model that isn't in a scene has the index -1, which also means "not measured".
    if (texture->boundKey == model->elem && model->elem != -1) {
        // The stored bounds include the scale, but geo doesn't, so it is divided out again. With
        // geo.x 3, scal.x 2 and the centre at 0, the bounds are -6 and 6, and half of 12 divided
        // by 2 gives 3. The key only names the model: after a change of rot, scal or method,
        // boundKey must be reset, for instance to -1, before new values are measured.
        texture->ctr = VN_modelCtrBbox(model, texture->boundMin, texture->boundMax);
        texture->geo = unscaled((texture->boundMax - texture->boundMin) * 0.5f, texture->scal);
        return;
    }

    VN_Vector min, max;
    VN_modelComputeRotBounding(model, &texture->rot, &min, &max, &texture->cylRadius, &texture->sphRadius);
    texture->ctr = VN_modelCtrBbox(model, min, max);
    texture->geo = VN_modelGeoBbox(model, texture->method, min, max, texture->cylRadius, texture->sphRadius);
    texture->boundMin = texture->ctr - scaled(texture->geo, texture->scal);
    texture->boundMax = texture->ctr + scaled(texture->geo, texture->scal);
    texture->boundKey = model->elem;
}

// Prepares the texture for VN_mapTcoordCompute, which needs txtsup as well as the three results.
// Bounds, size and centre are in the turned axes of the support.
void VN_txtProjectionInfo(__VN_Model *model, __VN_LclMap *texture, VN_Bound *bound, VN_Vector *size,
                          VN_Vector *centre)
{
    const VN_Vector unit{1, 1, 1}, none{};
    // The matrix holds the rotation alone. The scale is already in the bounds, and the translation
    // is added by vn_txtTranslatedCentre. The inverse then leads from the model's axes to those of
    // the support.
    VN_matrixScalRotTrans(&unit, &texture->rot, &none, texture->txtsup);
    VN_matrixInverse(texture->txtsup, texture->txtsup);
    updateSupport(model, texture);

    const VN_Vector &min = texture->boundMin, &max = texture->boundMax;
    *bound = {min.x, max.x, min.y, max.y, min.z, max.z};
    *size = max - min;
    *centre = (min + max) * 0.5f;
}

// `trans` counts in half sizes of the unscaled support: trans.x 0.5 with geo.x 4 is a shift of 2,
// which is then turned into the support's axes. It needs geo and txtsup from VN_txtProjectionInfo.
VN_Vector vn_txtTranslatedCentre(const __VN_LclMap *texture, VN_Vector centre)
{
    return centre + toSupport(texture, scaled(texture->geo, texture->trans));
}

// ---- A point in the picture

static float ratio(float distance, float size)
{
    // A flat model has no size in one direction; all its points then get 0 there instead of a
    // division by zero.
    return size ? distance / size : 0;
}

static float downwards(float fraction)
{
    return float(1.0 - fraction);
}

// The angle about the Y axis of a unit vector, as a part of a full turn: 0 and 1 meet on the +X side. For the axis
// itself, where all columns of the picture meet, it returns -0, and only there.
static float angleShare(float x, float z)
{
    constexpr float rounding = 1e-5f;
    if (fabsf(z) < rounding && fabsf(x) < rounding)
        return -0.0f;
    // With (x, z), the direction (0, -1) gives 0.25, (-1, 0) gives 0.5 and (0, 1) gives 0.75. On
    // the +X side the sign of z decides between 0 and 1.
    return float((atan2(double(z), -double(x)) + M_PI) / M_PI * 0.5);
}

// Tells whether u lies in the first or last quarter of the turn: 0.1 is after the seam, 0.9 before
// it, and 0.5 neither. The bits of several corners can be combined with OR.
static int seamBits(float u)
{
    return (u <= 0.25f ? VN_AFTER_SEAM : 0) | (u >= 0.75f ? VN_BEFORE_SEAM : 0);
}

// Asks for the sign bit because the -0 of angleShare isn't less than 0 in a comparison. On a
// sphere, corners very near a pole count too, since the columns almost meet there.
static bool hasAllColumns(const __VN_Tcoord &corner, bool isSphere)
{
    constexpr float rounding = 2e-4f;
    return std::signbit(corner.u) || (isSphere && (corner.v < rounding || corner.v > 1 - rounding));
}

bool vn_txtJoinEnds(const __VN_LclMap &texture, std::span<__VN_Tcoord> corners)
{
    const bool isSphere = texture.method == VN_T2D_SPHERICAL;
    if (!isSphere && texture.method != VN_T2D_CYLINDRICAL)
        return false;

    int sides = 0;
    size_t others = 0;
    for (const __VN_Tcoord &corner : corners)
        if (!hasAllColumns(corner, isSphere)) {
            sides |= seamBits(corner.u);
            ++others;
        }
    // Torn means that there are corners in both outer quarters. The corners 0.3 and 0.9 don't
    // count as torn, since 0.3 sets no bit.
    const bool isTorn = sides == VN_ACROSS_SEAM;
    if (others == 0 || (!isTorn && others == corners.size()))
        return false;

    float sum = 0;
    for (__VN_Tcoord &corner : corners)
        if (!hasAllColumns(corner, isSphere)) {
            if (isTorn && corner.u <= 0.5f)
                corner.u += 1;
            sum += corner.u;
        }
    // A corner where all columns meet has no u of its own and takes the mean of the others, after
    // their shift: 0.95 and 1.05 give 1.0. The shift leaves the sign and v alone, so both loops
    // sort the corners alike.
    for (__VN_Tcoord &corner : corners)
        if (hasAllColumns(corner, isSphere))
            corner.u = sum / float(others);
    return true;
}

// Returns the seam bits of the point for a cylinder or sphere, and 0 for the other methods. An
// unknown method leaves *out unchanged. In the XY case, p.x 1 with xMin -2 and size 4 gives u
// 0.75, and a point at yMin gives v 1.
int VN_mapTcoordCompute(__VN_LclMap *texture, VN_Vector point, __VN_Tcoord *out, const VN_Bound *bound,
                        const VN_Vector *size, const VN_Vector *centre)
{
    const VN_Vector p = toSupport(texture, point);
    switch (texture->method) {
    case VN_T2D_XY:
        *out = {ratio(p.x - bound->xMin, size->x), downwards(ratio(p.y - bound->yMin, size->y))};
        return 0;
    case VN_T2D_XZ:
        *out = {ratio(p.x - bound->xMin, size->x), downwards(ratio(p.z - bound->zMin, size->z))};
        return 0;
    case VN_T2D_YZ:
        *out = {ratio(p.z - bound->zMin, size->z), downwards(ratio(p.y - bound->yMin, size->y))};
        return 0;
    case VN_T2D_CYLINDRICAL:
    case VN_T2D_SPHERICAL:
        break;
    default:
        return 0;
    }

    VN_Vector d = p - *centre;
    const float distance = length(d);
    // A point in the centre has no direction: d stays zero, so u becomes -0, as on the axis.
    if (distance != 0)
        d = {d.x / distance, d.y / distance, d.z / distance};
    out->u = angleShare(d.x, d.z);
    // A cylinder takes v from the height, a sphere from the angle to +Y: 0 at the top, 0.5 at the
    // equator, 1 at the bottom. The clamp is needed since rounding may bring d.y just above 1,
    // where acos returns NaN.
    if (texture->method == VN_T2D_CYLINDRICAL)
        out->v = downwards(ratio(p.y - bound->yMin, size->y));
    else
        out->v = float(acos(std::clamp(double(d.y), -1.0, 1.0)) / M_PI);
    return seamBits(out->u);
}

void VN_txtApplyTransform(__VN_LclMap *texture, __VN_Tcoord *pair)
{
    // With a seam, u is also divided by 3 - uScale: by 2 for uScale 1, by 2.5 for 0.5. Where that
    // would be 0, and without a seam, the divisor is 1.
    const float copies = 3 - texture->uScale;
    vn_txtIntoPicture(texture, pair, vn_textureHasSeam(*texture) && copies != 0 ? copies : 1);
}

void vn_txtIntoPicture(const __VN_LclMap *texture, __VN_Tcoord *pair, float copies)
{
    const float uScale = texture->uScale ? texture->uScale : 0.00001f;
    const float vScale = texture->vScale ? texture->vScale : 0.00001f;
    pair->u = (pair->u - texture->uOffset) / uScale / copies;
    // Turns v round, so that it grows upwards. With vOffset 0.2 and vScale 0.5, v 0.2 becomes 1
    // and v 0.7 becomes 0.
    pair->v = (texture->vOffset - pair->v + vScale) / vScale;
    // Both new values come from the old pair. The division by `copies` is done before, so after
    // the exchange it acts on v, as layTwice puts the copies above each other for such a texture.
    if (texture->uvSwap)
        *pair = {1 - pair->v, 1 - pair->u};
}

// ---- The textures of a model by their method

void VN_matAndTxt2DDestroy(void **entry)
{
    if (!entry || !*entry)
        return;

    // No release function is passed, because an entry only refers to its textures; they belong to
    // the chains they were taken from.
    VN_genListDestroy(&static_cast<VN_MatAndTxt2D *>(*entry)->textures, /*release=*/nullptr);
    free(*entry);
    *entry = nullptr;
}

// Adds an entry if a texture of the chain has the method.
static void addEntry(GenList *list, __VN_Material *material, __VN_LclMap *texture, int method)
{
    VN_MatAndTxt2D *entry = nullptr;
    for (; texture; texture = texture->next) {
        if (texture->method != method)
            continue;
        // The entry is made at the first match, so there are no entries without textures.
        if (!entry) {
            entry = static_cast<VN_MatAndTxt2D *>(VN_calloc(1, sizeof(VN_MatAndTxt2D)));
            if (!entry)
                return;
            entry->material = material;
            entry->textures = VN_genListCreate();
            VN_genListInsertE(list, entry);
        }
        VN_genListInsertE(entry->textures, texture);
    }
}

// The caller owns the list and destroys it with VN_matAndTxt2DDestroy for the entries. An entry
// with a null material stands for the textures of the model itself.
GenList *VN_mdlGetMatAndTxt2D(__VN_Model *model, int method)
{
    if (!model)
        return nullptr;

    __VN_Material **materials = model->mtrl;
    __VN_LclMap *texture = model->txt;
    int count = model->nbMtrl;
    VN_findMatInfo(model, &materials, &count, &texture);

    GenList *list = VN_genListCreate();
    addEntry(list, /*material=*/nullptr, texture, method);
    for (int i = 0; materials && i < count; ++i)
        if (materials[i])
            addEntry(list, materials[i], materials[i]->texture2D, method);

    if (!VN_genListGetHead(list))
        VN_genListDestroy(&list, VN_matAndTxt2DDestroy);
    return list;
}
