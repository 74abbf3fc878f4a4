// The icons of files, folders and pictures: how they look, and the values that they return

#include <stdlib.h>

#include <algorithm>
#include <string>

#include "core/database/playctrl.h"
#include "core/picture/file_icon.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "draw/boxes.h"
#include "editor/ui/icon/environment.h"

using namespace gl;

// Makes the three sorts of icon, draws them and yields their values. Each maker fills a data
// record and passes it to newIcon, which installs the common functions for drawing and measuring
// and the record's own function for freeing. Drawing and measuring tell the sorts apart by the
// icon's kind and by whether it has an image. A new icon has no environment, and it must be added
// to one before it is drawn, since offset and colours come from there. The text functions measure
// in the current window, so the icon window has to be current.
static const char *labelOf(const __VN_Icon *icon)
{
    // Reads the data as a pointer to its first member, whatever the kind. So the label must stay
    // the first member of each data record.
    const char *label = *static_cast<char **>(icon->data);
    return label ? label : "";
}

static const VN_PictIcon *sequenceOf(const __VN_Icon *icon)
{
    // The kind is tested before the cast, because only picture icons have this record as their
    // data.
    const auto *picture =
        icon->kind == VN_ICONTAG_PIC ? static_cast<const VN_PictIcon *>(icon->data) : nullptr;
    return picture && picture->isSequence ? picture : nullptr;
}

static std::string framesOf(const VN_PictIcon *sequence)
{
    return std::to_string(sequence->first) + "-" + std::to_string(sequence->last);
}

// The name is above the picture, and the frames of a sequence are below it.
static VN_Irect extentOf(__VN_Icon *icon)
{
    const VN_PictIcon *sequence = sequenceOf(icon);
    // The wider of the two texts decides, as both are centred on the picture.
    const int textWidth =
        std::max(strwidth(labelOf(icon)), sequence ? strwidth(framesOf(sequence).c_str()) : 0);
    // A text wider than the picture sticks out equally on both sides. With a picture of 50 and a
    // text of 80, left is -15 and the right edge is 65.
    const int left = textWidth > icon->width ? (icon->width - textWidth) / 2 : 0;
    return {left, left + std::max(textWidth, icon->width), sequence ? -1 - getheight() : 0,
            icon->height + getheight() + 1};
}

// ---- Drawing, from the icon's lower left corner

// Draws a box with an outline.
static void drawSheet(int x1, int y1, int x2, int y2, const VN_RGB &fill, const VN_RGB &line)
{
    c3f(&fill.red);
    VN_sboxfi(x1, y1, x2, y2);
    c3f(&line.red);
    sboxi(x1, y1, x2, y2);
}

static void drawSheets(bool isPicture, const VN_RGB &fill, const VN_RGB &line)
{
    // From the rearmost sheet to the front one: (0, 6) to (44, 60), then (3, 3) to (47, 57), then
    // (6, 0) to (50, 54). Together they fill the 50 by 60 that setPicture reserves.
    for (const int back : {6, 3, 0})
        drawSheet(6 - back, back, 50 - back, 54 + back, fill, line);
    if (isPicture) { // draws a question mark
        constexpr int boxes[][4] = {{0, 0, 4, 4},    {0, 6, 4, 12},   {4, 10, 8, 14},
                                    {6, 12, 10, 20}, {-2, 18, 8, 22}, {-4, 16, 0, 20}};
        // No colour is set here or for the lines below: the last sheet has left the line colour
        // current.
        for (const auto &[x1, y1, x2, y2] : boxes)
            VN_sboxfi(25 + x1, 18 + y1, 25 + x2, 18 + y2);
        return;
    }
    for (const int y : {10, 20, 30, 40}) {
        move2i(12, y);
        draw2i(44, y);
    }
}

template <size_t count>
static void drawOutline(const int (&corners)[count][2], const VN_RGB &fill, const VN_RGB &line)
{
    c3f(&fill.red);
    bgnpolygon();
    for (const auto &corner : corners)
        v2i(corner);
    endpolygon();
    c3f(&line.red);
    bgnclosedline();
    for (const auto &corner : corners)
        v2i(corner);
    endclosedline();
}

static void drawFolder(const VN_RGB &fill, const VN_RGB &line)
{
    // The two shapes reach 65 to the right and 48 up, which are the width and height that
    // vn_dirIconMake sets. Change them together.
    constexpr int back[][2] = {{3, 0},   {0, 3},   {0, 43},  {10, 43}, {10, 48},
                               {30, 48}, {30, 43}, {62, 43}, {62, 0}};
    constexpr int front[][2] = {{3, 0}, {3, 40}, {13, 40}, {13, 35}, {33, 35}, {33, 40}, {65, 40}, {65, 0}};
    drawOutline(back, fill, line);
    drawOutline(front, fill, line);
}

// lrectwrite takes positions from the window's corner and ignores the matrix.
static void drawPicture(const __VN_Icon *icon)
{
    const vn_IconOffset offset = vn_iconEnvOffset(icon->env);
    const int x = icon->x + offset.x, y = icon->y + offset.y;
    // Both corners are included, hence the -1: a picture 50 wide at x = 32 ends at 81.
    lrectwrite(x, y, x + icon->width - 1, y + icon->height - 1, icon->image);
}

// A marked text is drawn on a bar, so that it is readable with any colours. Marked are the names of selected icons, and
// the frames of sequences without gaps.
static void drawCentred(const __VN_Icon *icon, const char *text, int y, bool isMarked)
{
    // Gives the same left edge as extentOf for the widest text; x is negative if the text is wider
    // than the picture.
    const int width = strwidth(text), x = (icon->width - width) / 2;
    if (isMarked) {
        c3f(&icon->env->highlight.red);
        // The descender is negative or zero, so subtracting it moves from the baseline to the top
        // of the bar's range, and the bar starts at that height.
        VN_sboxfi(x - 2, y - getdescender(), x + width, y - getdescender() + getheight() - 1);
    }
    c3f(&icon->env->foreground.red);
    cmov2i(x, y);
    charstr(text);
}

static void drawIcon(__VN_Icon *icon)
{
    const __VN_IconEnv *env = icon->env;
    // Selection swaps the two colours, which is enough for folders and sheets, as they are filled.
    const VN_RGB &line = icon->selected ? env->highlight : env->foreground;
    const VN_RGB &fill = icon->selected ? env->foreground : env->highlight;
    pushmatrix();
    translate(float(icon->x), float(icon->y), 0);
    if (icon->image) {
        drawPicture(icon);
        c3f(&line.red);
        sboxi(0, 0, icon->width - 1, icon->height - 1);
        // A picture covers its whole area and shows no fill colour, so a second outline inside the
        // first makes the selection easier to see.
        if (icon->selected)
            sboxi(1, 1, icon->width - 2, icon->height - 2);
    } else if (icon->kind == VN_ICONTAG_DIRECTORY) {
        drawFolder(fill, line);
    } else {
        drawSheets(icon->kind == VN_ICONTAG_PIC, fill, line);
    }

    drawCentred(icon, labelOf(icon), icon->height + getdescender() + 1, icon->selected);
    if (const VN_PictIcon *sequence = sequenceOf(icon))
        drawCentred(icon, framesOf(sequence).c_str(), getdescender() - getheight() - 2, sequence->hasNoGaps);
    popmatrix();
}

// ---- Making

static __VN_Icon *newIcon(int kind, void *data, VN_IconActionFunc action, VN_IconValueFunc value,
                          void (*freeData)(__VN_Icon *))
{
    // The zeroed memory matters: the icon starts unselected, at position 0, outside any list and
    // without an image.
    auto *icon = static_cast<__VN_Icon *>(VN_calloc(1, sizeof(__VN_Icon)));
    icon->kind = VN_Icontag(kind);
    // From here on the record belongs to the icon. freeData must release it and the image, if
    // there can be one, but not the icon itself, which vn_iconEnvFreeIcons frees afterwards.
    icon->data = data;
    icon->action = action;
    icon->value = value;
    icon->draw = drawIcon;
    icon->extent = extentOf;
    icon->freeData = freeData;
    return icon;
}

// Takes the file's own icon or the icon of its kind. Without any, it leaves room for the drawing of paper sheets.
static void setPicture(__VN_Icon *icon, const char *path)
{
    VN_PictureRGBA *picture = VN_getVantIcon(path);
    if (picture && picture->pixels) {
        icon->width = picture->width;
        icon->height = picture->height;
        // The icon takes over the pixels, and its null image goes into the picture instead, so
        // that disposing of the picture below doesn't free pixels that are still drawn.
        std::swap(icon->image, picture->pixels);
    } else {
        icon->width = 50;
        icon->height = 60;
    }
    VN_pictureDisposeRGBA(&picture);
}

static char *fileLabel(const char *path, const char *filter)
{
    // Only the presence of a filter counts here; its text isn't read.
    return filter ? VN_strBaseName(path) : VN_strStripDir(path);
}

__VN_Icon *vn_dirIconMake(const char *path, VN_IconActionFunc action, VN_IconValueFunc value)
{
    auto *folder = static_cast<VN_DirIcon *>(VN_calloc(1, sizeof(VN_DirIcon)));
    *folder = {VN_strStripDir(path), VN_strGetDir(path), stringCopy(path)};
    // Folders are always drawn from lines and never get an image, so there is none to free, unlike
    // in the other two makers.
    __VN_Icon *icon = newIcon(VN_ICONTAG_DIRECTORY, folder, action, value, [](__VN_Icon *made) {
        auto *data = static_cast<VN_DirIcon *>(made->data);
        free(data->label);
        free(data->dir);
        free(data->path);
        free(data);
    });
    icon->width = 65;
    icon->height = 48;
    return icon;
}

__VN_Icon *vn_fileIconMake(const char *path, int kind, VN_IconActionFunc action, VN_IconValueFunc value,
                           const char *filter)
{
    auto *file = static_cast<VN_FileIcon *>(VN_calloc(1, sizeof(VN_FileIcon)));
    *file = {fileLabel(path, filter), VN_strGetDir(path), stringCopy(path), vn_strGetSuffix(path)};
    __VN_Icon *icon = newIcon(kind, file, action, value, [](__VN_Icon *made) {
        auto *data = static_cast<VN_FileIcon *>(made->data);
        free(data->label);
        free(data->dir);
        free(data->path);
        free(data->suffix);
        free(data);
        free(made->image);
    });
    setPicture(icon, path);
    return icon;
}

// Without a filter the label keeps its suffix and so doesn't end in a number: it can't be a sequence.
__VN_Icon *vn_pictIconMake(const char *path, VN_IconActionFunc action, VN_IconValueFunc value,
                           const char *filter)
{
    auto *picture = static_cast<VN_PictIcon *>(VN_calloc(1, sizeof(VN_PictIcon)));
    picture->label = fileLabel(path, filter);
    picture->dir = VN_strGetDir(path);
    picture->suffix = vn_strGetSuffix(path);
    picture->base = VN_strStripSuffix(path);
    // With a filter, "/pics/walk.12.pic" has the label "walk.12" and the base "/pics/walk.12". The
    // number 12 makes it a sequence, and the loop shortens the two texts to "walk" and
    // "/pics/walk". The number must be read before that, while it is still in the label.
    if (const int frame = VN_strGetSeqNum(picture->label); frame >= 0) {
        picture->isSequence = 1;
        vn_pictIconAddFrame(picture, frame);
        // vn_pictIconAddToSeq compares later files with the shortened label, and
        // vn_pictIconStdValue appends a frame number to the shortened base.
        for (char **text : {&picture->label, &picture->base}) {
            char *name = VN_strStripSuffix(*text);
            free(*text);
            *text = name;
        }
    }

    __VN_Icon *icon = newIcon(VN_ICONTAG_PIC, picture, action, value, [](__VN_Icon *made) {
        auto *data = static_cast<VN_PictIcon *>(made->data);
        for (char *text : {data->label, data->dir, data->suffix, data->base})
            free(text);
        free(data->rangeStart);
        free(data->rangeEnd);
        free(data);
        free(made->image);
    });
    setPicture(icon, path);
    return icon;
}

// ---- Values and actions

void *VN_dirIconStdAction(__VN_Icon *icon, void *view)
{
    auto *shown = static_cast<VN_DirView *>(view);
    // The path is complete before the folder is opened, so nothing of the icon is needed once its
    // environment is being refilled.
    char *path = VN_pathNameNew(stringCopy(shown->currentDir), stringCopy(labelOf(icon)));
    VN_dirViewOpenDir(shown, path);
    free(path);
    // With this result, vn_iconEnvHandleEvent reports no icon to its caller after a double press.
    return nullptr;
}

char *vn_fileIconStdValue(__VN_Icon *icon)
{
    // The caller gets its own copy and has to free it, as with the other value functions; the
    // icon's path stays with the icon.
    return stringCopy(static_cast<VN_FileIcon *>(icon->data)->path);
}

char *dirIconStdValue(__VN_Icon *icon)
{
    return stringCopy(static_cast<VN_DirIcon *>(icon->data)->path);
}

// The frame that sequences should return; any negative number stands for VN_frameCurrent.
int32_t vn_sequenceIconFrame = -1;

char *vn_pictIconStdValue(__VN_Icon *icon)
{
    auto *picture = static_cast<VN_PictIcon *>(icon->data);
    const std::string base = picture->base;
    if (!picture->isSequence)
        return stringCopy((base + ".pic").c_str());

    const int wanted = vn_sequenceIconFrame < 0 ? VN_frameCurrent : vn_sequenceIconFrame;
    int frame = wanted;
    if (!VN_pictIconFrameInSeq(picture, frame)) {
        // Doesn't look for the nearest frame. With the ranges 1-5 and 10-20, a wish for 7 gives 1,
        // as does a wish for 0, and a wish for 30 gives 20.
        frame = frame <= picture->last ? picture->first : picture->last;
        const std::string message = "Cannot find frame " + std::to_string(wanted) + " of " + labelOf(icon) +
                                    " using " + std::to_string(frame);
        // The message needs icon->env, so the icon must be in an environment by now. It is drawn
        // at once, since setting it doesn't redraw.
        VN_iconEnvSetMsg(icon->env, message.c_str());
        VN_iconEnvDraw(icon->env);
    }
    // The name is put together again from its parts: base "/pics/walk" and frame 12 give
    // "/pics/walk.12.pic".
    return stringCopy((base + "." + std::to_string(frame) + ".pic").c_str());
}
