/*
 * Reads a whole numbered sequence of pictures into memory, then plays it in a window of its own,
 * steered by the editor's time controls. play() runs load(), which takes the size from the first
 * picture, then open(), which needs that size, and then passes events to handleEvent() until the
 * user ends it. Meanwhile a TimeControls object holds the global playback settings and sends frame
 * changes to show(), which turns a frame number into an index. Drawing depends on the current GL
 * window, so methods select their window first and show() puts the previous one back.
 */
#include "editor/picture/flipbook.h"
#include "editor/anim/playback.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/database/playctrl.h"
#include "core/picture/picture.h"
#include "core/picture/picture_edit.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/devices/tablet.h"
#include "editor/render/rgb_window.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "platform/gl/detail.h"
#include "platform/gl/gl.h"

static constexpr int border = 7; // pixels around the picture

namespace
{

class Flipbook
{
  public:
    explicit Flipbook(const vn_Flipbook &wanted) : book(wanted), zoomX(wanted.zoomX), zoomY(wanted.zoomY) {}
    Flipbook(const Flipbook &) = delete;

    bool play()
    {
        // Loading comes first because the window's size depends on the first picture. A refusal
        // here leaves the time controls as they were.
        if (!load() || !open())
            return false;
        const TimeControls controls(this);
        show(book.first);
        vn_printMessage(VN_SEVERITY_MESSAGE,
                        "FlipBook: %s. The arrows at the lower right play it, Escape ends it.",
                        book.name.c_str());
        // Running out of input leads to the same cleanup below as Escape does.
        try {
            while (handleEvent() && !areAllHeld()) {
            }
        } catch (const gl::NoInput &) { // no further input can come
        }
        vn_statusNoteInput(); // removes the message on how to exit
        // Drops the events still queued, so that input meant for the flipbook doesn't reach the
        // editor.
        gl::qreset();
        // press() may have left another window current, and fitWindow() left the zoom set.
        gl::winset(window);
        gl::rectzoom(1, 1);
        vn_closePicturesWindow(window);
        return true;
    }

  private:
    static bool refuse(const char *reason)
    {
        VN_displayStatusError(reason);
        return false;
    }

    // ---- Frames

    int count() const { return (book.last - book.first) / book.step + 1; }

    bool load()
    {
        // The step is tested first since count() divides by it. With first 1, last 5 and step 10,
        // count() is 4 / 10 + 1 = 1, too few to play.
        if (book.step < 1 || book.last <= book.first || count() < 2)
            return refuse("At least 2 frames to run flipbook !");
        // The last number is reached only if the step leads to it: 1 to 10 by 4 gives 9 / 4 + 1 =
        // 3 pictures, 1, 5 and 9.
        for (int i = 0; i < count(); ++i) {
            const int frame = book.first + i * book.step;
            vn_statusWork(
                ("Reading picture " + book.name + "." + std::to_string(frame) + "... Escape ends it.")
                    .c_str());
            VN_Picture picture = {};
            const bool isThere = vn_readFrame(book.name, frame, book.files, &picture);
            const bool isAdded = isThere ? addFrame(picture, frame) : addMissingFrame(frame);
            VN_pictureDispose(&picture);
            // The function that failed has already told the user why.
            if (!isAdded)
                return false;
            if (areAllHeld() || vn_wasPressed(gl::ESCKEY))
                return refuse("The flipbook was given up");
        }
        return true;
    }

    // A gap gets an entry of zero pixels, because show() finds a picture by its position and later
    // ones would otherwise move up. Without a first picture there is no size to fill in, so that
    // ends the loading.
    bool addMissingFrame(int frame)
    {
        vn_printMessage(frames.empty() ? VN_SEVERITY_ERROR : VN_SEVERITY_WARNING,
                        "Picture %s.%d doesn't exist.", book.name.c_str(), frame);
        if (frames.empty())
            return false;
        frames.emplace_back(frames[0].size());
        return true;
    }

    bool addFrame(const VN_Picture &picture, int frame)
    {
        // The first picture fixes the size for the sequence, so the checks of screen and memory
        // are made once, before more is read.
        if (frames.empty()) {
            width = picture.width;
            height = picture.height;
            // A picture 3000 wide doesn't fit on a screen of 1920 units, but with 2 display pixels
            // for each unit it has 3840 to use.
            if (!fits(zoomX, zoomY) && zoomX == 1 && zoomY == 1)
                detail = gl::detail(); // a display can have several pixels for each screen unit
            if (!fits(zoomX, zoomY))
                return refuse(fits(1, 1) ? "Zoom factors are too large !"
                                         : "Pictures are too large for the screen !");
            // Four bytes a pixel. The 64-bit factor comes first so that the whole product is
            // 64-bit: 300 frames of 1920 x 1080 need 2,488,320,000 bytes, more than an int holds.
            if (!VN_swapSpaceAvailable(int64_t(4) * width * height * count()))
                return refuse("Sequence too large for available swap space.");
        }
        // show() writes width x height pixels from whichever entry it picks, so a smaller one
        // would be read past its end.
        if (picture.width != width || picture.height != height) {
            vn_printMessage(VN_SEVERITY_ERROR, "Frame %d does not have the same size as frame %d", frame,
                            book.first);
            return false;
        }
        frames.push_back(vn_packedPixels(picture));
        return true;
    }

    // ---- The window

    // Only the picture has to fit on the screen, not the frame around it.
    bool fits(int x, int y) const
    {
        return width * x <= (VN_xmaxscreen + 1) * detail && height * y <= (VN_ymaxscreen + 1) * detail;
    }

    VN_Irect area() const
    {
        // Rounded up to whole screen units: 1001 pixels at detail 2 take 501 units.
        const int shownWidth = (width * zoomX + detail - 1) / detail,
                  shownHeight = (height * zoomY + detail - 1) / detail;
        // For a picture of 640 on a screen of 1920, x is 1280 / 2 - 7 = 633, so the picture itself
        // starts at 640. If it fills the screen, x is -7 and the border lies outside.
        const int x = (VN_xmaxscreen + 1 - shownWidth) / 2 - border,
                  y = (VN_ymaxscreen + 1 - shownHeight) / 2 - border;
        return {x, x + shownWidth + 2 * border - 1, y, y + shownHeight + 2 * border - 1};
    }

    bool open()
    {
        const VN_Irect box = area();
        // Both of these calls apply to the next window opened, so they must precede winopen().
        gl::noborder();
        gl::prefposition(box.xmin, box.xmax, box.ymin, box.ymax);
        window = gl::winopen(book.name.c_str());
        if (window < 0)
            return refuse("Cannot open a new window for the flipbook!");
        gl::singlebuffer();
        gl::RGBmode();
        gl::gconfig();
        if (detail > 1)
            gl::finepixels();
        fitWindow();
        return true;
    }

    // Works on the current window, and must run again after each change of its size or the zoom.
    // The half units put whole coordinates at pixel centres. The zoom set last stays in force for
    // the writes in show().
    void fitWindow() const
    {
        gl::reshapeviewport();
        gl::ortho2(-0.5f, float(width * zoomX + 2 * border) - 0.5f, -0.5f,
                   float(height * zoomY + 2 * border) - 0.5f);
        gl::RGBcolor(short(VN_rgbDialDarkR), short(VN_rgbDialDarkG), short(VN_rgbDialDarkB));
        gl::clear();
        gl::rectzoom(float(zoomX), float(zoomY));
    }

    void zoom(int factor)
    {
        // A refused factor leaves the window and the zoom as they are.
        if (!fits(factor, factor))
            return VN_displayStatusError("The pictures would not fit on the screen!");
        zoomX = zoomY = factor;
        const VN_Irect box = area();
        gl::winset(window);
        gl::winposition(box.xmin, box.xmax, box.ymin, box.ymax);
        fitWindow();
        // fitWindow() has cleared the window, so the picture must be drawn again.
        show(VN_frameCurrent);
    }

    void show(int frame)
    {
        // A number between two pictures shows the earlier one: with first 10 and step 5, frame 17
        // gives index 7 / 5 = 1, picture 15. Numbers beyond either end show the picture at that
        // end.
        const int index = std::clamp((frame - book.first) / book.step, 0, int(frames.size()) - 1);
        const int before = gl::winget();
        gl::winset(window);
        const uint32_t *pixels = frames[size_t(index)].data();
        const int low = border * detail;
        // The corners give the size of the source without zoom, as rectzoom() enlarges it while
        // writing.
        if (detail > 1)
            gl::finewrite(low, low, low + width - 1, low + height - 1, pixels);
        else
            gl::lrectwrite(low, low, low + width - 1, low + height - 1, pixels);
        gl::gflush();
        gl::winset(before);
        VN_frameCurrent = frame;
    }

    // ---- Events

    // Makes the time controls work on the flipbook for as long as this object lives.
    class TimeControls
    {
      public:
        // The member initializers below have saved the old settings before this body runs, and the
        // play box is read before it is set.
        explicit TimeControls(Flipbook *played)
        {
            VN_getPlaybox(&frames[0], &frames[1], &frames[2], &frames[3]);
            shown = played;
            vn_showFrameInstead = [](int frame) { shown->show(frame); };
            VN_playBoxMode = 1;
            const vn_Flipbook &book = played->book;
            VN_setPlaybox(book.first, book.first, book.last, book.step);
            // Counted in frame numbers, not pictures: 30 pictures a second with step 2 pass 60
            // numbers.
            VN_frameRate = book.rate * float(book.step);
            VN_stepAdaptive = 1;
            VN_framePause = 0;
            VN_playboxUpdate();
            VN_fsliderDraw(VN_frameCurrent);
        }
        // Runs when play() returns, after the window is closed. The hook is cleared first so that
        // the updates below can't draw there. VN_frameCurrent keeps the last frame shown.
        ~TimeControls()
        {
            vn_showFrameInstead = nullptr;
            VN_playBoxMode = mode;
            VN_setPlaybox(frames[0], frames[1], frames[2], frames[3]);
            VN_frameRate = rate;
            VN_stepAdaptive = isAdaptive;
            VN_framePause = pause;
            VN_playboxUpdate();
            VN_fsliderDraw(VN_frameCurrent);
        }
        TimeControls(const TimeControls &) = delete;

      private:
        // Static because a lambda without captures has no other way to the flipbook. Hence one
        // flipbook can play at a time.
        static inline Flipbook *shown;
        int frames[4];
        const int32_t mode = VN_playBoxMode, isAdaptive = VN_stepAdaptive, pause = VN_framePause;
        const float rate = VN_frameRate;
    };

    static bool areAllHeld()
    {
        if (VN_tabletActive)
            VN_tabletGetData();
        return vn_isPressed(gl::LEFTMOUSE) && vn_isPressed(gl::MIDDLEMOUSE) && vn_isPressed(gl::RIGHTMOUSE);
    }

    // Handles an event. Returns false if the user ends the flipbook.
    bool handleEvent()
    {
        short value = 0, x = 0, y = 0;
        const int device = gl::qread(&value);
        if (vn_requeuesQuit(device))
            return false;
        if (device == gl::KEYBD && value >= '1' && value <= '9')
            zoom(value - '0');
        const bool isButton =
            device == VN_buttonLeft || device == VN_buttonMiddle || device == VN_buttonRight;
        // Escape can arrive as a key or as a character, and either ends the flipbook. Other
        // events, including the digits handled above, let it go on.
        if (!isButton)
            return device != gl::ESCKEY && (device != gl::KEYBD || value != '\033');
        // The pointer's position follows a button event in the queue, x before y. It is taken off
        // for releases too, though only presses act; a coordinate that isn't next in the queue
        // stays 0.
        for (const auto &[valuator, coordinate] : {std::pair(VN_coordx, &x), {VN_coordy, &y}})
            if (gl::qtest() == valuator)
                gl::qread(coordinate);
        if (value)
            press(device, x, y);
        return true;
    }

    static void press(int device, int x, int y)
    {
        gl::winset(VN_sysid);
        switch (VN_activeCanvas ? VN_fndCanvasPart(VN_activeCanvas, x, y) : VN_CANVAS_NONE) {
        case VN_CANVAS_PLAYBOX:
            return VN_playBox(device, x, y);
        case VN_CANVAS_TIMELINE:
            return VN_setTimeline(x);
        case VN_CANVAS_FRAMEBOX:
            return VN_handleCurrentFrame();
        default:
            return;
        }
    }

    const vn_Flipbook book;
    int zoomX, zoomY, width = 0, height = 0, window = -1;
    int detail = 1;                            // display pixels for each screen unit, used only without zoom
    std::vector<std::vector<uint32_t>> frames; // in the format of lrectwrite
};
} // namespace

bool vn_playFlipbook(const vn_Flipbook &book)
{
    // The pictures belong to this temporary object, so their memory is freed on return.
    return Flipbook(book).play();
}
