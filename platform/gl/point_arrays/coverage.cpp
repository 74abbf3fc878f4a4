/*
 * Remembers which viewport pixels the lines of an unchanging array cover, one bit for each pixel,
 * so that drawing them again is only a matter of filling pixels. isWorthCoverage counts the
 * partial draws of an array and tells when the bits pay off; drawCoverage makes them at first use
 * and paints from them. Both find their entry through knownCoverage, which keeps waiting.coverages
 * in the order of last use. An entry is valid for one state, length, clip matrix and viewport.
 */
#include "platform/gl/point_arrays/parts.h"

#include <algorithm>
#include <cstring>
#include <list>

namespace gl
{

static Coverage makeCoverage(const PointDraw &draw, PendingDraws &waiting)
{
    const Box &view = draw.frame.viewport;
    Coverage made = {draw.state, draw.length, draw.clip, view, {}};
    made.bits.resize(made.rowWords() * static_cast<size_t>(view.height()));

    const auto stride = static_cast<size_t>(draw.to.stride);
    std::vector<uint32_t> &pixels = waiting.covered;
    // The buffer is shared by successive calls and never shrinks. Rows from view.bottom upwards
    // are cleared, as they may hold an earlier array; lower rows aren't read.
    pixels.resize(std::max(pixels.size(), stride * static_cast<size_t>(view.top + 1)));
    std::fill(pixels.begin() + static_cast<ptrdiff_t>(stride) * view.bottom, pixels.end(), 0);
    PointDraw lines = draw;
    lines.colour = 1;
    lines.to.pixels[0] = pixels.data();
    lines.to.buffers = 1;
    lines.to.mask = 1;
    // Covers the whole viewport and not just the present box, so that the bits also serve later
    // draws with other boxes.
    lines.to.box = view;
    drawLarge({&lines}, waiting.placed);

    parallelForRows(view.bottom, view.top, view.width(), [&](int from, int end) {
        for (int y = from; y < end; y++) {
            const uint32_t *row = &pixels[stride * static_cast<size_t>(y) + static_cast<size_t>(view.left)];
            uint64_t *words = &made.bits[made.rowWords() * static_cast<size_t>(y - view.bottom)];
            // The mask and colour of 1 leave 0 or 1 in each pixel, which is shifted to its place:
            // column 70 is bit 6 of word 1. Each row has its own words, so threads share none.
            for (int x = 0; x < view.width(); x++)
                words[x / 64] |= uint64_t{row[x]} << x % 64;
        }
    });
    return made;
}

static Coverage &knownCoverage(const PointDraw &draw, PendingDraws &waiting)
{
    constexpr size_t MOST = 1 << 10;
    std::list<Coverage> &all = waiting.coverages;
    const auto known = std::ranges::find_if(all, [&](const Coverage &each) {
        return each.state == draw.state && each.length == draw.length &&
               isSame(each.viewport, draw.frame.viewport) &&
               std::memcmp(&each.clip, &draw.clip, sizeof each.clip) == 0;
    });
    if (known != all.end())
        all.splice(all.begin(), all, known);
    else
        all.push_front({draw.state, draw.length, draw.clip, draw.frame.viewport, {}});
    // Drops the entry unused for longest. The one to return is at the front and stays.
    if (all.size() > MOST)
        all.pop_back();
    return all.front();
}

bool isWorthCoverage(const PointDraw &draw, PendingDraws &waiting)
{
    constexpr int OFTEN = 4;
    // The call itself raises the count, so it should be made once for each partial draw. State 0
    // promises nothing and isn't counted.
    return draw.state && ++knownCoverage(draw, waiting).nbPartialDraws >= OFTEN;
}

static const Coverage &coverageOf(const PointDraw &draw, PendingDraws &waiting)
{
    constexpr size_t MOST = 1 << 21; // largest number of words in all coverages
    Coverage &coverage = knownCoverage(draw, waiting);
    if (!coverage.bits.empty())
        return coverage;
    coverage.bits = makeCoverage(draw, waiting).bits;
    std::list<Coverage> &all = waiting.coverages;
    size_t words = 0;
    for (const Coverage &each : all)
        words += each.bits.size();
    // Frees the entries unused for longest until the rest fits into 2^21 words, or 16 MiB. The
    // front one is the result and is kept even if it is larger.
    for (; words > MOST && all.size() > 1; all.pop_back())
        words -= all.back().bits.size();
    return coverage;
}

bool drawCoverage(const PointDraw &draw, PendingDraws &waiting)
{
    const Box &view = draw.frame.viewport, seen = draw.to.box;
    // Bits exist only inside the viewport, so the box must lie within it. The viewport must also
    // fit into the rows of the target, whose stride the buffer in makeCoverage uses. On false,
    // nothing was drawn.
    if (!draw.state || draw.dashes != SOLID_LINE || !isSame(common(view, seen), seen) || view.left < 0 ||
        view.bottom < 0 || view.right >= draw.to.stride)
        return false;

    const Coverage &coverage = coverageOf(draw, waiting);
    // Planes outside the mask keep their bits: with mask 0x0f and colour 0x35, a pixel of 0xa2
    // becomes 0xa5.
    const uint32_t kept = ~draw.to.mask, added = draw.colour & draw.to.mask;
    parallelForRows(seen.bottom, seen.top, seen.width(), [&](int from, int end) {
        for (int y = from; y < end; y++) {
            const uint64_t *words =
                &coverage.bits[coverage.rowWords() * static_cast<size_t>(y - view.bottom)];
            for (int k = 0; k < draw.to.buffers; k++) {
                uint32_t *row = draw.to.pixels[k] + static_cast<ptrdiff_t>(y) * draw.to.stride;
                for (int x = seen.left; x <= seen.right; x++)
                    if (words[(x - view.left) / 64] >> (x - view.left) % 64 & 1)
                        row[x] = (row[x] & kept) | added;
            }
        }
    });
    return true;
}

} // namespace gl
