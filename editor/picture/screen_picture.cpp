/*
 * Shows still pictures and numbered picture sequences in the middle of the screen, in an RGB
 * window that opens with the first picture drawn. vn_fileShow and vn_sequenceShow read the files,
 * double single fields to full height if they show one file, correct the pixel ratio on request,
 * and pass each picture to vn_ScreenPicture::show. That reduces what is too large and hands it to
 * draw. The window and the former value of VN_rgbmode belong to the vn_ScreenPicture object: its
 * destructor waits for a click and then puts both back, so the object's lifetime decides when the
 * user is asked.
 */
#include "editor/picture/screen_picture.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/model/view.h"
#include "core/picture/image.h"
#include "core/picture/picture.h"
#include "core/picture/picture_edit.h"
#include "core/picture/picture_fields.h"
#include "core/picture/picture_planes.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/render/render_window.h"
#include "editor/render/rgb_window.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

static void writeInMiddle(int y, const char *text)
{
    gl::cmov2i((VN_xmaxscreen - gl::strwidth(text)) / 2, y);
    gl::charstr(text);
}

vn_ScreenPicture::~vn_ScreenPicture()
{
    // Without a drawn picture there is no window to close and nothing to wait for, as when no
    // frame of a sequence could be read.
    if (!isOpen)
        return;
    gl::RGBcolor(255, 0, 0);
    writeInMiddle(40, "Press any mouse button to exit.");
    writeInMiddle(60, remark.c_str());
    gl::gflush();
    // Discards what was queued before the prompt appeared. The second reset, after the wait, keeps
    // the click that ended it from reaching whatever runs next.
    gl::qreset();
    while (gl::inputPossible() && !isPressed())
        irix::pause(0.01);
    // VN_rgbmode is written after this call, so the value noted in draw stands whatever the call
    // does to it.
    VN_menuwindow(nullptr);
    VN_rgbmode = formerMode;
    gl::qreset();
}

void vn_ScreenPicture::show(const VN_Picture &picture, int frame)
{
    const vn_ShownPicture shown = vn_sizeOnDisplay(picture.width, picture.height);
    remark = "";
    if (!shown.isReduced())
        return draw(picture, frame);

    remark = "Image too large for display: " + std::to_string(picture.width) + " x " +
             std::to_string(picture.height);
    // The struct copy still points to the caller's planes. The loop replaces these pointers with
    // planes of its own, because the copy is scaled and disposed of below while the caller keeps
    // its picture.
    VN_Picture smaller = picture;
    const vn_Planes planes = vn_newPlanes(picture, picture.width, picture.height);
    for (size_t i = 0; i < planes.size(); ++i) {
        smaller.*vn_pictureChannels[i] = planes[i];
        if (planes[i])
            memcpy(planes[i], picture.*vn_pictureChannels[i], size_t(picture.width) * size_t(picture.height));
    }
    // If scaling fails nothing is drawn, but the copy is released either way. draw works out the
    // place on the screen again, from the size of the copy.
    if (vn_pictureScale(&smaller, shown.fineWidth, shown.fineHeight, VN_FILTER_AREA))
        draw(smaller, frame);
    VN_pictureDispose(&smaller);
}

void vn_ScreenPicture::draw(const VN_Picture &picture, int frame)
{
    const vn_ShownPicture shown = vn_sizeOnDisplay(picture.width, picture.height);
    // The last column is VN_xmaxscreen, so the width is one more: with 1279 and a picture 640
    // wide, x is (1280 - 640) / 2 = 320.
    const int x = (VN_xmaxscreen + 1 - shown.width) / 2, y = (VN_ymaxscreen + 1 - shown.height) / 2;
    // Later pictures reuse the window. formerMode must be read before VN_rgbwindow, and just once,
    // or the destructor would restore the mode of this window.
    if (!isOpen) {
        isOpen = true;
        formerMode = VN_rgbmode;
        VN_rgbwindow();
        gl::RGBcolor(100, 100, 100);
        // The frame lies one pixel outside the picture. One that covers columns 320 to 959 gets
        // its sides at 319 and 960.
        gl::sboxi(x - 1, y - 1, x + shown.width, y + shown.height);
    }
    if (frame >= 0)
        vn_writeAbovePicture(("frame " + std::to_string(frame)).c_str(), y + shown.height);
    // The packed pixels are a temporary that lives until the end of this statement, so the pointer
    // must not be kept for later.
    vn_drawPicturePart(shown, x, y, {0, 0, picture.width, picture.height}, vn_packedPixels(picture).data());
    gl::gflush();
}

// Also finds clicks that are already over.
bool vn_ScreenPicture::isPressed()
{
    return VN_mouseInterrupt() || vn_buttonHeld();
}

static bool isWhole(const VN_Picture &picture)
{
    // A picture without field information counts as whole too. Just the ones that hold a single
    // field need the other lines filled in.
    return picture.fields == VN_FIELD_BOTH || picture.fields == VN_FIELD_NONE;
}

// Reads the picture with the image library, whose rows start at the bottom.
static bool readForeignImage(const char *path, VN_Picture *picture)
{
    const std::unique_ptr<VN_ImageFile> file(VN_ImageOpenFile(path, /*format=*/nullptr));
    if (!file)
        return false;
    if (file->readHeader() && file->width > 0 && file->height > 0) {
        VN_ImageABGR image(file->width, file->height);
        static uint8_t present; // its address stands for the channels to allocate
        // This picture is never read. It only tells vn_newPlanes which channels are wanted: red,
        // green and blue, but no alpha.
        VN_Picture like = {};
        like.red = like.green = like.blue = &present;
        const vn_Planes planes = vn_newPlanes(like, file->width, file->height);
        // On success the planes pass to the picture and the caller must dispose of them. Otherwise
        // they are freed below, and the picture stays as it was.
        if (planes[0] && file->readImage(&image)) {
            *picture = {int16_t(file->width),
                        int16_t(file->height),
                        1,
                        VN_FIELD_BOTH,
                        0,
                        planes[0],
                        planes[1],
                        planes[2],
                        nullptr};
            for (int y = 0; y < file->height; ++y)
                for (int x = 0; x < file->width; ++x) {
                    // Turns the rows over: of 4 rows, y 0 goes to row 3 and y 3 to row 0.
                    const size_t index = size_t(file->height - 1 - y) * size_t(file->width) + size_t(x);
                    image.getPixel(x, y, planes[0] + index, planes[1] + index, planes[2] + index, nullptr);
                }
        } else {
            std::ranges::for_each(planes, free);
        }
    }
    file->close();
    // Only the successful path sets the red plane, so the caller has to pass a zeroed picture.
    return picture->red != nullptr;
}

void vn_fileShow(const char *path, int pixelRatio)
{
    vn_statusWork((std::string("Loading ") + path + "...").c_str());
    VN_Picture picture = {};
    if (!(vn_isForeignImage(path) ? readForeignImage(path, &picture) : VN_pictureRead(path, &picture)))
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot read %s ...", path);
    // The conversion builds a second picture. The field is disposed of whether or not that worked,
    // and the full picture then takes its place for the single dispose at the end.
    if (!isWhole(picture)) {
        VN_Picture fullPicture;
        const bool isConverted = VN_pictureField2Full(&picture, nullptr, VN_EVEN_ON_TOP, &fullPicture);
        VN_pictureDispose(&picture);
        if (!isConverted)
            return;
        picture = fullPicture;
    }
    if (pixelRatio && picture.ratio > 0 && picture.ratio != 1)
        VN_scalePictureX(&picture, picture.ratio);
    // The temporary object is destroyed at the end of this statement, so the wait for the click
    // happens here, before the picture is disposed of.
    vn_ScreenPicture().show(picture);
    VN_pictureDispose(&picture);
}

void vn_sequenceShow(const char *path, int endFrame, int pixelRatio)
{
    std::string name = path;
    VN_Picture first = {};
    // The first picture is read just to learn how the files store frames: whole, or as fields, and
    // then which field comes first. The loop reads it again as part of its frame.
    if (!VN_pictureRead(name.c_str(), &first))
        return vn_printMessage(VN_SEVERITY_ERROR, "Cannot read %s", path);
    const vn_FrameFiles files = isWhole(first)                  ? VN_FRAME_WHOLE
                                : first.fields == VN_FIELD_EVEN ? VN_FRAME_2_FIRST
                                                                : VN_FRAME_1_FIRST;
    VN_pictureDispose(&first);

    int numbers[2] = {};
    // A name without a number is no sequence, so the file is shown alone.
    if (vn_getSequenceNumber(name.c_str(), ".pic", &numbers[0], &numbers[1]) == 0)
        return vn_fileShow(path, pixelRatio);
    const int start = numbers[0];
    name = vn_removeFileExtension(name.data(), /*stripNumbers=*/1, ".pic");

    // Declared outside the loop so that all frames share one window and the user is asked once,
    // after the last of them.
    vn_ScreenPicture screen;
    // An end below the start means an open end: start 5 and endFrame 0 run until a frame can't be
    // read. With a real end such as 9, an unreadable frame is skipped and the next one tried.
    for (int frame = start; (endFrame < start || frame <= endFrame) && !screen.isPressed(); ++frame) {
        VN_Picture picture = {};
        if (!vn_readFrame(name, frame, files, &picture)) {
            if (endFrame < start)
                break;
            continue;
        }
        if (pixelRatio && picture.ratio > 0 && picture.ratio != 1)
            VN_scalePictureX(&picture, picture.ratio);
        screen.show(picture, frame);
        VN_pictureDispose(&picture);
    }
}
