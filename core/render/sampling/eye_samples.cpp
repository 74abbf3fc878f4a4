/*
 * Finds which triangles a group of eye rays hits, and computes the colours of these samples.
 * vn_EyeSamples must be called in order: begin, then aim or aimRow, then intersect for the
 * triangles, then finish, and only then colour or models. Each sample keeps its nearest opaque hit
 * in arrays that are handled eight at a time, while hits of layered triangles go to one common
 * list that finish sorts by sample. Colouring sends samples with a plain opaque surface straight
 * to the bundle `surfaces`, and gathers, orders and blends the surfaces of the others from far to
 * near. VN_Sample does the same work for one ray and a linked list of spans.
 */
#include "core/render/sampling/eye_samples.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <new>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray.h"
#include "core/render/ray/clip.h"
#include "core/render/ray/coinciding_surfaces.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/sampling.h"
#include "core/render/shading/shading.h"
#include "core/system/vector_operators.h"

constexpr int mostSurfaces = 100; // largest number of surfaces behind each other

// Whether two triangles are hit where they join: a ray through their common line hits both, but they are one surface.
// The keys are 1 / distance; `near` is the nearer triangle.
static bool areJoined(const tn &near, float nearKey, const tn &far, float farKey)
{
    // The tolerance is relative to the nearer key: at a distance of 10 the key is 0.1, and the
    // keys may differ by 0.000001.
    if (fabsf(nearKey - farKey) > 1e-5f * nearKey)
        return false;
    // One common corner is enough. Corners are also compared by position, since neighbouring
    // triangles may have vertices of their own at the same place.
    for (const VN_RVertex *a : near.vertex)
        for (const VN_RVertex *b : far.vertex)
            if (a == b || length(a->camPosition - b->camPosition) == 0)
                return true;
    return false;
}

// If the smaller of two keys is above this part of the larger one, the surfaces may coincide.
constexpr float leastKeyRatio = 1 - vn_closeBy;

// Whether `one` covers `other` for a ray that hits both at about the same distance. Parts of a cut triangle count as
// the whole one
static bool isOver(const tn &one, const tn &other, const VN_Vector &direction, bool isNearer)
{
    // Tests the whole triangles, but the caller's distances decide if they don't coincide.
    const tn &unclipped = vn_unclipped(one), &otherWhole = vn_unclipped(other);
    return vn_coincide(unclipped, otherWhole, {}, direction) ? vn_liesOver(unclipped, otherWhole, direction)
                                                             : isNearer;
}

// ---- Many samples at once

void vn_EyeSamples::begin(int count, const std::vector<tn *> &surfaces)
{
    // Only the pointer is kept, so the caller's vector must neither move nor change until the
    // samples are coloured. Triangle numbers are indices in it.
    triangles = surfaces.data();
    const int padded = count + 8; // eight lanes may begin at the last sample
    for (std::vector<float> *numbers :
         {&direction[0], &direction[1], &direction[2], &weights[0], &weights[1], &weights[2]})
        numbers->resize(padded);
    // Key 0 stands for an infinite distance, so that every hit with a positive key is nearer.
    // Together with -1 in `nearest` it means that nothing opaque was hit.
    key.assign(padded, 0);
    nearest.assign(padded, -1);
    // An empty `isLayered` means that no sample has layers. It gets its size in finish, so readers
    // must test whether it is empty before they index it.
    layers.clear();
    isLayered.clear();
}

// Sets the direction of one sample. Unlike aimRow, it takes grid coordinates as they are, which
// may lie between grid points, and doesn't apply the step and offset of the moment.
void vn_EyeSamples::aim(int sample, float column, float row)
{
    const VN_FrameState &frame = VN_database;
    const VN_Vector d = {frame.gridOrigin.x + column * frame.gridStep[0],
                         frame.gridOrigin.y + row * frame.gridStep[1], frame.gridOrigin.z};
    // Directions have length 1, so that 1 / key is the distance along the ray.
    const float size = sqrtf(dot(d, d));
    direction[0][sample] = d.x / size;
    direction[1][sample] = d.y / size;
    direction[2][sample] = d.z / size;
}

// Copies eight items from any index, without a need for alignment. The padding from begin keeps
// this inside the vector: with 10 samples there are 18 items, and lanes from sample 9 end at 16.
template <class Lanes, class Item>
VN_LANES_INLINE void load(const std::vector<Item> &items, int first, Lanes &lanes)
{
    memcpy(&lanes, items.data() + first, sizeof lanes);
}

template <class Lanes, class Item>
VN_LANES_INLINE void store(const Lanes &lanes, std::vector<Item> &items, int first)
{
    memcpy(items.data() + first, &lanes, sizeof lanes);
}

// The lane numbers. Added to the first column they give eight columns, and compared with the
// number of samples left they give a mask of the lanes in use.
constexpr VN_Ints ascending = {0, 1, 2, 3, 4, 5, 6, 7};

VN_EIGHT_LANES void vn_EyeSamples::aimRow(int first, int count, int column, int row)
{
    const VN_FrameState &frame = VN_database;
    const vn_Moment &moment = frame.moment; // its samples have the same directions as in the whole grid
    const float y = frame.gridOrigin.y + float(row * moment.step + moment.row) * frame.gridStep[1],
                z = frame.gridOrigin.z;
    // The last lanes may go beyond the row, where the next row overwrites them.
    for (int i = 0; i < count; i += 8) {
        // With a step of 4 and a moment column of 1, columns 0, 1 and 2 of the samples become 1, 5
        // and 9 of the whole grid.
        const VN_Floats columns =
            __builtin_convertvector((column + i + ascending) * moment.step + moment.column, VN_Floats);
        const VN_Floats x = frame.gridOrigin.x + columns * frame.gridStep[0];
        VN_Floats size = x * x + y * y + z * z;
        vn_squareRoots(size);
        store(x / size, direction[0], first + i);
        store(y / size, direction[1], first + i);
        store(z / size, direction[2], first + i);
    }
}

VN_LANES_INLINE void vn_EyeSamples::readEight(int first, Eight &eight) const
{
    load(key, first, eight.key);
    load(nearest, first, eight.nearest);
#pragma GCC unroll 3 // else they are stored in memory
    for (int k = 0; k < 3; ++k) {
        load(direction[k], first, eight.rays.direction[k]);
        load(weights[k], first, eight.weights[k]);
    }
}

// The directions aren't written back, since intersecting doesn't change them.
VN_LANES_INLINE void vn_EyeSamples::writeEight(int first, const Eight &eight)
{
    store(eight.key, key, first);
    store(eight.nearest, nearest, first);
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k)
        store(eight.weights[k], weights[k], first);
}

// Keeps the better of the old and the new hit in each lane that `which` selects. Keys that differ
// clearly are decided by distance for all lanes at once; only those that are close together take
// the slow way through isOver, one by one.
VN_LANES_INLINE void vn_EyeSamples::Eight::intersect(const vn_EyeTriangle &triangle, int32_t number,
                                                     const VN_Ints &which, tn *const *triangles)
{
    VN_Floats newKey, newWeights[3];
    VN_Ints hit;
    triangle.intersect(rays, newKey, newWeights, hit);
    // Hits slightly behind the old one stay in for now, since a coinciding surface may cover the
    // old one although rounding puts it farther away. With a ratio of 0.99 and an old key of 0.5,
    // new keys from 0.495 on remain.
    hit &= (newKey >= key * leastKeyRatio) & which;
    const VN_Ints isNearer = newKey >= key;
    // Here the new key isn't clearly nearer either, so isOver decides. In a lane without a hit the
    // old key is 0, so a positive new key doesn't get here, and `nearest` isn't used as an index
    // while it is -1. Each round clears the lowest bit: 1010 gives lane 1, then lane 3.
    for (unsigned lanes = vn_laneBits(hit & (newKey * leastKeyRatio <= key)); lanes; lanes &= lanes - 1) {
        const int i = __builtin_ctz(lanes);
        const VN_Vector direction = {rays.direction[0][i], rays.direction[1][i], rays.direction[2][i]};
        hit[i] = isOver(*triangle.triangle, *triangles[nearest[i]], direction, isNearer[i]) ? -1 : 0;
    }
    // Key, number and weights must change under the same mask, or they would describe different
    // triangles.
    key = hit ? newKey : key;
    nearest = hit ? number : nearest;
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k)
        weights[k] = hit ? newWeights[k] : weights[k];
}

VN_EIGHT_LANES void vn_EyeSamples::intersectOpaque(const vn_EyeTriangle &triangle, int32_t number,
                                                   const vn_SampleTile &tile)
{
    for (int row = 0; row < tile.height; ++row)
        for (int i = 0; i < tile.width; i += 8) {
            const int first = tile.first + row * tile.rowStep + i;
            Eight eight;
            readEight(first, eight);
            // The mask shuts out lanes beyond the row. In a tile of width 10, the second step has
            // i = 8 and uses lanes 0 and 1; the other six are written back as they were.
            eight.intersect(triangle, number, ascending < tile.width - i, triangles);
            writeEight(first, eight);
        }
}

// Takes all triangles for eight samples before it goes on to the next eight, so the samples are
// loaded and stored once, not once for each triangle.
VN_EIGHT_LANES void vn_EyeSamples::intersectOpaque(const vn_EyeTriangle *prepared, const int32_t *which,
                                                   int32_t count, int first, int last)
{
    for (int i = first; i <= last; i += 8) {
        Eight eight;
        readEight(i, eight);
        const VN_Ints wanted = ascending <= last - i;
        for (const int32_t *number = which; number < which + count; ++number)
            if (const vn_EyeTriangle &triangle = prepared[*number]; !triangle.isLayered)
                eight.intersect(triangle, *number, wanted, triangles);
        writeEight(i, eight);
    }
}

// `layers` must have room for one layer for each sample, since it must not be reallocated here.
VN_EIGHT_LANES void vn_EyeSamples::intersectLayer(const vn_EyeTriangle &triangle, int32_t number, int first,
                                                  int last)
{
    for (int i = first; i <= last; i += 8) {
        Eight eight;
        readEight(i, eight);
        VN_Floats newKey, weight[3];
        VN_Ints hit;
        triangle.intersect(eight.rays, newKey, weight, hit);
        // Drops layers clearly behind the opaque hit known so far. A nearer opaque triangle may
        // still follow, so gather tests the layers again.
        hit &= (newKey >= eight.key * leastKeyRatio) & (ascending <= last - i);
        for (unsigned bits = vn_laneBits(hit); bits; bits &= bits - 1) {
            const int lane = __builtin_ctz(bits);
            layers.push_back(
                {i + lane, {newKey[lane], {weight[0][lane], weight[1][lane], weight[2][lane]}, number}});
        }
    }
}

// Opaque triangles compete for the one nearest hit of a sample, while each hit of a layered one is
// added to the list.
void vn_EyeSamples::intersect(const vn_EyeTriangle &triangle, int32_t number, const vn_SampleTile &tile)
{
    if (!triangle.isLayered)
        return intersectOpaque(triangle, number, tile);
    for (int row = 0; row < tile.height; ++row) {
        const int first = tile.first + row * tile.rowStep;
        // Room is made for each row, as one triangle adds at most one layer to a sample.
        vn_makeRoom(layers, size_t(tile.width));
        intersectLayer(triangle, number, first, first + tile.width - 1);
    }
}

void vn_EyeSamples::intersect(const vn_EyeTriangle *triangles, const int32_t *which, int32_t count, int first,
                              int last)
{
    // Opaque triangles go first, so that their keys already keep out the layers behind them.
    intersectOpaque(triangles, which, count, first, last);
    for (int32_t i = 0; i < count; ++i)
        if (triangles[which[i]].isLayered) {
            vn_makeRoom(layers, size_t(last - first + 1));
            intersectLayer(triangles[which[i]], which[i], first, last);
        }
}

// Call it after the last triangle: gather searches the list by sample and needs this order.
void vn_EyeSamples::finish()
{
    std::sort(layers.begin(), layers.end(), [](const Layer &a, const Layer &b) {
        // Compares exact keys, since a comparison with a tolerance isn't transitive, as sorting
        // requires. gather puts coinciding surfaces in order afterwards. Equal keys are ordered by
        // triangle number, which makes the result independent of the order in which hits were
        // added.
        if (a.sample != b.sample)
            return a.sample < b.sample;
        return a.hit.key != b.hit.key ? a.hit.key > b.hit.key : a.hit.triangle > b.hit.triangle;
    });
    if (!layers.empty())
        isLayered.resize(nearest.size());
    for (const Layer &layer : layers)
        isLayered[layer.sample] = true;
}

// ---- One sample

bool vn_EyeSamples::isBefore(const Hit &hit, const Hit &other, int sample) const
{
    const bool isNearer = hit.key > other.key;
    // With a ratio of 0.99, keys 0.5 and 0.4 are decided by distance, as 0.4 is less than 0.495.
    // Keys 0.5 and 0.498 leave it to isOver.
    if (hit.key < other.key * leastKeyRatio || other.key < hit.key * leastKeyRatio)
        return isNearer;
    return isOver(*triangles[hit.triangle], *triangles[other.triangle], directionOf(sample), isNearer);
}

// Whether two triangles that a ray hits on their edges lie on different sides of the edge
static bool areSideBySide(const tn &one, const float (&weights)[3], const tn &other, const float (&others)[3])
{
    // A weight of exactly 0 means that the hit lies on the edge opposite that corner. If either
    // triangle has no such weight, the hit isn't on an edge of both.
    const float *const edge = std::find(weights, weights + 3, 0);
    const float *const otherEdge = std::find(others, others + 3, 0);
    if (edge == weights + 3 || otherEdge == others + 3)
        return false;
    const auto corner = [](const tn &triangle, ptrdiff_t i) { return triangle.vertex[i % 3]->camPosition; };
    const ptrdiff_t i = edge - weights;
    // The eye is the origin, so this is the normal of the plane through the eye and the edge. For
    // the edge from (0, 0, -1) to (0, 1, -1) it is (1, 0, 0); third corners at x = 1 and x = -1
    // give a product below 0, so they lie on different sides.
    const VN_Vector plane = cross(corner(one, i + 1), corner(one, i + 2));
    return dot(plane, corner(one, i)) * dot(plane, corner(other, otherEdge - others)) < 0;
}

// Whether a hit belongs to a surface that was gathered already. Surfaces with common corners may also lie over each
// other, like a drink in its glass
bool vn_EyeSamples::isJoined(const Hit &hit) const
{
    const tn &triangle = *triangles[hit.triangle];
    // Goes back from the farthest hit gathered, whose key is closest to the new one, and stops at
    // the first that is clearly nearer.
    for (size_t i = hits.size(); i-- > 0 && hit.key >= hits[i].key * leastKeyRatio;) {
        const tn &other = *triangles[hits[i].triangle];
        if (areJoined(other, hits[i].key, triangle, hit.key) &&
            (vn_areOneSurface(other, triangle) ||
             areSideBySide(other, hits[i].weights, triangle, hit.weights)))
            return true;
    }
    return false;
}

// Gathers the visible surfaces of a sample, from near to far. Triangles that are joined where the ray hits them count
// once, and so do two spans of one triangle.
void vn_EyeSamples::gather(int sample)
{
    // The opaque hit limits the layers: only those before it are gathered, and it is added last,
    // as the farthest surface.
    const int32_t last = nearest[sample];
    const Hit opaque = last >= 0 ? opaqueHit(sample) : Hit();
    hits.clear();
    if (!layers.empty()) {
        auto layer = std::lower_bound(layers.begin(), layers.end(), sample,
                                      [](const Layer &layer, int number) { return layer.sample < number; });
        for (; layer != layers.end() && layer->sample == sample && hits.size() < mostSurfaces; ++layer)
            if ((last < 0 || isBefore(layer->hit, opaque, sample)) && !isJoined(layer->hit)) {
                hits.push_back(layer->hit);
                // The list is sorted by key alone, so a layer that covers a coinciding one may
                // come after it. It moves forward until the hit before it is really in front.
                for (size_t i = hits.size() - 1; i > 0 && isBefore(hits[i], hits[i - 1], sample); --i)
                    std::swap(hits[i], hits[i - 1]);
            }
    }
    if (last >= 0 && hits.size() < mostSurfaces)
        hits.push_back(opaque);
}

// Computes the largest part of the sample that each hit can contribute, and leaves out hits that don't matter. Depth of
// field needs all of them.
void vn_EyeSamples::measureShares()
{
    // `shares` may end up shorter than `hits`, and only the hits that have a share are shaded. Two
    // layers with a least opacity of 0.5 before an opaque surface give the shares 1, 0.5 and 0.25.
    const bool isSharp = VN_database.camera.dofType == VN_DOF_NONE;
    shares.clear();
    float share = 1;
    for (const Hit &hit : hits) {
        if (isSharp && share < vn_leastShare)
            break;
        shares.push_back(share);
        // The surface that bends the ray keeps its share, but the hits behind it lie on the
        // straight ray, which no longer counts.
        if (isSharp && vn_bendsEyeRays(*triangles[hit.triangle]))
            break;
        share *= 1 - vn_leastOpacity(*triangles[hit.triangle]);
    }
}

// The hit must be a real one, as its key is a divisor. The weights are copied before
// vn_unclippedHit gets them together with the cut triangle.
VN_Ray vn_EyeSamples::rayTo(const Hit &hit, int sample) const
{
    VN_Ray ray = {};
    ray.direction = directionOf(sample);
    ray.t = 1 / hit.key;
    std::copy_n(hit.weights, 3, ray.weights);
    ray.triangle = vn_unclippedHit(triangles[hit.triangle], ray.weights);
    ray.depth = 1;
    return ray;
}

// Has a meaning only if `nearest` isn't -1 for this sample.
vn_EyeSamples::Hit vn_EyeSamples::opaqueHit(int sample) const
{
    return {key[sample], {weights[0][sample], weights[1][sample], weights[2][sample]}, nearest[sample]};
}

// Needs `hits` and `shares` of this sample. The opaque hit uses the ray that colourOthers has
// traced in advance, if there is one; others get a new ray.
VN_RGBAZO vn_EyeSamples::shade(size_t number, int sample, const VN_RGBAZO &behind) const
{
    const bool isTraced = tracedRay && hits[number].triangle == nearest[sample];
    VN_Ray ray = isTraced ? *tracedRay : rayTo(hits[number], sample);
    ray.depth = int32_t(number + 1);
    ray.share = shares[number];
    // Surfaces behind a refractive one aren't gathered, so there may be some.
    ray.isCrowded = ray.triangle->renderFlags & VN_RENDER_REFRACTIVE ||
                    (number + 1 < hits.size() && hits[number + 1].key >= hits[number].key * leastKeyRatio);
    return VN_shade(&ray, behind, VN_EYE_RAY);
}

// ---- The whole colour

bool vn_EyeSamples::hasLook(const Hit &hit) const
{
    return vn_SurfaceBundle::hasLook(*triangles[hit.triangle]);
}

// Blends all visible surfaces of a sample, from far to near
VN_RGBAZO vn_EyeSamples::colourLayers(int sample, const vn_SurfaceLook *itsLooks)
{
    VN_RGBAZO colour = vn_background();
    if (shares.size() < hits.size())
        colour.a = 1; // nothing is visible through so many surfaces
    // Each surface is laid over the colour of everything behind it, so the order matters.
    // `itsLooks` has one place for each share, even where a hit has no look and is shaded here.
    for (size_t i = shares.size(); i-- > 0;) {
        const VN_RGBAZO behind = colour;
        colour = hasLook(hits[i]) ? itsLooks[i].over(behind, vn_largerBlur(itsLooks[i].z, behind))
                                  : shade(i, sample, behind);
    }
    return colour;
}

// Gathers the visible surfaces of these samples, and computes the colours of those that don't depend on what is behind
// them
void vn_EyeSamples::lookAtLayers(const int *samples, int count)
{
    size_t nbLooks = 0;
    for (int i = 0; i < count; ++i) {
        gather(samples[i]);
        measureShares();
        // Swapping keeps the results for colourOthers without copying, and leaves the memory of
        // older vectors for the next gather.
        std::swap(hits, sights[i].hits);
        std::swap(shares, sights[i].shares);
        nbLooks += sights[i].shares.size();
    }
    // Gets its full size before pointers to its items are handed out, since growing later could
    // move them.
    looks.resize(nbLooks);

    vn_SurfaceLook *look = looks.data();
    int nbAdded = 0;
    for (int i = 0; i < count; ++i)
        for (size_t k = 0; k < sights[i].shares.size(); ++k, ++look) {
            const Hit &hit = sights[i].hits[k];
            if (!hasLook(hit))
                continue;
            VN_Ray ray = rayTo(hit, samples[i]);
            ray.depth = int32_t(k + 1);
            ray.share = sights[i].shares[k];
            surfaces.add(ray, look);
            // The bundle is emptied whenever vn_mostBundled rays were added; the call after the
            // loop takes the rest.
            if (++nbAdded % vn_mostBundled == 0)
                surfaces.colour();
        }
    surfaces.colour();
}

// Colours samples with transparent surfaces. The rays to lights and mirrors are traced together.
void vn_EyeSamples::colourOthers(const int *samples, int count, VN_RGBAZO *const *colours)
{
    lookAtLayers(samples, count);

    // There is at most one ray for each sample, so `count` must not exceed vn_mostBundled.
    VN_Ray rays[vn_mostBundled];
    int owners[vn_mostBundled], nbRays = 0;
    // Only opaque hits without a look need rays of their own here, and without boxes none are
    // traced.
    for (int i = 0; VN_database.boxes && i < count; ++i)
        if (nearest[samples[i]] >= 0 && !hasLook(opaqueHit(samples[i]))) {
            new (&rays[nbRays]) VN_Ray(rayTo(opaqueHit(samples[i]), samples[i])); // constructed in place
            owners[nbRays++] = i;
        }
    secondaryRays.trace(rays, nbRays);

    int next = 0;
    const vn_SurfaceLook *look = looks.data();
    for (int i = 0; i < count; ++i) {
        // The owners ascend like i, so one index is enough to match them. If samples 0 and 2 own
        // rays, sample 1 gets null and `next` stays at 1.
        tracedRay = next < nbRays && owners[next] == i ? &rays[next++] : nullptr;
        std::swap(hits, sights[i].hits);
        std::swap(shares, sights[i].shares);
        *colours[i] = colourLayers(samples[i], look);
        // Skips the places of this sample, including unused ones, just as lookAtLayers laid them
        // out.
        look += shares.size();
    }
}

bool vn_EyeSamples::isOpaque(int sample) const
{
    return (isLayered.empty() || !isLayered[sample]) && nearest[sample] >= 0 &&
           vn_SurfaceBundle::isOpaque(*triangles[nearest[sample]]);
}

// Adds eight adjacent samples at once if they show the same opaque material, as neighbours mostly do.
VN_EIGHT_LANES bool vn_EyeSamples::addEight(int first, VN_RGBAZO *colours)
{
    VN_Ints numbers;
    load(nearest, first, numbers);
    // One lane without an opaque hit, or with a layer before it, sends all eight back to be
    // handled singly. Nothing has been added by then, so the caller can start again.
    if (vn_laneBits(numbers < 0) ||
        (!isLayered.empty() && std::count(&isLayered[first], &isLayered[first] + 8, 0) < 8))
        return false;

    const tn *shown[8];
    const __VN_Material *material = triangles[nearest[first]]->material;
    bool isOther = false;
    // The flags are combined, so that a single triangle with a special property decides for all
    // eight.
    uint32_t flags = 0;
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        shown[i] = triangles[nearest[first + i]];
        isOther |= shown[i]->material != material;
        flags |= shown[i]->renderFlags;
    }
    if (isOther || !vn_SurfaceBundle::isOpaque(flags, *material))
        return false;

    VN_Vectors directions;
    VN_Floats keys, eightWeights[3];
    load(direction[0], first, directions.x);
    load(direction[1], first, directions.y);
    load(direction[2], first, directions.z);
    load(key, first, keys);
    for (int i = 0; i < 3; ++i)
        load(weights[i], first, eightWeights[i]);
    // Parts of cut triangles are replaced by the whole ones, and their weights must follow lane by
    // lane. Without any cut triangle the loop ends at once.
    for (int i = 0; flags & VN_RENDER_CUT && i < 8; ++i) {
        const int sample = first + i;
        float itsWeights[3] = {weights[0][sample], weights[1][sample], weights[2][sample]};
        shown[i] = vn_unclippedHit(triangles[nearest[sample]], itsWeights);
        for (int k = 0; k < 3; ++k)
            eightWeights[k][i] = itsWeights[k];
    }
    // The division is fine because each lane has a hit by now, so no key is still 0.
    surfaces.add(directions, 1.0f / keys, eightWeights, shown, colours);
    return true;
}

// Samples that are neither plainly opaque nor empty are put aside, and there is room for
// vn_mostBundled of them. `rows` has a pointer to the first colour of each row.
void vn_EyeSamples::colour(const vn_SampleTile &tile, VN_RGBAZO *const *rows)
{
    int others[vn_mostBundled], nbOthers = 0;
    VN_RGBAZO *slots[vn_mostBundled];
    for (int row = 0; row < tile.height; ++row)
        for (int i = 0; i < tile.width; ++i) {
            const int sample = tile.first + row * tile.rowStep + i;
            VN_RGBAZO *colour = rows[row] + i;
            if (i + 8 <= tile.width && addEight(sample, colour)) {
                // With the step of the loop this makes 8. In a row of 10, samples 0 to 7 may go
                // together, while 8 and 9 go singly, since eight no longer fit.
                i += 7;
            } else if (isOpaque(sample)) {
                surfaces.add(rayTo(opaqueHit(sample), sample), colour);
            } else if (nearest[sample] < 0 && (isLayered.empty() || !isLayered[sample])) {
                *colour = vn_background();
            } else {
                others[nbOthers] = sample;
                slots[nbOthers++] = colour;
            }
        }
    // Finishes the opaque samples first, because colourOthers fills the same bundle again.
    surfaces.colour();
    if (nbOthers > 0)
        colourOthers(others, nbOthers, slots);
}

// Lists the element of each visible surface from near to far, so an element may occur repeatedly.
// The next call overwrites the result.
const std::vector<int32_t> &vn_EyeSamples::models(int sample)
{
    gather(sample);
    seen.clear();
    for (const Hit &hit : hits)
        seen.push_back(triangles[hit.triangle]->elemIndex);
    return seen;
}

// ---- A sample by itself

void VN_Sample(slice *candidates, VN_Vector *direction, int reorder, VN_RGBAZO *result, VN_Ray *rays)
{
    if (const float size = length(*direction); size != 0)
        *direction *= 1 / size;

    // Sorts from near to far; of equal ones the later comes first
    slice *nearToFar = nullptr;
    for (slice *span = candidates; span; span = span->nextPixel) {
        const vn_TrianglePlane plane(*span->triangle);
        // The key is 1 / distance to the plane of the triangle. For the normal (0, 0, 1), d = -5
        // and the direction (0, 0, -1) it is 0.2, a distance of 5.
        span->key = 1 / plane.d * dot(*direction, plane.normal);
        slice **link = &nearToFar;
        while (*link && (*link)->key > span->key)
            link = &(*link)->nextDepth;
        span->nextDepth = *link;
        *link = span;
    }
    // Afterwards `nextPixel` leads from each span to the next nearer one and is null at the
    // nearest. The caller's pointer isn't changed, so it may no longer point to the first span.
    if (reorder) {
        slice *farther = nullptr;
        for (slice *span = nearToFar; span; span = span->nextDepth) {
            span->nextPixel = farther;
            farther = span;
        }
    }

    int count = 0;
    // `rays` needs room for mostSurfaces rays. A span that is missed, or joined to the surface
    // before, doesn't raise `count`, so the next span uses the same ray again.
    for (slice *span = nearToFar; span && count < mostSurfaces; span = span->nextDepth) {
        VN_Ray &ray = rays[count];
        ray = {};
        ray.direction = *direction;
        ray.t = 100000;
        ray.depth = count + 1;
        tn *met;
        if (VN_Intersect1(&ray, span, /*tmin=*/0, &met) != VN_EYE_RAY_HITS)
            continue;
        if (count > 0 && areJoined(*rays[count - 1].triangle, 1 / rays[count - 1].t, *met, span->key))
            continue;
        ++count;
        // Nothing shows behind a surface that isn't layered.
        if (!(met->renderFlags & VN_RENDER_LAYERED))
            break;
    }

    *result = vn_background();
    // Shades from the last surface to the first, each over the result so far. If nothing was hit,
    // the background remains.
    while (count-- > 0) {
        rays[count].triangle = vn_unclippedHit(rays[count].triangle, rays[count].weights);
        *result = VN_shade(&rays[count], *result, VN_EYE_RAY);
    }
}
