/*
 * Lets tests write and read pictures as short texts, and paint on them in a session that consists
 * of a single clip. The session is reached through a global pointer, which is valid only between
 * SetUp and TearDown. The second class adds the open dialog and a simulated pointer: pixels are
 * converted to screen positions by the current view, the dialog handles events up to the press on
 * its picture, and then the tool takes over.
 */
#pragma once

#include <functional>
#include <gtest/gtest.h>
#include <utility>
#include <vector>

#include "core/model/view.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/history.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog.h"
#include "tests/editor/dialog_user.h"

// A picture written as text: rows from the top down, separated by "|", with a letter for each grey: "a" is 0, "b" 10
// and so on.
class PaintPicture : public testing::Test
{
  protected:
    void SetUp() override
    {
        session.clip = &session.clips.emplace_back();
        session.clip->colours.palette = vn_defaultPalette();
        // Palette commands and painting share one history, so undo() goes back through both in the
        // order they happened.
        session.clip->colours.sharedUndoSteps = &session.clip->history;
        session.radius = 0;
        vn_paintSession = &session;
    }
    void TearDown() override { vn_paintSession = nullptr; }

    void set(const std::string &rows)
    {
        vn_PaintPicture &picture = session.clip->picture;
        // Without a "|" the whole text is one row: "ab" gives a width of 2 and a height of 3 / 3 =
        // 1. For "aaaa|aaaa|aaaa" it is 15 / 5 = 3 rows. All rows must be equally long.
        const int width = int(std::min(rows.find('|'), rows.size())),
                  height = int(rows.size() + 1) / (width + 1);
        picture = {width, height, std::vector<uint32_t>(size_t(width) * size_t(height))};
        // The first row of the text is the highest y. The factor 0x010101 copies the level into
        // all three colours: "c" becomes 0xff141414.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                picture.at(x, height - 1 - y) =
                    0xff000000 | uint32_t(10 * (rows[size_t(y * (width + 1) + x)] - 'a')) * 0x010101;
    }
    // The shift selects the byte that is read, 0 being the lowest one. Levels are rounded down to
    // tens, so 120 to 129 all give "m".
    std::string rows(int shift = 0) const
    {
        const vn_PaintPicture &picture = session.clip->picture;
        std::string text;
        for (int y = picture.height - 1; y >= 0; --y) {
            for (int x = 0; x < picture.width; ++x)
                text += char('a' + (picture.at(x, y) >> shift & 255) / 10);
            text += y > 0 ? "|" : "";
        }
        return text;
    }

    // Runs work as one undo step. Changes made by set() are outside of it and aren't recorded.
    template <class Work>
    void step(Work work)
    {
        vn_paintStartRemember(session.clip->history);
        work();
        vn_paintStopRemember(session.clip->history);
    }
    void undo() { VN_gamesUndo(&session.clip->history); }
    void redo() { VN_gamesRedo(&session.clip->history); }

    vn_PaintSession session;
};

// The same in the dialog
class PaintPictureView : public PaintPicture
{
  protected:
    void SetUp() override
    {
        PaintPicture::SetUp();
        user.begin();
        user.readsMessages = true;
        session.dialog = VN_dialogOpen(dialogs::texture_paint::DIALOG);
        ASSERT_TRUE(session.dialog);
        VN_rgbmode = VN_rgbActive = 1;
        VN_dialogDraw(session.dialog);
        set("aaaa|aaaa|aaaa");
        // Fits the picture that was just set. A test that sets one of another size afterwards
        // keeps this view.
        vn_paintViewFit();
    }
    // Undoes SetUp in reverse order: the dialog closes while the simulated user and the session
    // still exist.
    void TearDown() override
    {
        VN_dialogClose(session.dialog);
        VN_rgbmode = VN_rgbActive = 0;
        user.end();
        PaintPicture::TearDown();
    }

    static gl::Step pointAt(int x, int y)
    {
        const auto [left, low] = vn_paintToScreen(x, y);
        // One screen pixel inside the corner, so that the position doesn't lie on the border
        // between two pixels.
        return gl::pointer(left + 1, low + 1);
    }
    // Drags with the left button over these pixels of the picture.
    void drag(const std::vector<std::pair<int, int>> &path, const std::function<void()> &tool)
    {
        std::vector<gl::Step> steps = {pointAt(path[0].first, path[0].second), gl::press(gl::LEFTMOUSE)};
        for (const auto &[x, y] : path)
            steps.push_back(pointAt(x, y));
        steps.push_back(gl::release(gl::LEFTMOUSE));
        gl::play(steps);
        while (VN_dialogHandleEvent(session.dialog)->code != dialogs::texture_paint::PICTURE) {
        }
        tool();
    }
    // Returns the displayed colour in the centre of a pixel.
    static uint32_t seen(int x, int y)
    {
        const auto [left, low] = vn_paintToScreen(x, y);
        uint32_t pixel = 0;
        // Both corners are the same point, so exactly one value is written to pixel.
        gl::readdisplay(left + vn_paintView.zoom / 2, low + vn_paintView.zoom / 2,
                        left + vn_paintView.zoom / 2, low + vn_paintView.zoom / 2, &pixel);
        return pixel & 0xffffff;
    }

    DialogUser user;
};
