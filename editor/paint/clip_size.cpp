// Resizing clips, which are the pictures that can be painted, and the size of new ones

#include <math.h>
#include <stdio.h>

#include <algorithm>
#include <new>
#include <utility>

#include "core/dialog/typed_text.h"
#include "core/matter/texture2d.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/new_clip.h"
#include "dialogs/resize_clip.h"
#include "editor/paint/clips.h"
#include "editor/paint/history.h"
#include "editor/paint/session.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"

// ---- Resampling

namespace
{
// The two pixels of a row or column to mix for a position; beyond the outermost pixels, these count alone.
struct Between {
    int first, second;
    float secondWeight;

    Between(float position, int size)
    {
        // Pixel centres lie at halves. In a row of 4, position 2 gives 1.5, so pixels 1 and 2
        // count half each. Position 0.25 is clamped to 0 and position 3.9 to 3, where second
        // equals first. size must be at least 1.
        const float from = std::clamp(position - 0.5f, 0.0f, float(size - 1));
        first = int(from);
        second = std::min(first + 1, size - 1);
        secondWeight = from - float(first);
    }
};
} // namespace

static uint32_t mixed(uint32_t a, uint32_t b, float fraction)
{
    uint32_t pixel = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const float from = float(a >> shift & 255), to = float(b >> shift & 255);
        // Adding 0.5 rounds: 10 and 20 with fraction 0.25 give 13. With fractions from 0 to 1 the
        // result stays between both values, so no channel spills into the next.
        pixel |= uint32_t(from + (to - from) * fraction + 0.5f) << shift;
    }
    return pixel;
}

// Takes the pixel at the centre of each new pixel, without mixing.
template <class Pixel>
static std::vector<Pixel> nearest(const std::vector<Pixel> &pixels, int width, int height, int newWidth,
                                  int newHeight)
{
    std::vector<Pixel> resampled;
    resampled.reserve(size_t(newWidth) * size_t(newHeight));
    for (int64_t y = 0; y < newHeight; ++y) {
        // The division must come before the multiplication by width, as it yields a whole row
        // number. From 4 rows to 2, it picks rows 1 and 3. An unchanged size picks each row once.
        // The 64-bit y keeps the products from overflowing.
        const Pixel *row = pixels.data() + (2 * y + 1) * height / (2 * newHeight) * width;
        for (int64_t x = 0; x < newWidth; ++x)
            resampled.push_back(row[(2 * x + 1) * width / (2 * newWidth)]);
    }
    return resampled;
}

vn_PaintPicture vn_paintPictureResample(const vn_PaintPicture &picture, int width, int height, bool filters)
{
    if (!picture || width < 1 || height < 1)
        return {};
    vn_PaintPicture resampled = {width, height, {}, picture.ratio};
    // With an unchanged size, nearest gives an exact copy, so filtering would be wasted.
    if (!filters || (width == picture.width && height == picture.height)) {
        resampled.pixels = nearest(picture.pixels, picture.width, picture.height, width, height);
        return resampled;
    }
    // Old pixels for each new one. From 4 to 2, sx is 2 and the first new centre lies at 1,
    // halfway between pixels 0 and 1. At most four old pixels are mixed, however much the picture
    // shrinks.
    const float sx = float(picture.width) / float(width), sy = float(picture.height) / float(height);
    resampled.pixels.reserve(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y) {
        const Between rows((float(y) + 0.5f) * sy, picture.height);
        for (int x = 0; x < width; ++x) {
            const Between columns((float(x) + 0.5f) * sx, picture.width);
            const auto along = [&](int row) {
                return mixed(picture.at(columns.first, row), picture.at(columns.second, row),
                             columns.secondWeight);
            };
            // Mixes along both rows first and then between the two results.
            resampled.pixels.push_back(mixed(along(rows.first), along(rows.second), rows.secondWeight));
        }
    }
    return resampled;
}

// ---- Allowed sizes

// Returns false if the size isn't allowed; the user has been told why.
static bool isPossible(int width, int height)
{
    constexpr int most = 4096 * 4096, longest = INT16_MAX; // limits of picture files
    // Two large typed numbers would overflow an int. The signs are checked apart, as two negative
    // sides have a positive product.
    const int64_t count = int64_t(width) * height;
    const bool isArea = width > 0 && height > 0;
    if (isArea && count <= most && std::max(width, height) <= longest)
        return true;
    char size[80], limit[100];
    snprintf(size, sizeof size, "The specified image has %lld pixels.", isArea ? (long long)(count) : 0);
    if (!isArea)
        VN_dialogRequest(size, "You must specify valid dimensions.", "(x > 0  and  y > 0)", "Ok");
    else if (count > most) {
        snprintf(limit, sizeof limit, "The maximum is %d pixels, equivalent to a 4096 by 4096 bitmap.", most);
        VN_dialogRequest(size, limit, "", "Ok");
    } else {
        // Reached by long, thin pictures: 40000 by 10 is just 400000 pixels, but one side is over
        // 32767.
        snprintf(limit, sizeof limit, "No side may have more than %d of them.", longest);
        VN_dialogRequest(size, limit, "", "Ok");
    }
    return false;
}

bool vn_paintNewClipSize(int *width, int *height)
{
    using enum dialogs::new_clip::Item;
    const auto nothing = [](auto...) {};
    // Asks again after a size that isn't possible. Cancelling ends the loop, and both sizes are
    // then 0.
    while (vn_runDialog(DIALOG, nothing, nothing, [&](__VN_Dialog *dialog) {
        *width = VN_getTexedLong(dialog, WIDTH);
        *height = VN_getTexedLong(dialog, HEIGHT);
    }))
        if (isPossible(*width, *height))
            return true;
    *width = *height = 0;
    return false;
}

// ---- Resizing a clip

// Returns false if the user cancels or keeps the size.
static bool askSize(const vn_PaintClip &clip, int *width, int *height, bool *filters)
{
    using enum dialogs::resize_clip::Item;
    // Shows the current values, so after a refused size the dialog opens again with what the user
    // typed.
    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setItemTitle(dialog, NAME, clip.name.c_str());
        VN_setItemTitle(dialog, OLD_WIDTH, std::to_string(clip.picture.width).c_str());
        VN_setItemTitle(dialog, OLD_HEIGHT, std::to_string(clip.picture.height).c_str());
        vn_showNumber(dialog, WIDTH, *width, /*decimals=*/0);
        vn_showNumber(dialog, HEIGHT, *height, /*decimals=*/0);
        VN_setStateItem(dialog, FILTER, *filters);
    };
    const auto clicked = [](__VN_Dialog *dialog, int item) {
        if (item == FILTER)
            vn_flipItem(dialog, item);
    };
    while (vn_runDialog(DIALOG, fill, clicked, [&](__VN_Dialog *dialog) {
        *width = VN_getTexedLong(dialog, WIDTH);
        *height = VN_getTexedLong(dialog, HEIGHT);
        *filters = vn_itemIsOn(dialog, FILTER);
    }))
        if (isPossible(*width, *height))
            return *width != clip.picture.width || *height != clip.picture.height;
    return false;
}

vn_PaintArea vn_paintAreaScaled(const vn_PaintArea &area, int width, int height, int newWidth, int newHeight)
{
    const auto scaled = [](int coordinate, int size, int newSize) {
        return int(int64_t(coordinate) * newSize / size);
    };
    // x1 and y1 are the last pixels inside, so the edge after them is scaled and 1 taken off
    // again. From width 10 to 5, columns 2 to 5 become 1 to 2, and the whole width 0 to 9 becomes
    // 0 to 4.
    vn_PaintArea result = {scaled(area.x0, width, newWidth), scaled(area.y0, height, newHeight),
                           scaled(area.x1 + 1, width, newWidth) - 1,
                           scaled(area.y1 + 1, height, newHeight) - 1};
    // A narrow area could vanish: column 2 alone, from 10 to 5, gives x0 = 1 and x1 = 0. It keeps
    // one pixel instead.
    result.x1 = std::max(result.x1, result.x0);
    result.y1 = std::max(result.y1, result.y0);
    return result;
}

vn_PaintArea vn_paintAreaTurned(vn_PaintArea area, int width, int height, int quarters)
{
    for (int i = 0; i < quarters; ++i) {
        // The pixel (x, y) moves to (height - 1 - y, x). In a picture of 4 by 3, the area {0, 0,
        // 1, 0} becomes {2, 0, 2, 1}. The sides are then exchanged, as the next quarter starts
        // from the turned picture.
        area = {height - 1 - area.y1, area.x0, height - 1 - area.y0, area.x1};
        std::swap(width, height);
    }
    return area;
}

vn_PaintArea vn_paintAreaMirrored(const vn_PaintArea &area, int width)
{
    // The ends change places, so x0 stays the smaller: in width 10, columns 2 to 4 become 5 to 7.
    return {width - 1 - area.x1, area.y0, width - 1 - area.x0, area.y1};
}

void vn_paintClipResize(vn_PaintClip &clip)
{
    int width = clip.picture.width, height = clip.picture.height;
    bool filters = true;
    if (!clip.picture || !askSize(clip, &width, &height, &filters))
        return;
    if (&clip != vn_paintSession->clip)
        vn_paintClipActivate(&clip); // undo saves the current clip

    VN_cursorChange(VN_CURSOR_BUSY);
    // Noted before the picture is replaced, as the crop is later scaled from the old size to the
    // new one.
    const int oldWidth = clip.picture.width, oldHeight = clip.picture.height;
    const vn_PaintArea area = vn_paintCroppedArea(clip);
    try {
        // The new picture and indexes are made before the clip or its history is touched, so
        // running out of memory here leaves both as they were.
        vn_PaintPicture resampled = vn_paintPictureResample(clip.picture, width, height, filters);
        vn_IndexedPicture indexes = clip.colours.picture;
        // Always without mixing, as a value between two indexes would name an unrelated colour.
        if (!indexes.pixels.empty())
            indexes = {width, height, nearest(indexes.pixels, indexes.width, indexes.height, width, height)};
        vn_paintStartRemember(clip.history);
        // Must come before the assignments below, or undo would get the new state.
        vn_undoClipChangeSave();
        if (clip.unreduced)
            clip.unreduced = vn_paintPictureResample(clip.unreduced, width, height, filters);
        clip.picture = std::move(resampled);
        clip.colours.picture = std::move(indexes);
        // The number of pixels has changed, so the use counts of the palette are taken anew.
        clip.colours.countPixels();
        vn_paintClipCrop(clip, vn_paintAreaScaled(area, oldWidth, oldHeight, width, height));
        vn_paintStopRemember(clip.history);
    } catch (const std::bad_alloc &) {
        VN_dialogRequest("Error: not enough memory to make clip", "", "", "Ok");
    }
    VN_cursorChange(VN_CURSOR_NORMAL);
    vn_paintClipActivate(&clip);
}
