// Stores projections of 2D textures as texture coordinates of a mesh, corner by corner.

#include <float.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <span>

#include "core/construction/model_mesh.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

// Turns the projection of a 2D texture on a model into u and v at polygon corners, and measures
// the range a projection covers. VN_meshGetUVTextureProjection fills an array with one transformed
// pair per corner, which VN_meshProjection2Uv writes into the mesh, while vn_meshTakeProjection
// writes untransformed pairs directly. Both get bound, size and centre from VN_txtProjectionInfo,
// map the corners one by one and then treat polygons that cross the seam. Where firstShape finds
// no mesh, the functions that ask it leave without a change.
static VN_Mesh *firstShape(const __VN_Model *model)
{
    const bool hasShape = model && model->type == VN_MODELTYPE_MESH && model->nbdef > 0 && model->data;
    return hasShape ? static_cast<VN_Mesh *>(model->data[0]) : nullptr;
}

// A polygon across the seam has corners at both ends of the picture. If the picture is shown twice, side by side
// (VN_picEnlarge), corners at its beginning move into the second copy. A picture that covers half a round or less has
// no second copy.
static void mendSeam(const __VN_LclMap *texture, __VN_Tcoord *pairs, int count)
{
    const float scale = texture->uScale;
    // With a scale of 1 the second copy begins at (2 - 1) / (3 - 1) = 0.5, so a corner at u = 0.1
    // moves to 0.6. With uvSwap the corners move back along v instead, there from 0.9 to 0.4.
    const float secondCopy = (2 - scale) / (3 - scale); // where it begins in that picture
    for (__VN_Tcoord *pair = pairs; pair < pairs + count; ++pair) {
        if (scale > 0.5f && !texture->uvSwap && pair->u < 0.25f)
            pair->u += secondCopy;
        else if (scale > 0.5f && texture->uvSwap && pair->v > 0.75f)
            pair->v -= secondCopy;
        else if (scale <= 0.5f && !texture->uvSwap && pair->u > 0.5f)
            pair->u = -pair->u;
        else if (scale <= 0.5f && texture->uvSwap && pair->v < 0.5f)
            pair->v = -pair->v;
    }
}

// Texture coordinates don't wrap like a round picture. Returns the number of rounds to add to the corners so that the
// picture covers most of the polygon
static float roundOf(const vn_Unrolled &picture, const __VN_Tcoord *first, const __VN_Tcoord *last)
{
    // The range must hold at least one corner, since both iterators are dereferenced.
    const auto [least, most] = std::minmax_element(
        first, last, [](const __VN_Tcoord &a, const __VN_Tcoord &b) { return a.u < b.u; });
    const float low = picture.start, high = low + picture.size;
    // A negative overlap is the gap to the picture, so a polygon outside it still gets the nearest
    // round. The margin of 1e-5 lets the earlier round win when two differ only by rounding
    // errors.
    float best = 0, shown = -FLT_MAX;
    // The first candidate puts the least u at the picture's start or less than one round below it.
    // For a picture from 0 to 1 and corners from 0.9 to 1.3, the rounds -1, 0 and 1 give overlaps
    // of 0.3, 0.1 and -0.9, so -1 wins.
    const float start = std::floor(low - least->u);
    for (float round = start; round < start + 3; ++round)
        if (const float overlap = std::min(most->u + round, high) - std::max(least->u + round, low);
            overlap > shown + 1e-5f) {
            shown = overlap;
            best = round;
        }
    return best;
}

// Returns one pair for each corner, in the order of the polygons, as a flat array that the caller
// must free. Null means no mesh, no texture, the UV method or no memory. With ofWorkingCopy the
// corners are those of the model's definition, not of its first shape.
float *VN_meshGetUVTextureProjection(__VN_Model *model, __VN_LclMap *texture, int ofWorkingCopy)
{
    const VN_Mesh *mesh = firstShape(model);
    if (ofWorkingCopy && mesh)
        mesh = static_cast<const VN_Mesh *>(model->definition);
    // Tested after the switch to the definition, because that pointer may be null too.
    if (!mesh || !texture || texture->method == VN_T2D_UV)
        return nullptr;

    size_t count = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        count += size_t(mesh->polygons[i].nbNodes);
    static_assert(sizeof(__VN_Tcoord) == 2 * sizeof(float));
    // At least one pair is requested, so a mesh without polygons also gets an array.
    auto *pairs = static_cast<__VN_Tcoord *>(VN_calloc(std::max(count, size_t(1)), sizeof(__VN_Tcoord)));
    if (!pairs)
        return nullptr;

    VN_Bound bound;
    VN_Vector size, centre;
    VN_txtProjectionInfo(model, texture, &bound, &size, &centre);
    centre = vn_txtTranslatedCentre(texture, centre);

    const auto *rest = static_cast<const VN_Mesh *>(vn_restGeometry(model)); // undeformed, as in renders
    __VN_Tcoord *pair = pairs;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        int sides = 0;
        for (int k = 0; k < polygon.nbNodes; ++k) {
            // The corner isn't mapped, but its pair keeps its place in the array, so the numbering
            // of later corners holds.
            if (!vn_meshHasVertex(rest, polygon.nodes[k].vertex))
                continue;
            const VN_Vector &position = rest->vertices[polygon.nodes[k].vertex].position;
            sides |= VN_mapTcoordCompute(texture, position, &pair[k], &bound, &size, &centre);
        }
        const bool isTorn = !vn_endsAtSeam && sides == VN_ACROSS_SEAM, isMirrored = texture->uScale < 0;
        if (isTorn && isMirrored) { // mirrored pictures have no second copy
            vn_txtJoinEnds(*texture, {pair, size_t(polygon.nbNodes)});
            // A mirrored picture extends to the left of its offset: uOffset 0.75 and uScale -0.5
            // give a start of 0.25 and a size of 0.5. It is compared with untransformed pairs, so
            // this step comes before VN_txtApplyTransform.
            const vn_Unrolled picture = {texture->uOffset + texture->uScale, -texture->uScale, 1, true};
            const float round = roundOf(picture, pair, pair + polygon.nbNodes);
            for (int k = 0; k < polygon.nbNodes; ++k)
                pair[k].u += round;
        }
        for (int k = 0; k < polygon.nbNodes; ++k)
            VN_txtApplyTransform(texture, &pair[k]);
        // The limits in mendSeam apply to transformed coordinates, hence the place after the loop.
        if (isTorn && !isMirrored)
            mendSeam(texture, pair, polygon.nbNodes);
        pair += polygon.nbNodes;
    }
    return &pairs->u;
}

// Sets the coordinates of all corners of polygons with that material (-1: all polygons), in all shapes, to
// place(index of the corner in the mesh).
template <class Place>
static void placeCorners(__VN_Model *model, VN_Mesh *mesh, int material, Place place)
{
    // Corners of other materials are counted too, so the number matches the index in the array of
    // VN_meshGetUVTextureProjection. If a triangle of another material comes first, the next
    // polygon starts at 3.
    size_t number = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k, ++number)
            if (material == -1 || polygon.material == material) {
                const __VN_Tcoord pair = place(number);
                polygon.nodes[k].u = pair.u;
                polygon.nodes[k].v = pair.v;
            }
    }
    vn_meshChangedExceptNormals(mesh);
    VN_meshUpdateDefinitions(model, mesh, VN_CORNER_TEXTURE);
}

// Visits the sons that show the father's materials, up to the first son with materials of its own
template <class Visit>
static void forBareSons(const __VN_Model *model, Visit visit)
{
    for (__VN_Model *son = model->son; son && son->nbMtrl == 0; son = son->brother)
        visit(son);
}

// The material only limits which corners are written; pairs are computed for the whole mesh. A
// model that yields no projection also ends the recursion, so its sons aren't reached.
void VN_meshProjection2Uv(__VN_Model *model, __VN_LclMap *texture, int recursive, int material)
{
    VN_Mesh *mesh = firstShape(model);
    // The pairs come from the definition but are written to the first shape, so both need the same
    // corners in the same order.
    float *values = mesh ? VN_meshGetUVTextureProjection(model, texture, /*ofWorkingCopy=*/1) : nullptr;
    if (!values)
        return;

    placeCorners(model, mesh, material, [&](size_t i) {
        return __VN_Tcoord{values[2 * i], values[2 * i + 1]};
    });
    free(values);
    if (recursive)
        forBareSons(model, [&](__VN_Model *son) {
            VN_meshProjection2Uv(son, texture, /*recursive=*/1, /*material=*/-1);
        });
}

// Stores the bare projection, without VN_txtApplyTransform, shifted by whole rounds at most and
// with v turned over. It marks the mesh as changed but leaves the definitions of a model to the
// caller, as in vn_modelTakeProjection.
void vn_meshTakeProjection(VN_Mesh *mesh, __VN_Model *source, __VN_LclMap *texture, int material,
                           const float (*into)[4])
{
    VN_Bound bound;
    VN_Vector size, centre;
    texture->boundKey = -1;
    VN_txtProjectionInfo(source, texture, &bound, &size, &centre);
    centre = vn_txtTranslatedCentre(texture, centre);

    // Without a matrix, a source mesh supplies the undeformed positions under the vertex numbers
    // of the target, so both must number their vertices alike. Otherwise the target's own
    // positions are used.
    const auto *rest = source->type == VN_MODELTYPE_MESH && !into
                           ? static_cast<const VN_Mesh *>(vn_restGeometry(source))
                           : mesh;
    const bool isRound = texture->method == VN_T2D_CYLINDRICAL || texture->method == VN_T2D_SPHERICAL;
    const vn_Unrolled picture = vn_unrolled(texture);
    std::vector<__VN_Tcoord> pairs;
    for (VN_Polygon &polygon : std::span(mesh->polygons, size_t(mesh->nbPolygons))) {
        if (material != -1 && polygon.material != material)
            continue;
        pairs.clear();
        for (const VN_Node &corner : std::span(polygon.nodes, size_t(polygon.nbNodes)))
            if (vn_meshHasVertex(rest, corner.vertex)) {
                VN_Vector point = rest->vertices[corner.vertex].position;
                if (into)
                    VN_vectorMultiplyMatrix(&point, into, &point, 1);
                VN_mapTcoordCompute(texture, point, &pairs.emplace_back(), &bound, &size, &centre);
            }
        if (pairs.empty())
            continue;
        // The ends are joined first, since roundOf judges a polygon by the span from its least to
        // its greatest u.
        vn_txtJoinEnds(*texture, pairs);
        const float round = isRound ? roundOf(picture, pairs.data(), pairs.data() + pairs.size()) : 0;
        auto pair = pairs.begin();
        // The same test in the same order as above keeps the pairs in step with the corners. A
        // corner that fails it keeps its old coordinates.
        for (VN_Node &corner : std::span(polygon.nodes, size_t(polygon.nbNodes)))
            if (vn_meshHasVertex(rest, corner.vertex)) {
                corner.u = pair->u + round;
                corner.v = 1 - pair++->v;
            }
    }
    vn_meshChangedExceptNormals(mesh);
}

void vn_modelTakeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *texture, int material)
{
    VN_Mesh *mesh = firstShape(model);
    if (!mesh)
        return;
    vn_meshTakeProjection(mesh, source, texture, material);
    VN_meshUpdateDefinitions(model, mesh, VN_CORNER_TEXTURE);
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
}

// Follows the same path through the sons as VN_meshProjection2Uv: the material limits only the
// first model, and sons are reset on all polygons.
void VN_meshInitializeUv(__VN_Model *model, int recursive, int material)
{
    VN_Mesh *mesh = firstShape(model);
    if (!mesh)
        return;

    placeCorners(model, mesh, material, [](size_t) { return __VN_Tcoord{0, 0}; });
    if (recursive)
        forBareSons(model,
                    [&](__VN_Model *son) { VN_meshInitializeUv(son, /*recursive=*/1, /*material=*/-1); });
}

// Finds the rectangle around the projected corners of the current material, before
// VN_txtApplyTransform. Without a mesh or with the UV method the four outputs stay as they were,
// so the caller must set them beforehand.
void vn_getMaterialZone(__VN_Model *model, __VN_LclMap *texture, float *uMin, float *vMin, float *uMax,
                        float *vMax)
{
    if (!firstShape(model) || texture->method == VN_T2D_UV)
        return;

    VN_Bound bound;
    VN_Vector size, centre;
    texture->boundKey = -1;
    VN_txtProjectionInfo(model, texture, &bound, &size, &centre);

    bool isAnyCovered = false;
    __VN_Tcoord low = {FLT_MAX, FLT_MAX}, high = {-FLT_MAX, -FLT_MAX};
    const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; mesh->polygons[i].material == model->curMtrl && k < mesh->polygons[i].nbNodes; ++k) {
            const int vertex = mesh->polygons[i].nodes[k].vertex;
            if (!vn_meshHasVertex(mesh, vertex))
                continue;
            __VN_Tcoord pair = {};
            VN_mapTcoordCompute(texture, mesh->vertices[vertex].position, &pair, &bound, &size, &centre);
            // Each side is found on its own: corners (0.2, 0.4) and (0.6, 0.1) give low (0.2, 0.1)
            // and high (0.6, 0.4).
            low = {std::min(low.u, pair.u), std::min(low.v, pair.v)};
            high = {std::max(high.u, pair.u), std::max(high.v, pair.v)};
            isAnyCovered = true;
        }
    if (!isAnyCovered)
        high = {FLT_MIN, FLT_MIN}; // below `low`, which means that nothing is covered
    *uMin = low.u;
    *vMin = low.v;
    *uMax = high.u;
    *vMax = high.v;
}
