// Rays through a box tree.

#include "core/render/box_tree.h"

#include <math.h>

#include "core/render/box_tree_record.h"
#include "core/render/ray.h"
#include "core/render/rendertri.h"

namespace
{

// What a query is after
enum class Seek { TRACED, OBSTACLE, NEXT_OBSTACLE };

struct VectorLanes {
    VN_Floats x, y, z;
};

VN_LANES_INLINE void spread(const VN_Vector &v, VectorLanes &lanes)
{
    vn_spread(v.x, lanes.x);
    vn_spread(v.y, lanes.y);
    vn_spread(v.z, lanes.z);
}

// Finite for a direction of 0 too: what is infinite gives no number times 0, when the origin lies on a box's face.
VN_LANES_INLINE float inverse(float direction)
{
    return 1 / (fabsf(direction) < 1e-20f ? copysignf(1e-20f, direction) : direction);
}

struct Hits {
    VN_Floats t, weights[3];
    unsigned lanes; // one bit each
};

// As VN_Intersect, step by step, so that both agree to the last digit.
VN_LANES_INLINE void meet(const vn_TriangleBlock &block, const VectorLanes &origin,
                          const VectorLanes &direction, float tmin, float tmax, Hits &hits)
{
    // The plane holds the points p with normal * p = d, and t solves that for origin + t *
    // direction. Where the ray runs along the plane, t is of no use, and the test of approach
    // below drops the lane.
    const VN_Floats &nx = block.normal[0], &ny = block.normal[1], &nz = block.normal[2];
    const VN_Floats approach = direction.x * nx + direction.y * ny + direction.z * nz;
    const VN_Floats t = (block.d - (origin.x * nx + origin.y * ny + origin.z * nz)) / approach;

    const VN_Ints which = block.kind & vn_blockDirection;
    const VN_Ints acrossX = which == 1, acrossY = which == 2;
    const VN_Floats px = origin.x + t * direction.x, py = origin.y + t * direction.y,
                    pz = origin.z + t * direction.z;
    // Drops the axis given by kind and keeps the other two in cyclic order: y, z for 1, z, x for
    // 2, otherwise x, y. Builder::fill stores u and v by the same rule, so the two must change
    // together.
    const VN_Floats u = acrossX ? py : acrossY ? pz : px, v = acrossX ? pz : acrossY ? px : py;
    const VN_Floats size = acrossX ? nx : acrossY ? ny : nz;

    // Weights run from 0 to the normal's part, which may be negative.
    const VN_Ints sign = (VN_Ints)size & INT32_MIN;
    // Flips the sign bit where size is negative, so that one test serves both windings: a weight
    // of -0.5 with a size of -2 becomes 0.5 between 0 and 2.
    const VN_Floats limit = (VN_Floats)((VN_Ints)size ^ sign);
    VN_Ints inside = (approach <= -1e-8f) | (approach >= 1e-8f);
    // A hit at tmin counts, one at tmax does not.
    inside &= (t >= tmin) & (t < tmax);
    for (int i = 0; i < 3; ++i) {
        const int next = i == 2 ? 0 : i + 1;
        const VN_Floats eu = block.u[next] - block.u[i], ev = block.v[next] - block.v[i];
        // Blocks store the vertices in the order 1, 2, 0, so edge i lies opposite vertex i, and
        // weight i belongs to that vertex.
        hits.weights[i] = eu * (v - block.v[i]) - (u - block.u[i]) * ev;
        const VN_Floats weight = (VN_Floats)((VN_Ints)hits.weights[i] ^ sign);
        inside &= (weight >= 0.0f) & (weight <= limit);
    }

    hits.t = t;
    hits.lanes = vn_laneBits(inside);
}

// Goes on with the nearest child and leaves the others waiting, the farthest at the bottom. A ray meets few of the
// eight, so that they are put in order one by one.
struct Waiting {
    float t;
    int32_t node;
};

// Walks down from the root; numbers from 0 up are nodes, negative ones are ~block. TRACED and
// NEXT_OBSTACLE draw farthest in with each nearer hit and set ray.t at the end, only if something
// was found. OBSTACLE keeps the distance, leaves the ray as it is and returns at the first opaque
// triangle.
template <Seek seek>
VN_LANES_INLINE int follow(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    const VN_Vector &d = ray.direction;
    VectorLanes origin, direction, inverses;
    spread(ray.origin, origin);
    spread(d, direction);
    spread({inverse(d.x), inverse(d.y), inverse(d.z)}, inverses);

    // Which of a node's bounds the ray meets first and last, in each direction
    const size_t x0 = d.x < 0, x1 = 1 - x0, y0 = 2 + (d.y < 0), y1 = 5 - y0, z0 = 4 + (d.z < 0), z1 = 9 - z0;

    // The face of a flat box is near and far at once, and each is rounded.
    const float slack = 1.0000005f;

    float farthest = ray.t;
    int found = 0;
    // A node leaves at most seven children waiting while the eighth is followed, so this is enough
    // as long as no path has more than vn_boxTreeDepth nodes.
    Waiting waiting[vn_boxTreeDepth * 7 + 1];
    int nbWaiting = 0;
    int32_t at = boxes.root;
    for (;;) {
        if (at >= 0) {
            const vn_BoxNode &node = boxes.nodes[at];
            const VN_Floats *bounds = node.bounds;
            // Bounds alternate between low and high for x, y and z. For a negative d.y, y0 is 3
            // and y1 is 2, so that the ray enters through the high face.
            const VN_Floats inX = (bounds[x0] - origin.x) * inverses.x,
                            inY = (bounds[y0] - origin.y) * inverses.y,
                            inZ = (bounds[z0] - origin.z) * inverses.z,
                            outX = (bounds[x1] - origin.x) * inverses.x,
                            outY = (bounds[y1] - origin.y) * inverses.y,
                            outZ = (bounds[z1] - origin.z) * inverses.z;
            VN_Floats in = inX > inY ? inX : inY, out = outX < outY ? outX : outY;
            in = in > inZ ? in : inZ;
            out = out < outZ ? out : outZ;
            in = in > tmin ? in : tmin;
            out = out < farthest ? out : farthest;

            // Lanes without a child hold a box from infinity to -infinity, which gives in =
            // infinity and is never met. Their child number is thus never followed.
            unsigned met = vn_laneBits(in <= out * slack);
            if (met) {
                const int first = __builtin_ctz(met);
                at = node.child[first];
                float nearest = in[first];
                while (met &= met - 1) {
                    const int next = __builtin_ctz(met);
                    Waiting other = {in[next], node.child[next]};
                    // Children entered at 5, 3 and 4 go on with 3 and leave 5, then 4, waiting. An
                    // early near hit lets more boxes be skipped. For OBSTACLE any opaque triangle
                    // will do, so the order is left alone.
                    if (seek != Seek::OBSTACLE && other.t < nearest) {
                        const Waiting former = {nearest, at};
                        nearest = other.t;
                        at = other.node;
                        other = former;
                    }
                    waiting[nbWaiting++] = other;
                }
                continue;
            }
        } else {
            const vn_TriangleBlock &block = boxes.blocks[~at];
            Hits hits;
            meet(block, origin, direction, tmin, farthest, hits);
            for (unsigned lanes = hits.lanes; lanes; lanes &= lanes - 1) {
                const int i = __builtin_ctz(lanes);
                tn *triangle = boxes.triangle(block.triangle[i]);
                if (triangle == from)
                    continue;
                if constexpr (seek == Seek::OBSTACLE) {
                    // A see-through triangle does not end the search, because an opaque one may
                    // still follow.
                    if (!(block.kind[i] & vn_blockSeeThrough))
                        return VN_OPAQUE;
                    found = VN_SEE_THROUGH;
                } else {
                    // Tests the distance again, because farthest shrinks within this loop: with
                    // hits at 4 and 5, both nearer than the old limit, the 5 must not replace the
                    // 4.
                    if (hits.t[i] >= farthest || (seek == Seek::TRACED && block.kind[i] & vn_blockHidden))
                        continue;
                    farthest = hits.t[i];
                    ray.triangle = triangle;
                    for (int k = 0; k < 3; ++k)
                        ray.weights[k] = hits.weights[k][i];
                    found = 1;
                }
            }
        }

        // Takes back the last child set aside, but drops those whose boxes begin behind the
        // nearest hit found since.
        do {
            if (nbWaiting == 0) {
                if (seek != Seek::OBSTACLE && found)
                    ray.t = farthest;
                return found;
            }
            --nbWaiting;
        } while (waiting[nbWaiting].t > farthest);
        at = waiting[nbWaiting].node;
    }
}

VN_EIGHT_LANES int traced(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<Seek::TRACED>(boxes, ray, from, tmin);
}

VN_EIGHT_LANES int obstacle(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<Seek::OBSTACLE>(boxes, ray, from, tmin);
}

VN_EIGHT_LANES int nextObstacle(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<Seek::NEXT_OBSTACLE>(boxes, ray, from, tmin);
}

} // namespace

// Needs a tree: vn_boxTreeBuild returns null if there is nothing to file, and that must be caught
// before this call.
int vn_boxTreeTrace(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin)
{
    return traced(*boxes, *ray, from, tmin);
}

vn_Obstacle vn_boxTreeObstacle(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin)
{
    return vn_Obstacle(obstacle(*boxes, const_cast<VN_Ray &>(*ray), from, tmin)); // writes nothing
}

// Unlike vn_boxTreeTrace, this also finds triangles that are marked as hidden from rays.
int vn_boxTreeNextObstacle(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin)
{
    return nextObstacle(*boxes, *ray, from, tmin);
}
