// Moves dialogs by their title. They are visible while they move

#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/event.h"
#include "dialogs/flipbook.h"
#include "dialogs/picture_browser.h"
#include "draw/boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

void vn_dialogMoveBy(__VN_Dialog *dialog, int dx, int dy)
{
    dialog->x1 += dx;
    dialog->x2 += dx;
    dialog->y1 += dy;
    dialog->y2 += dy;
    for (int i = 0; i < dialog->nitems; ++i) {
        VN_Scroll &item = dialog->items[i];
        item.x1 += dx;
        item.x2 += dx;
        item.y1 += dy;
        item.y2 += dy;
    }
}

namespace
{
// The pixels of a dialog in the pop-up planes of the main window, which contain only dialogs
class Picture
{
  public:
    explicit Picture(const __VN_Dialog *dialog)
        : width(dialog->x2 - dialog->x1 + 1), height(dialog->y2 - dialog->y1 + 1 + TITLE_HEIGHT),
          pixels(size_t(width) * size_t(height))
    {
        gl::getorigin(&left, &low);
        gl::lrectread(dialog->x1 - left, dialog->y1 - low, dialog->x2 - left, dialog->y2 + TITLE_HEIGHT - low,
                      pixels.data());
    }
    void erase(const __VN_Dialog *dialog) const
    {
        gl::color(0);
        VN_sboxfi(dialog->x1, dialog->y1, dialog->x2, dialog->y2 + TITLE_HEIGHT);
    }
    void put(const __VN_Dialog *dialog) const
    {
        const int x = dialog->x1 - left, y = dialog->y1 - low;
        gl::lrectwrite(x, y, x + width - 1, y + height - 1, pixels.data());
    }

  private:
    int width, height, left = 0, low = 0;
    std::vector<uint32_t> pixels;
};
} // namespace

// Calls move(dx, dy) for each step of the pointer.
template <class Move>
static void followPointer(int x, int y, const Move &move)
{
    while (vn_buttonHeld()) {
        int nowX, nowY;
        VN_getMouse(&nowX, &nowY);
        if (nowX != x || nowY != y)
            move(nowX - x, nowY - y);
        x = nowX;
        y = nowY;
        gl::gsync();
    }
    vn_logRelease();
}

void vn_dialogDrag(__VN_Dialog *dialog, int x, int y)
{
    // These dialogs have views over their icons, which would not move with them.
    if (dialog->number == dialogs::picture_browser::DIALOG || dialog->number == dialogs::flipbook::DIALOG)
        return;

    vn_dialogMoved = 1;
    if (dialog->window != VN_sysid) {
        gl::winset(dialog->window);
        followPointer(x, y, [dialog](int dx, int dy) {
            vn_dialogMoveBy(dialog, dx, dy);
            gl::winmove(dialog->x1, dialog->y1);
        });
        return;
    }
    {
        const vn_DialogDrawing drawing(dialog);
        const Picture picture(dialog);
        followPointer(x, y, [&](int dx, int dy) {
            picture.erase(dialog);
            vn_dialogMoveBy(dialog, dx, dy);
            picture.put(dialog);
        });
    }
    VN_dialogRefresh(); // redraws the dialogs below it
}
