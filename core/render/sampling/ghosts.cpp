// The ghosts of what moves, as a sample sees them.

#include <math.h>

#include <algorithm>

#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/eye_samples.h"
#include "core/render/shading/shading.h"

// Shading over this adds neither colour nor alpha from behind, so the result is the surface's own
// part, which can be laid over another background later.
static constexpr VN_RGBAZO nothing = {0, 0, 0, 0, vn_noDistance, vn_noDistance};

// Its look over nothing tells all of it.
static bool isPlainGhost(const tn &triangle)
{
    const __VN_Material &material = *triangle.material;
    return material.work.blurFraction < 1 && (triangle.nbMoments || vn_leastOpacity(triangle) > 0) &&
           !(triangle.renderFlags & (VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION)) &&
           material.shadingModel != VN_SHADING_FACE_DIFFUSE;
}

// The own colour was shaded over nothing and is added as it is; only what lies behind is weakened
// by `clear`. Own 0.3, clear 0.5 and behind 0.8 give 0.7. The depths stay those of the ghost.
VN_RGBAZO vn_EyeSamples::GhostLook::over(const VN_RGBAZO &behind) const
{
    const auto sum = [this](float own, float other) { return std::min(own + clear * other, 1.0f); };
    return {sum(colour.r, behind.r),
            sum(colour.g, behind.g),
            sum(colour.b, behind.b),
            colour.a + behind.a * (1 - colour.a),
            colour.z,
            colour.o};
}

// `ghost.hit` is an index into `hits`, `shares` and `ghostLooks` alike, so the look ends up beside
// the hit that it belongs to.
void vn_EyeSamples::shadeGhost(const Ghost &ghost, int sample)
{
    GhostLook &look = ghostLooks[ghost.hit];
    look.colour = shade(ghost.hit, sample, nothing);
    look.isKnown = true;
}

// All between two that are shaded, in the order of their moments. If the one in the middle isn't like both, each half is
// looked at by itself.
void vn_EyeSamples::fillGhosts(const Ghost *first, const Ghost *last, int sample)
{
    // Neighbours have nothing between them, which also ends the recursion. The looks of both ends
    // must be known before the call.
    if (last - first < 2)
        return;

    const auto colourOf = [this](const Ghost *ghost) -> VN_RGBAZO & { return ghostLooks[ghost->hit].colour; };
    // Blends linearly by moment: between moments 2 and 6, a ghost at 3 takes a quarter of the
    // later look. The divisor isn't zero, because shadeGhosts only passes rows whose moments
    // strictly rise. `o` is taken from the earlier ghost without blending.
    const auto between = [&](const Ghost *from, const Ghost *to, const Ghost *at) {
        const float part = (at->moment - from->moment) / (to->moment - from->moment), rest = 1 - part;
        const VN_RGBAZO &a = colourOf(from), &b = colourOf(to);
        return VN_RGBAZO{rest * a.r + part * b.r, rest * a.g + part * b.g, rest * a.b + part * b.b,
                         rest * a.a + part * b.a, rest * a.z + part * b.z, a.o};
    };
    const Ghost *middle = first + (last - first) / 2;
    shadeGhost(*middle, sample);
    const VN_RGBAZO expected = between(first, last, middle), &found = colourOf(middle);
    const float error = std::max({fabsf(found.r - expected.r), fabsf(found.g - expected.g),
                                  fabsf(found.b - expected.b), fabsf(found.a - expected.a)}),
                share = std::max({shares[first->hit], shares[middle->hit], shares[last->hit]});
    // The error counts in proportion to the largest share of the three, so ghosts that hardly
    // contribute to the sample may differ more before their halves are shaded more finely.
    if (error * share >= vn_leastShare / 8) { // many of them add up
        fillGhosts(first, middle, sample);
        return fillGhosts(middle, last, sample);
    }
    // The rest is blended within its own half, so that the shaded middle serves as an end for both
    // sides and isn't overwritten.
    for (const Ghost *ghost = first + 1; ghost < last; ++ghost)
        if (ghost != middle) {
            colourOf(ghost) = ghost < middle ? between(first, middle, ghost) : between(middle, last, ghost);
            ghostLooks[ghost->hit].isKnown = true;
        }
}

// Needs the hits and shares of this sample. It shades some ghosts of each row and blends those
// between them where that is close enough.
void vn_EyeSamples::shadeGhosts(int sample)
{
    ghosts.clear();
    constexpr size_t fewest = 3;
    // Done before the early return, so that no look of the preceding sample remains.
    ghostLooks.assign(shares.size(), {});
    // Blending needs at least one ghost between two shaded ones, so fewer than three would save
    // nothing.
    if (shares.size() < fewest || VN_database.camera.dofType != VN_DOF_NONE)
        return;

    for (size_t i = 0; i < shares.size(); ++i) {
        const tn &triangle = *triangles[hits[i].triangle];
        if (isPlainGhost(triangle)) {
            ghosts.push_back(
                {triangle.material, vn_TrianglePlane(triangle).d > 0, triangle.vertex[0]->moment, i});
            ghostLooks[i].clear = 1 - leastOpacity(hits[i]);
        }
    }
    // Puts ghosts of the same material and side next to each other, by rising moment. The order of
    // the material pointers has no meaning; it only forms the groups.
    std::sort(ghosts.begin(), ghosts.end(), [](const Ghost &a, const Ghost &b) {
        return a.material != b.material ? a.material < b.material
               : a.isBack != b.isBack   ? a.isBack
                                        : a.moment < b.moment;
    });

    constexpr ptrdiff_t step = 8;
    const Ghost *const end = ghosts.data() + ghosts.size();
    for (const Ghost *first = ghosts.data(), *next; first < end; first = next) {
        // Two equal moments would make the divisor in fillGhosts zero.
        bool isRow = true; // a surface that is met several times at one moment makes none
        for (next = first + 1; next < end && next->isLike(*first); ++next)
            isRow &= next->moment > next[-1].moment;
        // The looks of these ghosts are not marked as known here.
        if (!isRow || size_t(next - first) < fewest)
            continue;

        shadeGhost(*first, sample);
        for (const Ghost *from = first, *to; from < next - 1; from = to) {
            // Each stretch begins at the ghost that ended the one before, so that one is shaded
            // once. A row of 20 is shaded at 0, 8, 16 and 19 before the gaps are filled.
            to = from + std::min(step, next - 1 - from);
            shadeGhost(*to, sample);
            fillGhosts(from, to, sample);
        }
    }
}
