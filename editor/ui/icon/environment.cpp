// The window that shows icons, with the directory's name above, a message below, and scroll bars at the left and at the
// bottom

#include "editor/ui/icon/environment.h"

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/alloc.h"
#include "core/system/hardware.h"
#include "core/system/text.h"
#include "platform/irix/clock.h"

using namespace gl;

// Shows icons in a child window placed over one item of a dialog. An environment starts without a
// window; vn_iconEnvOpen creates one and enters it in openEnvironments, where vn_scrollIcons looks
// for the window at a given screen position. vn_iconEnvLayOut turns the window's current size into
// the frame and the view, the scroll pair changes the scroll position, and VN_iconEnvDraw joins
// view and scroll into one offset for the icons. So the layout has to be up to date before
// anything is drawn or compared with the pointer.
static constexpr int MARGIN = 10, TEXT_MARGIN = 11;

__VN_IconEnv *vn_iconEnvMake(const char *name, VN_Irect area, VN_RGB background, VN_RGB foreground,
                             VN_RGB highlight, void *userData)
{
    auto *env = static_cast<__VN_IconEnv *>(VN_calloc(1, sizeof(__VN_IconEnv)));
    if (!env)
        return nullptr;
    // -1 means that no window is open; closing, drawing and event handling all test for it.
    env->window = -1;
    env->windowRect = area;
    env->arrowStep = 10;
    env->background = background;
    env->foreground = foreground;
    env->highlight = highlight;
    env->userData = userData;
    // The scroll pair gets the addresses of these fields, so the environment must stay at the same
    // place in memory while the pair is in use.
    env->scrollPair = vn_uiscrollPairMake(&env->frameRect, &env->frameSize, &env->iconBox, &env->scroll,
                                          &env->arrowStep, background, foreground, highlight);
    vn_iconEnvSetName(env, name);
    return env;
}

void vn_iconEnvFree(__VN_IconEnv **env)
{
    if (!env || !*env)
        return;
    // Closing comes first, because it also takes the environment out of openEnvironments, which
    // would otherwise keep a pointer to freed memory.
    vn_iconEnvClose(*env);
    vn_iconEnvFreeIcons(*env);
    vn_uiscrollPairFree((*env)->scrollPair);
    free((*env)->name);
    free((*env)->message);
    free(*env);
    *env = nullptr;
}

void vn_iconEnvSetName(__VN_IconEnv *env, const char *text)
{
    if (env)
        VN_strSet(&env->name, text);
}

void VN_iconEnvSetMsg(__VN_IconEnv *env, const char *text)
{
    if (env)
        VN_strSet(&env->message, text);
}

void VN_iconEnvSetMultiSelection(__VN_IconEnv *env)
{
    if (env)
        env->multiSelect = 1;
}

int iconEnvGetMultiSelection(__VN_IconEnv *env)
{
    return env && env->multiSelect;
}

__VN_Icon *vn_iconEnvFirstIcon(__VN_IconEnv *env)
{
    // Unlike the setters above, this needs an environment that isn't null.
    return env->head;
}

// ---- The window

// Leaves room for a line of text above and below the icons.
void vn_iconEnvLayOut(__VN_IconEnv *env)
{
    const vn_OnIconWindow measuring(env);
    int x, y, width, height;
    getorigin(&x, &y);
    getsize(&width, &height);
    const int textHeight = getheight() + TEXT_MARGIN;
    env->windowRect = {x, x + width - 1, y, y + height - 1};
    // The maxima keep the frame at least one pixel wide and high in a tiny window. With a width of
    // 15, the right edge is max(5, 11) = 11 and not left of the margin.
    env->frameRect = {MARGIN, std::max(width - MARGIN, MARGIN + 1), textHeight,
                      std::max(height - textHeight, textHeight + 1)};
    env->frameSize = {float(env->frameRect.xmax - env->frameRect.xmin),
                      float(env->frameRect.ymax - env->frameRect.ymin)};
    // Fills in what the scroll bars leave of the frame: visibleSize, which the tidying uses, and
    // viewRect, where icons are drawn and pressed.
    vn_uiscrollPairModView(env->scrollPair, &env->visibleSize, &env->viewRect);
    env->viewRect.xmax -= 2; // so that the outline ends at the ends of the scroll bars
    env->viewRect.ymax -= 2;
}

// Opens the window inside that of the dialog, so that it moves with the dialog
static int openIn(int parent, VN_Irect area, const VN_RGB &background)
{
    const int former = winget();
    winset(parent);
    int x, y;
    getorigin(&x, &y);
    // The area is in screen positions, but a child window is placed relative to its parent: with
    // the parent's origin at 100, a left edge of 130 becomes 30.
    prefposition(area.xmin - x, area.xmax - x, area.ymin - y, area.ymax - y);
    const int window = swinopen(parent);
    if (window != -1) {
        RGBmode();
        doublebuffer();
        // RGBmode and doublebuffer take effect only with this call, so it must come before any
        // drawing.
        gconfig();
        font(VN_irisf);
        frontbuffer(1); // visible at once, before the first icon is read
        c3f(&background.red);
        clear();
        frontbuffer(0);
    }
    winset(former);
    return window;
}

// The environments that have a window now. vn_iconEnvOpen adds to it and vn_iconEnvClose erases
// from it.
static std::vector<__VN_IconEnv *> openEnvironments;

bool vn_scrollIcons(int x, int y, int steps)
{
    for (__VN_IconEnv *env : openEnvironments) {
        // The dialog may have been moved since the last layout, so the rectangle is renewed before
        // it is compared with the screen position.
        vn_iconEnvLayOut(env);
        const VN_Irect &area = env->windowRect;
        if (x < area.xmin || x > area.xmax || y < area.ymin || y > area.ymax)
            continue;
        vn_uiscrollPairScroll(env->scrollPair, steps);
        VN_iconEnvDraw(env);
        return true;
    }
    return false;
}

int vn_iconEnvOpen(__VN_Dialog *dialog, int item, __VN_IconEnv *env)
{
    if (!env || !dialog || item < 1 || item > dialog->nitems || dialog->window <= 0)
        return -1;

    const VN_Scroll &box = dialog->item(item);
    // An environment that is opened again first loses its old window, so it is never listed twice.
    vn_iconEnvClose(env);
    env->window = openIn(dialog->window, {box.x1, box.x2, box.y1, box.y2}, env->background);
    if (env->window != -1) {
        openEnvironments.push_back(env);
        vn_iconEnvLayOut(env);
    }
    VN_iconEnvDraw(env);
    return env->window;
}

void vn_iconEnvClose(__VN_IconEnv *env)
{
    if (!env || env->window == -1)
        return;
    const int former = winget();
    winclose(env->window);
    std::erase(openEnvironments, env);
    // The window that was current before is restored, unless it is the one that has just been
    // closed.
    if (former != env->window)
        winset(former);
    env->window = -1;
}

// ---- Drawing

vn_IconOffset vn_iconEnvOffset(const __VN_IconEnv *env)
{
    // Rounds down, also below zero, so that icons move evenly across the origin: a scroll of 2.5
    // counts as 2, and -2.5 as -3.
    return {env->viewRect.xmin - int(std::floor(env->scroll.x)),
            env->viewRect.ymin - int(std::floor(env->scroll.y))};
}

static void useArea(const VN_Irect &area)
{
    viewport(area.xmin, area.xmax, area.ymin, area.ymax);
    // The half units put whole coordinates at the centres of pixels. An area from 0 to 99 has 100
    // pixels and gets the range -0.5 to 99.5, so one unit is one pixel.
    ortho2(-0.5f, float(area.xmax - area.xmin) + 0.5f, -0.5f, float(area.ymax - area.ymin) + 0.5f);
}

static void drawText(const char *text, int x, int y)
{
    if (!text)
        return;
    cmov2i(x, y);
    charstr(text);
}

void VN_iconEnvDraw(__VN_IconEnv *env)
{
    if (!env)
        return;
    const vn_OnIconWindow drawing(env);
    // The box of all icons is renewed before the scroll bars are drawn, as they take their range
    // from it. This happens even without a window.
    vn_iconListBox(env->head, &env->iconBox);
    env->drawnAt = irix::now();
    if (env->window == -1)
        return;

    const VN_Irect &window = env->windowRect, &frame = env->frameRect, &view = env->viewRect;
    const VN_Irect wholeWindow = {0, window.xmax - window.xmin, 0, window.ymax - window.ymin};
    useArea(wholeWindow);
    c3f(&env->background.red);
    clear();
    c3f(&env->foreground.red);
    drawText(env->name, frame.xmin, frame.ymax + getdescender() + 5);
    drawText(env->message, frame.xmin, 10);
    vn_uiscrollPairDraw(env->scrollPair);

    useArea(view);
    pushmatrix();
    const vn_IconOffset offset = vn_iconEnvOffset(env);
    // The viewport already begins at the view's corner, so that corner is taken out of the offset
    // again.
    translate(float(offset.x - view.xmin), float(offset.y - view.ymin), 0);
    const int textsHeight = 2 * getheight();
    // Goes from the tail to the head, so that the first icon of the list is painted last and lies
    // on top.
    for (__VN_Icon *icon = env->tail; icon; icon = icon->prev) {
        const int y = icon->y + offset.y;
        // Skips icons above or below the view. The allowance of two text lines keeps an icon whose
        // picture is outside but whose name or frame numbers still reach in.
        if (y - textsHeight <= view.ymax && y + icon->height + textsHeight >= view.ymin)
            icon->draw(icon);
    }
    popmatrix();

    useArea(wholeWindow);
    c3f(&env->foreground.red);
    sboxi(view.xmin - 1, view.ymin - 1, view.xmax + 1, view.ymax + 1);
    swapbuffers();
}

void vn_iconEnvDrawSoon(__VN_IconEnv *env)
{
    constexpr double PACE = 0.05;
    // A call that comes too early is dropped, not postponed, so a series of calls must end with
    // VN_iconEnvDraw to show its last state.
    if (irix::now() - env->drawnAt >= PACE)
        VN_iconEnvDraw(env);
}
