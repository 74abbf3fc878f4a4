/*
 * Plays line files in a window, either frame by frame or by the clock, and can save the frames as
 * pictures on the way. VN_linShow checks the options, asks before files are replaced, and lets a
 * LinePlayer open the window and play. Playing in steps reads each file just before it is drawn.
 * Timed playback loads all of them first and then picks the frame from the time that has passed.
 * The player borrows the play box and the status line and gives them back in its destructor, while
 * the window stays open for the caller.
 */
#include "editor/render/linefile/playback.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <chrono>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/render/linefile.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/devices/tablet.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

int vn_PlaybackPosition::after(double seconds, double speed) const
{
    // Rounds to the nearest whole number of frames since the clock was started. The count is 64
    // bits wide, so a long playback doesn't overflow it.
    const auto shown = int64_t(seconds * speed + 0.5);
    const auto index = int((base + shown * direction) % count);
    // The remainder takes the sign of the dividend: with 10 frames, base 2 and 5 frames backward,
    // -3 % 10 is -3, which becomes index 7. Direction 0 leaves the base, however much time has
    // passed.
    return index < 0 ? index + count : index;
}

// ---- Saving pictures of the window

void windowStoreInPicture(VN_Picture *picture, const VN_Rect &area, VN_Pixel32 key, bool withAlpha,
                          int source)
{
    // Both corners belong to the area, so columns 0 to 99 are 100 wide.
    const int width = area.x1 - area.x0 + 1, height = area.y1 - area.y0 + 1;
    *picture = {int16_t(width), int16_t(height), 1, VN_FIELD_BOTH, 0, nullptr, nullptr, nullptr, nullptr};
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    gl::readsource(source);
    // On this return the planes are still null. A caller can tell failure by the missing red plane
    // and may dispose of the picture as usual.
    if (gl::lrectread(area.x0, area.y0, area.x1, area.y1, pixels.data()) < int(pixels.size()))
        return VN_displayStatusError("An error occurred while reading the screen!\n"
                                     "The program probably tried to read outside the screen.\n");

    uint8_t **const planes[] = {&picture->red, &picture->green, &picture->blue, &picture->alpha};
    // withAlpha counts as 0 or 1, so the fourth plane is allocated only on request.
    for (int i = 0; i < 3 + withAlpha; ++i)
        *planes[i] = static_cast<uint8_t *>(VN_malloc(pixels.size()));
    // Packed like the pixels that were read, with red in the lowest byte: red 255, green 128 and
    // blue 0 give 0x0080ff.
    const uint32_t background = key.red | uint32_t(key.green) << 8 | uint32_t(key.blue) << 16;
    size_t index = 0;
    // The screen is read from the bottom row up, while the picture begins with the top one. So y
    // runs down as index runs up.
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < width; ++x, ++index) {
            const uint32_t pixel = pixels[size_t(y) * size_t(width) + size_t(x)];
            for (int i = 0; i < 3; ++i)
                (*planes[i])[index] = uint8_t(pixel >> 8 * i);
            // The highest byte is masked out, since the background has just three colours. A pixel
            // of exactly this colour becomes transparent, and the others get the alpha of the key.
            // A line in the background's colour would vanish as well.
            if (withAlpha)
                picture->alpha[index] = (pixel & 0xffffff) == background ? 0 : key.alpha;
        }
}

// ---- Buttons

namespace
{
struct Buttons {
    bool left, middle, right;

    // Adds the buttons as 0 or 1. Playback uses the sum to tell a single button from the chords
    // that end it.
    int count() const { return left + middle + right; }
};
} // namespace

static Buttons readButtons()
{
    if (VN_tabletActive)
        VN_tabletGetData();
    return {vn_isPressed(gl::LEFTMOUSE), vn_isPressed(gl::MIDDLEMOUSE), vn_isPressed(gl::RIGHTMOUSE)};
}

// ---- The window

static uint8_t toByte(float value)
{
    // Cuts off the fraction: 0.5 becomes 127, and just 1 gives 255. The value must lie between 0
    // and 1.
    return uint8_t(255 * value);
}

namespace
{
// One run of the player. open must succeed before play is called, as it reads the bounds that the
// projection needs and opens the window that is drawn into.
class LinePlayer
{
  public:
    LinePlayer(const char *files, const line_options &wanted) : name(files), options(wanted)
    {
        // Notes the scene's frame numbers. The destructor writes them back, also after a refused
        // or failed start.
        VN_getPlaybox(&box[0], &box[1], &box[2], &box[3]);
    }
    ~LinePlayer()
    {
        VN_displayMouse("", "", "");
        VN_displayStatus("");
        VN_setPlaybox(box[0], box[1], box[2], box[3]);
        VN_playboxUpdate();
    }
    LinePlayer(const LinePlayer &) = delete;

    // Returns the window, or -1 if there is none. The first file is read here for its bounds,
    // which then apply to all frames, so the view doesn't jump during playback.
    int open()
    {
        vn_LineDrawing first;
        if (!vn_linRead(fileOf(options.start).c_str(), &first))
            return -1;
        bounds = first.bounds;
        aspect = (bounds.xmax - bounds.xmin) / (bounds.ymax - bounds.ymin);
        // Written as a negation so that it also catches NaN, for which each comparison is false.
        // Bounds without height give infinity, bounds without width 0, and a single point gives
        // NaN.
        if (!(aspect > 0 && isfinite(aspect)))
            return refuse("The line file bounds nothing!\n");
        constexpr int MAX_SIDE = 16384; // side of a canvas
        // The factor yields the longer side: a width of 10000 at an aspect of 0.5 means 20000 rows
        // and is refused. The limit also keeps the sides within the int16_t fields of the picture.
        if (savesPictures() && float(options.width) * std::max(1.0f, 1 / aspect) > MAX_SIDE)
            return refuse("The picture would have more than 16384 pixels a side!\n");

        if (!isOneFile()) { // a single file has no frames, so the play box keeps the scene's
            VN_setPlaybox(options.start, options.start, options.end, options.step);
            VN_playboxUpdate();
        }
        // Position, size and border are wishes for the next window, so they have to be stated
        // before winopen.
        placeWindow();
        gl::foreground();
        if (!options.hasBorder)
            gl::noborder();
        const int window = gl::winopen("showlin");
        if (window < 0)
            return refuse("Unable to open a window!\n");

        // Acts on the current window, which winopen has just made the new one.
        prepareWindow();
        for (const int button :
             {int(gl::LEFTMOUSE), int(gl::MIDDLEMOUSE), int(gl::RIGHTMOUSE), int(gl::ESCKEY)})
            gl::qdevice(button);
        return window;
    }

    void play() { options.isTimed ? playTimed() : playSteps(); }

    // Asks before the saved pictures replace existing files.
    bool mayReplaceFiles() const
    {
        vn_NewFiles files;
        // Counts in 64 bits, so adding the step can't overflow when the end is close to the
        // largest int. If no pictures are saved the list stays empty.
        for (int64_t frame = options.start; savesPictures() && frame <= options.end; frame += options.step)
            files.push_back(vn_withSuffix(pictureOf(int(frame)), "pic"));
        return vn_mayReplace(files);
    }

  private:
    static int refuse(const char *text)
    {
        VN_displayStatusError(text);
        return -1;
    }

    std::string fileOf(int frame) const { return isOneFile() ? name : name + "." + std::to_string(frame); }
    // An end of 0 marks a single file whose name is used as it stands. Otherwise the number is
    // added, as in name.12.
    bool isOneFile() const { return options.end == 0; }
    // Timed playback saves nothing, even if a name for pictures was given.
    bool savesPictures() const { return !options.isTimed && !options.pictures.empty(); }
    std::string pictureOf(int frame) const
    {
        return isOneFile() ? options.pictures : options.pictures + "." + std::to_string(frame);
    }

    // At the width that was asked for
    int wantedHeight() const { return int(float(options.width) / aspect - 0.5f) + 1; }

    // Three ways: a fixed size that the user places, a fixed place, or a window in the middle of
    // the screen that is made smaller if it doesn't fit.
    void placeWindow() const
    {
        const int width = options.width, height = wantedHeight();
        if (options.fit == VN_LINES_SIZED)
            return gl::prefsize(width, height);
        if (options.fit == VN_LINES_PLACED)
            return gl::prefposition(options.x, options.x + width - 1, options.y, options.y + height - 1);

        // These are distances between the first and last pixel, hence the - 1. On a 1280 x 1024
        // screen a square drawing of width 2000 starts with 1278 x 1278. That is too high, so with
        // a border it becomes 963 x 963 at x 158, y 30. The 60 rows that are left out leave room
        // for the border.
        int shownWidth = std::min(width, VN_xmaxscreen) - 1,
            shownHeight = int(float(shownWidth) / aspect + 0.5f);
        if (shownHeight > VN_ymaxscreen) {
            shownHeight = options.hasBorder ? VN_ymaxscreen - 60 : VN_ymaxscreen;
            shownWidth = int(float(shownHeight) * aspect + 0.5f);
        }
        const int x = (VN_xmaxscreen - shownWidth) / 2, y = (VN_ymaxscreen - shownHeight) / 2;
        gl::prefposition(x, x + shownWidth, y, y + shownHeight);
    }

    // ---- Frames

    void prepareWindow() const
    {
        // RGB mode and double buffering take effect with gconfig, so the order matters. save calls
        // this function too, for its canvas.
        gl::RGBmode();
        gl::doublebuffer();
        gl::gconfig();
        gl::reshapeviewport();
        gl::ortho2(bounds.xmin, bounds.xmax, bounds.ymin, bounds.ymax);
        // Smooth lines are drawn with partial alpha at their edges, which shows only if blending
        // is set up with them.
        if (options.isSmooth) {
            gl::linesmooth(gl::SML_ON);
            gl::blendfunction(gl::BF_SA, gl::BF_MSA);
        }
    }

    void showFrame(int frame) const
    {
        // A single file has left the play box alone, so its slider isn't moved either.
        if (!isOneFile())
            VN_fsliderDraw(frame);
    }

    void draw(const vn_LineDrawing &lines) const
    {
        const float *const background = options.background, *const line = options.line;
        gl::RGBcolor(toByte(background[0]), toByte(background[1]), toByte(background[2]));
        gl::clear();
        gl::RGBcolor(toByte(line[0]), toByte(line[1]), toByte(line[2]));
        // Each polyline becomes one connected line. The points are passed as pairs of floats, so y
        // must follow x.
        lines.eachPolyline([](const VN_Fcoor2D *points, int count) {
            gl::bgnline();
            for (int i = 0; i < count; ++i)
                gl::v2f(&points[i].x);
            gl::endline();
        });
    }

    // index: of the frame in the sequence; direction: of playback
    void showTitle(int index, int direction) const
    {
        std::string title = options.hasTitle ? "showlin: " : "";
        title += VN_shortName(name.c_str());
        // Turns the index back into a frame number: start 10, step 5 and index 2 give 20.
        if (options.end > options.start)
            title += "." + std::to_string(options.start + options.step * index);
        // The sign before the speed shows the direction, and a blank stands for a pause.
        if (options.isTimed)
            title += std::string(" ") +
                     (direction > 0   ? '+'
                      : direction < 0 ? '-'
                                      : ' ') +
                     std::to_string(lround(options.fps)) + " fps";
        // Without a title bar the text goes to the status line, but only in timed playback, as
        // playing in steps shows its hint for leaving there.
        if (options.hasTitle)
            gl::wintitle(title.c_str());
        else if (options.isTimed)
            VN_displayStatus(title.c_str());
    }

    // ---- Playing all frames, one after the other

    void playSteps()
    {
        if (!options.hasTitle)
            VN_displayStatus("Click or press Escape to exit.");
        bool saves = savesPictures();
        // The loop advances frame at its end, because there it also decides whether to begin
        // again.
        for (int frame = options.start; frame <= options.end;) {
            if (options.hasTitle)
                showTitle((frame - options.start) / options.step, /*direction=*/0);
            vn_LineDrawing lines;
            if (!vn_linRead(fileOf(frame).c_str(), &lines))
                return;
            draw(lines);
            showFrame(frame);
            // After the first failure nothing more is saved, but the playback goes on. The order
            // of the operands keeps save from being called again.
            saves = saves && save(frame, lines);
            gl::swapbuffers();
            // A single file has no next frame, so it stays until the user leaves.
            if (isOneFile())
                return waitForUser(lines);
            if (userLeaves(lines))
                return;

            frame += options.step;
            // The first pass is over and has saved what was wanted. Further rounds only show the
            // frames. Without a loop, frame stays behind the end and the condition above finishes.
            if (frame > options.end) {
                saves = false;
                if (options.isLoop && gl::inputPossible())
                    frame = options.start;
            }
        }
    }

    void waitForUser(const vn_LineDrawing &lines) const
    {
        while (gl::inputPossible() && !userLeaves(lines))
            ;
    }

    // Returns whether the user has clicked, even shortly, or pressed Escape.
    bool userLeaves(const vn_LineDrawing &lines) const
    {
        // qtest looks at the next event without removing it and gives 0 when the queue is empty.
        while (const int next = gl::qtest()) {
            redrawIfAsked(lines);
            // redrawIfAsked has already removed this event. Reading on here would swallow the one
            // behind it.
            if (next == gl::REDRAW)
                continue;
            short isDown = 0;
            gl::qread(&isDown);
            if (vn_requeuesQuit(next))
                return true;
            // The value is 0 when a button is released. Such events are removed but don't end the
            // playback.
            if (isDown && (next == gl::LEFTMOUSE || next == gl::MIDDLEMOUSE || next == gl::RIGHTMOUSE ||
                           next == gl::ESCKEY))
                return true;
        }
        // Also catches a button that is being held without a new event in the queue.
        return readButtons().count() > 0 || gl::getbutton(gl::ESCKEY);
    }

    void redrawIfAsked(const vn_LineDrawing &lines) const
    {
        if (gl::qtest() != gl::REDRAW)
            return;
        gl::qread(nullptr);
        // The window may have a new size, so the viewport is adapted before the lines are drawn
        // again.
        gl::reshapeviewport();
        draw(lines);
        gl::swapbuffers();
    }

    // Draws the picture in the size that was asked for, since the window can be smaller. Returns false if it can't be
    // written; the user has been told.
    bool save(int frame, const vn_LineDrawing &lines) const
    {
        // The window is noted before the canvas is made, because drawing goes to the canvas from
        // then on. winset returns to the window once the canvas is closed.
        const int window = gl::winget(), width = options.width, height = wantedHeight(),
                  canvas = gl::canvas(width, height);
        prepareWindow();
        draw(lines);
        // A negative alpha means a picture without an alpha channel. The value in the key isn't
        // used then, but toByte needs one that isn't negative.
        const VN_Pixel32 key = {toByte(options.background[0]), toByte(options.background[1]),
                                toByte(options.background[2]), toByte(std::max(options.alpha, 0.0f))};
        VN_Picture picture = {};
        windowStoreInPicture(&picture, {0, 0, int16_t(width - 1), int16_t(height - 1)}, key,
                             options.alpha >= 0, /*source=*/0);
        gl::winclose(canvas);
        gl::winset(window);

        const std::string file = VN_shortName(fileOf(frame).c_str());
        // A name of 57 or more characters is left out, which bounds the length of the comment.
        const std::string comment =
            "Picture created from " + (file.size() < 57 ? file : "a line file") + ".\n";
        // The red plane is missing if the canvas could not be read. No file is written then, and
        // the dispose below has to cope with null planes.
        const bool isWritten =
            picture.red && VN_pictureWrite(pictureOf(frame).c_str(), &picture, comment.c_str());
        VN_pictureDispose(&picture);
        return isWritten;
    }

    // ---- Timed playback

    bool load()
    {
        // Both ends count if the step meets them: 1 to 10 by 3 gives 4 frames, namely 1, 4, 7 and
        // 10.
        const int count = (options.end - options.start) / options.step + 1;
        for (int i = 0; i < count; ++i) {
            const std::string file = fileOf(options.start + i * options.step);
            vn_statusWork((std::string("Loading ") + VN_shortName(file.c_str()) + "...").c_str());
            // The drawing is read straight into the vector, so a failed read leaves an incomplete
            // last entry. The caller must not play the frames after false.
            frames.emplace_back();
            if (!vn_linRead(file.c_str(), &frames.back())) {
                VN_pause(3);
                return false;
            }
            // Loading stops only with all three buttons, while playback ends with two.
            if (readButtons().count() == 3 || vn_wasPressed(gl::ESCKEY))
                return false;
        }
        return true;
    }

    void show(int index, int direction)
    {
        // The rest of the playback works from this member: a new direction starts at it, and
        // redrawing and scrubbing use it. The index must lie within the frames.
        shown = index;
        draw(frames[size_t(index)]);
        showTitle(index, direction);
        gl::swapbuffers();
        showFrame(options.start + index * options.step);
    }

    // The right button plays forward, the left one back, the middle one pauses. Two buttons at once or Escape end the
    // playback.
    void playTimed()
    {
        if (!load())
            return;
        VN_displayMouse("Play backward", "Interrupt playback", "Play forward");
        // Starts at frame 0 and plays forward. Files are no longer read from here on.
        vn_PlaybackPosition position = {int(frames.size()), 0, 1};
        show(/*index=*/0, /*direction=*/1);

        using Clock = std::chrono::steady_clock;
        Clock::time_point started = Clock::now();
        // Each round works out the frame from the clock. If drawing takes long, frames are skipped
        // and the speed stays right.
        while (gl::inputPossible()) {
            const Buttons down = readButtons();
            if (down.count() > 1 || vn_wasPressed(gl::ESCKEY))
                return;

            // At most one button is down here, since two have already ended the playback. With
            // none, the last direction holds, so a pause continues after the middle button is
            // released.
            const int direction = down.right ? 1 : down.left ? -1 : down.middle ? 0 : position.direction;
            if (direction != position.direction) {
                // The shown frame becomes the new base and the clock starts again. Otherwise the
                // time played so far would count in the new direction, and the picture would jump.
                position.base = shown;
                position.direction = direction;
                started = Clock::now();
                showTitle(shown, direction);
            }
            if (down.middle) {
                VN_displayStatus("Press Escape or any 2 mouse buttons to exit.");
                // The direction is 0 by now, so the position stays at this frame until another
                // button starts the clock again.
                position.base = scrub();
                continue;
            }
            const double seconds = std::chrono::duration<double>(Clock::now() - started).count();
            // The files are step frames apart: 30 fps with a step of 2 means 15 files a second.
            const int index = position.after(seconds, double(options.fps) / options.step);
            if (index != shown)
                show(index, direction);
            redrawIfAsked(frames[size_t(shown)]);
        }
    }

    // Moves through the frames with the pointer while the middle button is held: one frame for each 6 pixels. At the
    // edge of the screen, the pointer continues from the opposite side. Returns the last frame shown.
    int scrub()
    {
        constexpr int perFrame = 6;
        const int count = int(frames.size());
        int lastX = gl::getvaluator(gl::MOUSEX);
        for (Buttons down = readButtons(); down.middle && down.count() == 1 && gl::inputPossible();
             down = readButtons()) {
            // The division drops the remainder, so 4 pixels are no step yet. lastX stays as it is
            // then, and slow movements add up until they reach 6.
            const int x = gl::getvaluator(gl::MOUSEX), steps = (x - lastX) / perFrame;
            if (steps != 0) {
                lastX = x;
                // The second addition brings a negative remainder back into range: from frame 1 of
                // 10, 3 steps back give -2 and then 8. The sign of steps also selects the sign in
                // the title.
                show(((shown + steps) % count + count) % count, steps);
            }
            if (x <= 0 || x >= VN_xmaxscreen) {
                // lastX moves along with the pointer, so the jump across the screen doesn't count
                // as a movement. The new place is one pixel inside the edge, or the pointer would
                // jump back at once.
                lastX = x <= 0 ? VN_xmaxscreen - 1 : 1;
                gl::setvaluator(gl::MOUSEX, lastX, 0, VN_xmaxscreen);
            }
        }
        // Discards the events that piled up during the scrubbing, so they aren't taken for new
        // clicks afterwards.
        gl::qreset();
        return shown;
    }

    const std::string name;
    const line_options options;
    // The scene's current, first and last frame and its step, as VN_getPlaybox gave them.
    int box[4] = {};
    VN_FbndChunk bounds = {};
    float aspect = 1;
    std::vector<vn_LineDrawing> frames;
    int shown = 0;
};
} // namespace

int VN_linShow(const char *name, const line_options &options)
{
    const auto refuse = [](const char *format, int value) {
        vn_printMessage(VN_SEVERITY_ERROR, format, value);
        return -1;
    };
    // An end of 0 is allowed, as it marks a single file.
    if (options.end < 0)
        return refuse("End frame %d is invalid!\n", options.end);
    // The step is a divisor and moves the loops forward, so it must be checked before the player
    // exists.
    if (options.step < 1)
        return refuse("Step %d is invalid!\n", options.step);
    if (options.end < options.start)
        return refuse("Start frame bigger than end frame !\n", 0);
    if (options.width < 1)
        return refuse("Width %d is invalid!\n", options.width);

    // From here on, each return runs the destructor, which restores the play box and clears the
    // status line.
    LinePlayer player(name, options);
    // Asked before the window is opened, so a refusal leaves nothing on the screen.
    if (!player.mayReplaceFiles())
        return -1;
    const int window = player.open();
    if (window >= 0)
        player.play();
    // The window is still open when its number is returned, and closing it is left to the caller.
    return window;
}
