/*
 * Shows a single picture or a numbered sequence in the middle of the screen until a mouse button
 * is pressed. The screen object opens its window with the first picture that fits, and its
 * destructor waits for the button and restores the former display. Its lifetime therefore decides
 * when the program waits: after one picture in vn_fileShow, after the whole loop in
 * vn_sequenceShow.
 */
#include "core/picture/screen_picture.h"

#include <algorithm>
#include <string>

#include "core/picture/picture.h"
#include "core/picture/picture_edit.h"
#include "core/picture/picture_fields.h"
#include "core/render/render_window.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/text.h"
#include "core/ui/canvas.h"
#include "core/ui/dialog/event.h"
#include "core/ui/event.h"
#include "core/ui/status.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

vn_ScreenPicture::~vn_ScreenPicture()
{
    // If no picture was shown, there is nothing to wait for or to restore.
    if (!isOpen)
        return;
    gl::RGBcolor(255, 0, 0);
    gl::cmov2i(VN_xmaxscreen / 2 - 170, 40);
    gl::charstr("Press any mouse button to exit.");
    gl::gflush();
    // Drops events that are already queued, so an earlier click doesn't end the wait at once.
    gl::qreset();
    while (gl::inputPossible() && !isPressed())
        irix::pause(0.01);
    VN_menuwindow(nullptr);
    VN_rgbmode = formerMode;
    // The press that ended the wait must not reach the menus.
    gl::qreset();
}

bool vn_ScreenPicture::show(const VN_Picture &picture, int frame)
{
    // The screen variables hold the highest coordinates, so the size is one more. Returning before
    // the window is opened also spares the destructor its wait.
    if (picture.width > VN_xmaxscreen + 1 || picture.height > VN_ymaxscreen + 1) {
        vn_printMessage(VN_SEVERITY_WARNING, "Image too large for display: %d x %d", picture.width,
                        picture.height);
        return false;
    }
    const int x = (VN_xmaxscreen + 1 - picture.width) / 2, y = (VN_ymaxscreen + 1 - picture.height) / 2;
    // Only the first picture saves the mode; a later one would save the mode set here and lose the
    // original.
    if (!isOpen) {
        isOpen = true;
        formerMode = VN_rgbmode;
        VN_rgbwindow();
        gl::RGBcolor(100, 100, 100);
        gl::sboxi(x - 1, y - 1, x + picture.width, y + picture.height);
    }
    // A negative number means that no frame number is shown.
    if (frame >= 0)
        VN_showframe(frame, y + picture.height);
    gl::lrectwrite(x, y, x + picture.width - 1, y + picture.height - 1, vn_pictureWords(picture).data());
    gl::gflush();
    return true;
}

// A click can be too short to be seen while it is held.
bool vn_ScreenPicture::isPressed()
{
    return VN_mouseInterrupt() || vn_buttonHeld();
}

static bool isWhole(const VN_Picture &picture)
{
    return picture.fields == VN_FIELD_BOTH || picture.fields == VN_FIELD_NONE;
}

void vn_fileShow(const char *path, int pixelRatio)
{
    vn_printMessage(VN_SEVERITY_STATUS, "Loading: %s ...", path);
    VN_Picture picture = {};
    if (!VN_pictureRead(path, &picture))
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot read %s ...", path);
    if (!isWhole(picture)) {
        VN_Picture whole;
        // A picture with a single field is turned into a full one in new planes, so the old planes
        // are freed whether or not this works.
        const bool done = VN_pictureField2Full(&picture, nullptr, 1, &whole);
        VN_pictureDispose(&picture);
        if (!done)
            return;
        picture = whole;
    }
    // A ratio of 0 or less gives no usable width, and 1 needs no scaling.
    if (pixelRatio && picture.ratio > 0 && picture.ratio != 1)
        VN_scalePictureX(&picture, picture.ratio);
    // The temporary object is destroyed at the end of this statement, so the wait for a button
    // happens here.
    vn_ScreenPicture().show(picture);
    VN_pictureDispose(&picture);
}

void vn_sequenceShow(const char *path, int endFrame, int pixelRatio)
{
    std::string name = path;
    VN_Picture first = {};
    if (!VN_pictureRead(name.c_str(), &first))
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot read %s", path);
    // The first picture decides for all frames how their files are read. It is freed straight
    // away, since the loop reads its frame again.
    const vn_FrameFiles files = isWhole(first)                  ? VN_FRAME_WHOLE
                                : first.fields == VN_FIELD_EVEN ? VN_FRAME_2_FIRST
                                                                : VN_FRAME_1_FIRST;
    VN_pictureDispose(&first);

    int numbers[2] = {};
    // A name without a number can't be continued, so it is shown as a single picture.
    if (vn_getSequenceNumber(name.c_str(), ".pic", &numbers[0], &numbers[1]) == 0)
        return vn_fileShow(path, pixelRatio);
    const int start = numbers[0];
    name = vn_removeFileExtension(name.data(), 1, ".pic");

    vn_ScreenPicture screen;
    // If endFrame is before the start, the sequence runs until a frame can't be read. From 5 to 8,
    // a missing frame 6 is skipped; with start 5 and end 0, it ends the loop.
    for (int frame = start; (endFrame < start || frame <= endFrame) && !screen.isPressed(); ++frame) {
        VN_Picture picture = {};
        if (!vn_readFrame(name, frame, files, &picture)) {
            if (endFrame < start)
                break;
            continue;
        }
        if (pixelRatio && picture.ratio > 0 && picture.ratio != 1)
            VN_scalePictureX(&picture, picture.ratio);
        const bool fits = screen.show(picture, frame);
        // Freed before the size is tested, so leaving the loop loses no memory.
        VN_pictureDispose(&picture);
        if (!fits)
            break;
    }
}
