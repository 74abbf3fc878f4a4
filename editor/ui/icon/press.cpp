// Handles the mouse among icons, from a press to its release

#include <algorithm>

#include "core/system/event.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/icon/environment.h"

using namespace gl;

namespace
{
// Turns a mouse press into scrolling, selecting or moving, and returns only when the button is
// released, except for a double press on an icon. vn_iconEnvHandleEvent decides by place: first
// the scroll bars, then a selection rectangle if shift is held, then an icon or the empty ground.
// Each case runs its own loop, which reads the pointer and redraws. Pointer positions are relative
// to the window as it was laid out at the start of the press.
struct Point {
    int x, y;
    bool operator==(const Point &) const = default;
};
} // namespace

static Point pointerIn(const __VN_IconEnv *env)
{
    Point position;
    VN_getMouse(&position.x, &position.y);
    return {position.x - env->windowRect.xmin, position.y - env->windowRect.ymin};
}

// Calls move(dx, dy) for each move of the pointer until the release, once for each frame of the screen
template <typename Move>
static void followPointer(__VN_IconEnv *env, Point from, Move move)
{
    while (vn_buttonHeld()) {
        const Point to = pointerIn(env);
        if (to != from) {
            move(to.x - from.x, to.y - from.y);
            VN_iconEnvDraw(env);
            // Each call thus gets only the movement since the last one, and the callbacks can
            // simply add it up.
            from = to;
        }
        gsync();
    }
}

// Arrows scroll while they are held, even if the pointer doesn't move.
static void scroll(__VN_IconEnv *env, Point pressed)
{
    // Done once before the loop, so that a short click whose button is already up still scrolls.
    vn_uiscrollPairDo(env->scrollPair, pressed.x, pressed.y);
    VN_iconEnvDraw(env);
    while (vn_buttonHeld()) {
        const Point position = pointerIn(env);
        vn_uiscrollPairDo(env->scrollPair, position.x, position.y);
        VN_iconEnvDraw(env);
        gsync();
    }
}

// ---- Selecting with a rectangle, given by its corners in the window

static VN_Irect rectangleOf(Point a, Point b)
{
    return {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)};
}

static VN_Irect trackRectangle(const __VN_IconEnv *env, Point fixed)
{
    const vn_OnIconWindow current(env);
    const VN_Irect &view = env->viewRect;
    const int planes = getdrawmode();
    // The outline goes into the overlay planes, so it can be drawn and erased without redrawing
    // the icons beneath.
    drawmode(PUPDRAW);
    short red, green, blue;
    // Entry 1 of the overlay's colour map is borrowed for the outline, so its former colour is
    // kept and put back at the end.
    getmcolor(/*index=*/1, &red, &green, &blue);
    mapcolor(/*index=*/1, 255, 0, 0);
    // Unlike in useArea, coordinates here count from the window's corner, as pointer positions do,
    // so these can be drawn unchanged.
    viewport(view.xmin, view.xmax, view.ymin, view.ymax);
    ortho2(float(view.xmin) - 0.5f, float(view.xmax) + 0.5f, float(view.ymin) - 0.5f,
           float(view.ymax) + 0.5f);

    // Without any movement the result is a single point, so a click with shift toggles the icon
    // under it.
    Point moving = fixed;
    const auto outline = [&](int colour) {
        color(colour);
        sboxi(fixed.x, fixed.y, moving.x, moving.y);
    };
    while (vn_buttonHeld()) {
        const Point position = pointerIn(env);
        gsync();
        if (position == moving)
            continue;
        // The old outline must be erased before the corner moves, as it can be erased only at its
        // old position.
        outline(0);
        moving = position;
        outline(1);
    }
    outline(0);

    // Must come before the draw mode is restored, because the colour map belongs to the mode that
    // is set.
    mapcolor(/*index=*/1, red, green, blue);
    drawmode(planes);
    return rectangleOf(fixed, moving);
}

static void toggleIn(__VN_IconEnv *env, const VN_Irect &area)
{
    const vn_IconOffset offset = vn_iconEnvOffset(env);
    for (__VN_Icon *icon = env->head; icon; icon = icon->next) {
        const int x = icon->x + offset.x, y = icon->y + offset.y;
        // Touching is enough: an icon from 20 to 70 is toggled by a rectangle from 60 to 200.
        // Names don't count.
        if (x <= area.xmax && x + icon->width >= area.xmin && y <= area.ymax && y + icon->height >= area.ymin)
            icon->selected = !icon->selected;
    }
    VN_iconEnvDraw(env);
}

// ---- Presses on an icon

// If the icon isn't selected yet, all others are deselected.
static void select(__VN_IconEnv *env, __VN_Icon *chosen)
{
    // For an icon that is already selected the loop doesn't run at all, so a whole group stays
    // selected and can be dragged by one member.
    for (__VN_Icon *icon = chosen->selected ? nullptr : env->head; icon; icon = icon->next)
        icon->selected = 0;
    chosen->selected = 1;
    vn_iconToHead(chosen, env);
    VN_iconEnvDraw(env);
}

static void moveSelected(__VN_IconEnv *env, int dx, int dy)
{
    for (__VN_Icon *icon = env->head; icon; icon = icon->next)
        if (icon->selected) {
            // Icon positions and window pixels differ only by an offset, so pointer movements need
            // no scaling.
            icon->x += dx;
            icon->y += dy;
        }
}

__VN_Icon *vn_iconEnvHandleEvent(__VN_IconEnv *env, VN_Event *event)
{
    if (!env || env->window == -1)
        return nullptr;

    vn_iconEnvLayOut(env);
    const Point position = {event->x - env->windowRect.xmin, event->y - env->windowRect.ymin};
    if (vn_uiscrollPairIn(env->scrollPair, position.x, position.y)) {
        scroll(env, position);
        return nullptr;
    }
    if (env->multiSelect && vn_shiftHeld()) {
        toggleIn(env, trackRectangle(env, position));
        return nullptr;
    }

    const VN_Irect &view = env->viewRect;
    // Icons reach beyond the view when scrolled, and their hidden parts must not react to a press.
    const bool isInView = position.x >= view.xmin && position.x <= view.xmax && position.y >= view.ymin &&
                          position.y <= view.ymax;
    const vn_IconOffset offset = vn_iconEnvOffset(env);
    __VN_Icon *icon =
        isInView ? vn_iconFindAt(env->head, float(position.x - offset.x), float(position.y - offset.y))
                 : nullptr;
    if (!icon) {
        followPointer(env, position, [env](int dx, int dy) {
            // Subtracted, so that the icons follow the pointer: 5 pixels to the right lower the
            // scroll by 5, which raises the offset by 5.
            env->scroll.x -= float(dx);
            env->scroll.y -= float(dy);
        });
        return nullptr;
    }

    select(env, icon);
    if (event->type == VN_EVENT_DIALOG_DOUBLE) // `icon` must not be read after its action, which may free it
        return !icon->action || icon->action(icon, env->userData) ? icon : nullptr;
    followPointer(env, position, [env](int dx, int dy) { moveSelected(env, dx, dy); });
    return icon;
}
