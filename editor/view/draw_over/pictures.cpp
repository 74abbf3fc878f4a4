// Reads the picture that belongs to a frame when it is first shown. The last pictures stay in memory, with reduced
// copies for small views.

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/frame_file.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/ui/status.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "platform/gl/gl.h"

// Keeps the settings and pictures of the drawing that lies behind a view's scene, and paints the
// picture for the current frame. VN_overDrawDisplay turns the frame into a picture number;
// pictureFor looks for that number among the reduced copies if one is wanted, then among the full
// pictures, and reads the file last. Both buffers are rings whose `current` index marks the slot
// last found, filled or measured, and the placement code takes its sizes from that slot.
// VN_dovPictValid, pictureFor and VN_dovPictScale create the slots on demand.
void VN_initRotoscopy(__VN_Grafport *view)
{
    // This overwrites the slot pointers without freeing them, so a view that already has slots
    // must go through vn_dropDrawOverSlots first.
    VN_RotoSettings &settings = view->rotoSettings = {};
    settings.dovFirst = settings.dovStep = settings.dovStart = 1;
    settings.dovLast = 100;
    settings.dovShown = -1;
    settings.dovScale = 1;
    settings.dovRatio = 1;
    settings.dovFull.count = 5;
    settings.dovReduced.count = 10;
}

// ---- The pictures in memory ----

static void emptySlot(VN_PictureSlot *slot)
{
    // Only the pixels go. Width and height stay in the slot, so the placement code can still
    // measure a picture whose pixels were released.
    free(slot->picture.pixels);
    slot->picture.pixels = nullptr;
    slot->number = -1;
}

static bool makeSlots(VN_PictureBuf *buffer)
{
    if (buffer->slots)
        return true;
    // nextSlot divides by the count, so there must be at least one slot.
    buffer->count = std::max(buffer->count, 1);
    buffer->current = 0;
    buffer->slots = static_cast<VN_PictureSlot *>(VN_calloc(size_t(buffer->count), sizeof(VN_PictureSlot)));
    // 0 is the number of a single picture, so an unused slot needs -1.
    for (int i = 0; buffer->slots && i < buffer->count; ++i)
        buffer->slots[i].number = -1;
    return buffer->slots != nullptr;
}

// Frees the pixels but keeps the slots and the sizes noted in them. Resetting dovShown makes the
// next VN_overDrawDisplay read and paint again.
void vn_releaseDrawOver(__VN_Grafport *view)
{
    for (VN_PictureBuf *buffer : {&view->rotoSettings.dovFull, &view->rotoSettings.dovReduced})
        for (int i = 0; buffer->slots && i < buffer->count; ++i)
            emptySlot(&buffer->slots[i]);
    view->rotoSettings.dovShown = -1;
}

// The pixels must be freed before the slots, which hold the only pointers to them. makeSlots can
// then build the buffers anew, for instance with another count.
void vn_dropDrawOverSlots(__VN_Grafport *view)
{
    vn_releaseDrawOver(view);
    for (VN_PictureBuf *buffer : {&view->rotoSettings.dovFull, &view->rotoSettings.dovReduced}) {
        free(buffer->slots);
        buffer->slots = nullptr;
        buffer->current = 0;
    }
}

static VN_PictureSlot *findPicture(VN_PictureBuf *buffer, int number)
{
    for (int i = 0; i < buffer->count; ++i)
        if (buffer->slots[i].number == number && buffer->slots[i].picture.pixels) {
            // A hit becomes the current slot, so the next picture read replaces the one after it
            // and not the one just found.
            buffer->current = i;
            return &buffer->slots[i];
        }
    return nullptr;
}

// Returns the next slot, emptied. It held the oldest picture.
static VN_PictureSlot *nextSlot(VN_PictureBuf *buffer)
{
    buffer->current = (buffer->current + 1) % buffer->count;
    VN_PictureSlot *slot = &buffer->slots[buffer->current];
    emptySlot(slot);
    return slot;
}

// ---- Reading ----

// The user may type the name with or without its suffix.
static std::string stemOf(const VN_RotoSettings &settings, int number)
{
    std::string name = settings.dovName ? settings.dovName : "";
    if (name.ends_with(".pic"))
        name.resize(name.size() - 4);
    // With the name "walk.pic", picture 12 of a sequence has the stem "walk.12", and a single
    // picture has the stem "walk". Callers or the reading functions add the suffix.
    return settings.dovSequence ? name + "." + std::to_string(number) : name;
}

static VN_PictureSlot *readPicture(__VN_Grafport *view, int number)
{
    VN_RotoSettings &settings = view->rotoSettings;
    const std::string stem = stemOf(settings, number);
    // This test comes before nextSlot, so that a missing file doesn't cost a picture that is still
    // in memory.
    if (access(vn_frameFile(stem + ".pic").c_str(), R_OK) != 0) {
        vn_printMessage(VN_SEVERITY_ERROR, "File %s (%s)", stem.c_str(), strerror(errno));
        return nullptr;
    }
    if (!settings.dovSequence)
        vn_statusWork(("Reading picture " + stem + "...").c_str());

    VN_showActivity();
    VN_PictureSlot *slot = nextSlot(&settings.dovFull);
    if (!VN_pictureReadRGBAScale(stem.c_str(), &slot->picture, settings.dovRatio))
        return nullptr;
    // The number is set only after a successful read. Until then it is -1 from emptySlot, and
    // findPicture can't return a half-filled slot.
    slot->number = number;
    return slot;
}

void VN_dovPictScale(VN_PictureBuf *buffer, VN_PictureRGBA *picture, float scale)
{
    // Fills the current slot only if it has no pixels, so a caller that wants a new copy must
    // empty the slot first, as pictureFor does with nextSlot.
    if (makeSlots(buffer) && !buffer->slots[buffer->current].picture.pixels)
        VN_pictureRGBAIntegerScale(&buffer->slots[buffer->current].picture, picture, scale, scale);
}

static VN_PictureSlot *pictureFor(__VN_Grafport *view, int number, bool reduced)
{
    VN_RotoSettings &settings = view->rotoSettings;
    if (!makeSlots(&settings.dovFull) || !makeSlots(&settings.dovReduced))
        return nullptr;
    if (reduced)
        if (VN_PictureSlot *slot = findPicture(&settings.dovReduced, number))
            return slot;

    VN_PictureSlot *fullPicture = findPicture(&settings.dovFull, number);
    if (!fullPicture)
        fullPicture = readPicture(view, number);
    if (!fullPicture || !reduced)
        return fullPicture;
    // This takes a slot of the other buffer, so `fullPicture` remains valid while it is being
    // reduced.
    VN_PictureSlot *slot = nextSlot(&settings.dovReduced);
    VN_dovPictScale(&settings.dovReduced, &fullPicture->picture, settings.dovScale);
    // If the reduction failed, the number does no harm, because findPicture also asks for pixels.
    slot->number = number;
    return slot->picture.pixels ? slot : nullptr;
}

int VN_dovPictValid(__VN_Grafport *view, VN_Picture *header)
{
    VN_RotoSettings &settings = view->rotoSettings;
    if (!settings.dovName || !makeSlots(&settings.dovFull) || !makeSlots(&settings.dovReduced))
        return 0;

    FILE *file;
    VN_Picture picture = {};
    float version;
    char comment[81];
    chanals *packets;
    const std::string stem = stemOf(settings, settings.dovFirst);
    // The header of the first picture stands for the whole sequence. The file is closed again at
    // once, since only the size is needed here.
    if (!VN_pictureOpenFile(stem.c_str(), &file, &picture, &version, comment, &packets))
        return 0;
    VN_pictureClose(file, packets);
    // Converts the width to square pixels, rounded and kept within int16_t: 720 pixels with a
    // ratio of 1.1 become 792.
    if (settings.dovRatio && picture.ratio > 0)
        picture.width = int16_t(std::clamp(float(picture.width) * picture.ratio + 0.5f, 1.0f, 32767.0f));

    // Notes the picture's size in the current slots, so that it is known before the picture is read.
    for (VN_PictureBuf *buffer : {&settings.dovFull, &settings.dovReduced}) {
        VN_PictureSlot &slot = buffer->slots[buffer->current];
        if (slot.picture.pixels && slot.picture.width == picture.width &&
            slot.picture.height == picture.height)
            continue;
        emptySlot(&slot);
        slot.picture.width = picture.width;
        slot.picture.height = picture.height;
        slot.picture.ratio = picture.ratio;
    }
    if (header)
        *header = picture;
    return 1;
}

// ---- Showing ----

// Returns the number of the picture for a frame. A sequence moves on every `dovStep` frames and holds its last picture.
// -1: it hasn't begun yet
static int numberAt(const VN_RotoSettings &settings, int frame)
{
    if (!settings.dovSequence)
        return 0;
    // With first 1, last 100, start 1 and step 3, frame 6 is 5 frames in, and 1 + 5 - 5 % 3 gives
    // picture 4, as for frames 4 and 5. With step 2, frame 200 is limited to 99 frames in and
    // holds picture 99.
    const int framesSinceStart =
        std::min(frame - settings.dovStart, std::max(settings.dovLast - settings.dovFirst, 0));
    return framesSinceStart < 0
               ? -1
               : settings.dovFirst + framesSinceStart - framesSinceStart % std::max(settings.dovStep, 1);
}

void VN_overDrawDisplay(__VN_Grafport *view, int force)
{
    VN_RotoSettings &settings = view->rotoSettings;
    const int number = numberAt(settings, VN_frameCurrent);
    if (view->glWindow == -1 || (!force && number >= 0 && settings.dovShown == number))
        return;

    // Zooming enlarges the full picture, so the reduced copy serves only an unzoomed camera in a
    // view of normal size.
    const bool isZoomable = view->camera->pictureFit,
               reduced = !view->zoomed && settings.dovFit && !isZoomable;
    const VN_PictureSlot *slot = number < 0 ? nullptr : pictureFor(view, number, reduced);
    VN_stopActivity();
    // After a failed read this is -1, so the next call tries the file again.
    settings.dovShown = slot ? number : -1;
    if (!slot && number >= 0) // its file is missing: the former one stays
        return;

    const int window = gl::winget();
    gl::winset(view->glWindow);
    if (isZoomable || view->displayType != VN_DISPLAY_ROTO_SH) {
        short red, green, blue; // the background, shown around the picture
        gl::getmcolor(VN_windowBack, &red, &green, &blue);
        gl::RGBcolor(red, green, blue);
        gl::clear();
    }
    if (slot) {
        const float zoom = isZoomable ? view->camera->zoom : 1;
        const int x = settings.dovOffsetX, y = settings.dovOffsetY;
        gl::rectzoom(zoom, zoom);
        // The far corner is included in the rectangle, hence the - 1. The zoom factor set before
        // persists in the window and is put back to 1 afterwards.
        gl::lrectwrite(x, y, x + slot->picture.width - 1, y + slot->picture.height - 1, slot->picture.pixels);
        gl::rectzoom(1, 1);
    }
    if (view->displayType != VN_DISPLAY_ROTO_SH && view->bufferMode != VN_WINDOW_SINGLE)
        gl::swapbuffers();
    gl::winset(window);
}

// Returns 1 only if the buffer mode really changed. A VN_DISPLAY_ROTO_SH view isn't switched back
// to a single buffer.
int vn_dovDoubleBuffers(__VN_Grafport *view, int on)
{
    const bool isDouble = view->bufferMode != VN_WINDOW_SINGLE;
    if (view->glWindow == -1 || isDouble == (on != 0) || (!on && view->displayType == VN_DISPLAY_ROTO_SH))
        return 0;

    const int window = gl::winget();
    gl::winset(view->glWindow);
    view->bufferMode = on ? VN_WINDOW_DOUBLE : VN_WINDOW_SINGLE;
    on ? gl::doublebuffer() : gl::singlebuffer();
    // The new buffer mode takes effect only with gconfig(), and for the current window, which is
    // why the view's window is selected first.
    gl::gconfig();
    gl::winset(window);
    return 1;
}
