/*
 * Loads the shared object of an effect, runs it over a picture and replaces the picture only if
 * everything has worked. A run makes two passes, one for the colours and one for alpha; each calls
 * the entry point to start, prepare, process piece by piece and finish, while Chunk converts the
 * pieces both ways. The effect chooses the pieces by changing the rectangles in the block. Its
 * callbacks have no parameter for state, so they share one global with the passes and the progress
 * display, and only one effect can run at a time.
 */
#include "editor/paint/effects.h"

#include <dlfcn.h>

#include <algorithm>
#include <memory>
#include <new>
#include <utility>

#include "core/opensyst/custom_dso/guard.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/errors.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "editor/ui/keymode.h"
#include "platform/irix/clock.h"
#include "sceneapi/painterly_effect.h"

using Entry = decltype(&main_entry);

namespace
{

enum PassKind : int { COLOURS, ALPHA };

// State for the callbacks of an effect, which have no parameter for it
struct {
    int pass = COLOURS; // PassKind
    bool showsProgress = false;
    double heardAt = 0; // time of the last callback
} work;

int32_t isStopped()
{
    return VN_isSupraModeValid(VN_KEYMODE_ESCAPEMODE) != 0;
}

void tellProgress(int32_t done, int32_t total)
{
    // Noted even without a progress display, because paint() measures its time limit from here.
    work.heardAt = irix::now();
    // A total of 0 would divide by zero, and the clamp holds a count beyond the total. In the
    // alpha pass 30 of 40 gives 50 * (1 + 0.75) = 87.5.
    if (work.showsProgress && total > 0)
        VN_dialogInProgressSet("Please wait...  (Esc to abort)",
                               50 * (float(work.pass) + std::clamp(float(done) / float(total), 0.0f, 1.0f)));
}

bool isEmpty(const QLN_PaintRect &area)
{
    return area.bottom <= area.top || area.right <= area.left;
}

bool isInside(const QLN_PaintRect &area, const QLN_PaintRect &outer)
{
    return isEmpty(area) || (area.top >= outer.top && area.left >= outer.left &&
                             area.bottom <= outer.bottom && area.right <= outer.right);
}

// Converts a part of a picture for effects: three bytes a pixel, from the top row
class Chunk
{
  public:
    void readPart(const vn_PaintPicture &picture, const QLN_PaintRect &part)
    {
        // A rectangle with its edges swapped would give a negative size, which is huge as a
        // size_t; it becomes an empty one.
        area = isEmpty(part) ? QLN_PaintRect{} : part;
        bytes.resize(3 * size_t(area.bottom - area.top) * size_t(area.right - area.left));
        forPixels(picture.height, [&](size_t byte, int x, int y) {
            const uint32_t pixel = picture.at(x, y);
            for (size_t i = 0; i < 3; ++i)
                bytes[byte + i] = uint8_t(pixel >> 8 * i);
        });
    }
    // Writes to the area of the last readPart(). The top byte stays, as the effect had no alpha to
    // change.
    void putBack(vn_PaintPicture *picture) const
    {
        forPixels(picture->height, [&](size_t byte, int x, int y) {
            uint32_t &pixel = picture->at(x, y);
            pixel = (pixel & 0xFF000000) | bytes[byte] | uint32_t(bytes[byte + 1]) << 8 |
                    uint32_t(bytes[byte + 2]) << 16;
        });
    }
    uint8_t *data() { return bytes.empty() ? nullptr : bytes.data(); }
    int32_t rowBytes() const { return 3 * (area.right - area.left); }

  private:
    template <class Visit>
    void forPixels(int height, Visit visit) const
    {
        size_t index = 0;
        // Row 0 of the effect is the top one, but y counts from the bottom: at a height of 100 it
        // is y = 99.
        for (int row = area.top; row < area.bottom; ++row)
            for (int x = area.left; x < area.right; ++x, index += 3)
                visit(index, x, height - 1 - row);
    }

    QLN_PaintRect area = {};
    std::vector<uint8_t> bytes;
};

// Runs the effect once over a picture.
class Pass
{
  public:
    // made starts as a copy, so pixels that the effect leaves out keep their old colour. source is
    // only a reference: the picture has to outlive the pass and stay unchanged meanwhile.
    Pass(Entry function, QLN_PaintControls *chosen, const vn_PaintPicture &picture)
        : entry(function), controls(chosen), source(picture), made(picture)
    {
        const auto height = int16_t(picture.height), width = int16_t(picture.width);
        block.isStopped = isStopped;
        block.tellProgress = tellProgress;
        // The block keeps the address of this member, so a Pass must not be copied or moved.
        block.controls = &controls;
        block.imageHeight = height;
        block.imageWidth = width;
        block.planes = 3;
        block.filterRect = block.inRect = block.outRect = block.maskRect = {0, 0, height, width};
        block.maxSpace = INT32_MAX;
        block.inLastPlane = block.outLastPlane = 2;
        std::fill_n(block.background, 3, uint8_t(255));
        block.imageMode = 3;
        block.horizontalResolution = block.verticalResolution = 72 << 16; // to the inch, in 65536ths
    }

    bool run()
    {
        work.heardAt = irix::now();
        if (!call(QLN_PAINT_START) || !call(QLN_PAINT_PREPARE))
            return false;
        const bool isPainted = paint();
        // isPainted comes last so that the effect gets its closing call even after a stop or an
        // error; only a lost effect isn't called again.
        return !isLost && call(QLN_PAINT_FINISH) && isPainted;
    }
    vn_PaintPicture &result() { return made; }

  private:
    bool paint()
    {
        const QLN_PaintRect pictureRect = {0, 0, int16_t(source.height), int16_t(source.width)};
        while (!isEmpty(block.inRect) || !isEmpty(block.outRect)) {
            // vn_guardedCall() limits a single call; this ends an effect that returns each time
            // but reports no progress for too long.
            const bool isLate = irix::now() - work.heardAt > EffectProgram::timeLimit();
            if (!isInside(block.inRect, pictureRect) || !isInside(block.outRect, pictureRect) || isLate ||
                isStopped())
                return false;
            in.readPart(source, block.inRect);
            out.readPart(made, block.outRect);
            // readPart() can move the buffers, so the pointers are set again for each piece.
            block.in = in.data();
            block.inRowBytes = in.rowBytes();
            block.out = out.data();
            block.outRowBytes = out.rowBytes();
            if (!call(QLN_PAINT_PROCESS))
                return false;
            out.putBack(&made);
        }
        return true;
    }

    bool call(int16_t selector)
    {
        int16_t result = 0;
        const vn_CallEnd end =
            vn_guardedCall(reinterpret_cast<const void *>(entry), EffectProgram::timeLimit(), [&] {
                // An exception ends here as an ordinary error result and doesn't pass through
                // vn_guardedCall().
                try {
                    entry(selector, &block, &data, &result);
                } catch (...) {
                    result = 1;
                }
            });
        isLost = end != VN_CALL_RETURNED;
        if (isLost)
            vn_printMessage(VN_SEVERITY_WARNING, "The effect %s",
                            end == VN_CALL_CRASHED ? "has crashed" : "takes too long");
        // A call that was cut off can leave result at 0, so that alone doesn't prove success.
        return !isLost && result == 0;
    }

    const Entry entry;
    QLN_PaintControls *controls;
    const vn_PaintPicture &source;
    vn_PaintPicture made;
    QLN_PaintBlock block = {};
    Chunk in, out;
    void *data = nullptr;
    bool isLost = false; // the effect was left in the middle of a call and can't be called again
};

class Progress
{
  public:
    explicit Progress(bool shows)
    {
        work.showsProgress = shows;
        if (shows)
            VN_dialogInProgressOpen("Applying effect...");
    }
    ~Progress()
    {
        if (std::exchange(work.showsProgress, false))
            VN_dialogInProgressClose();
    }
    Progress(const Progress &) = delete;
};

} // namespace

static QLN_PaintControls controlsOf(const vn_PainterlyEffect &effect)
{
    QLN_PaintControls controls = {
        .values = {}, .common = {2, 100, 4, 0, 5}, .unused = {}, .white = 255, .spare = {}};
    for (size_t i = 0; i < effect.controls.size(); ++i)
        controls.values[i] = int16_t(effect.controls[i].value);
    return controls;
}

// The effect runs a second time for the alpha channel, as a grey picture.
static bool paintAnew(Entry entry, QLN_PaintControls *controls, vn_PaintPicture *picture)
{
    work.pass = COLOURS;
    Pass colours(entry, controls, *picture);
    if (!colours.run())
        return false;

    vn_PaintPicture greys = *picture;
    // Alpha goes into every byte: 0x80 becomes 0x80808080.
    for (uint32_t &pixel : greys.pixels)
        pixel = (pixel >> 24) * 0x01010101;
    work.pass = ALPHA;
    Pass alpha(entry, controls, greys);
    if (!alpha.run())
        return false;

    *picture = std::move(colours.result());
    for (size_t i = 0; i < picture->pixels.size(); ++i) {
        const uint32_t grey = alpha.result().pixels[i];
        // The effect may have coloured the grey, so the three bytes are averaged: 90, 100 and 110
        // give 100.
        const uint32_t mean = ((grey & 255) + (grey >> 8 & 255) + (grey >> 16 & 255)) / 3;
        picture->pixels[i] = (picture->pixels[i] & 0xFFFFFF) | mean << 24;
    }
    return true;
}

vn_PaintEffectError vn_paintFXApply(const vn_PainterlyEffect &effect, vn_PaintPicture *picture,
                                    bool showsProgress)
{
    const std::string path = effect.path();
    if (path.empty())
        return VN_FX_NO_LIBRARY;
    if (!picture || !*picture)
        return VN_FX_FAILED;

    struct Closing {
        void operator()(void *library) const { dlclose(library); }
    };
    // RTLD_LOCAL keeps the symbols of this effect from being used to resolve those of libraries
    // loaded later. The library is declared before the progress display and so closes after it.
    const std::unique_ptr<void, Closing> library(dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL));
    if (!library)
        return VN_FX_NOT_LOADED;
    const auto entry = reinterpret_cast<Entry>(dlsym(library.get(), "main_entry"));
    if (!entry)
        return VN_FX_NO_ENTRY;

    QLN_PaintControls controls = controlsOf(effect);
    const Progress progress(showsProgress);
    try {
        return paintAnew(entry, &controls, picture) ? VN_FX_DONE : VN_FX_FAILED;
    } catch (const std::bad_alloc &) {
        // The passes allocate before the picture is touched, so it is still the old one here.
        return VN_FX_NO_MEMORY;
    }
}
