// Writes a view as a PostScript page: its lines, or the filled outlines of its faces.

#include <errno.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "core/geometry/face/face_curves.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/question.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "dialogs/postscript_options.h"
#include "draw/view_projection.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/message_field.h"
#include "editor/view/postscript.h"
#include "editor/view/view.h"

// Turns the highlighted view into a PostScript page, either as stroked lines or as filled face
// outlines. Both ways go through writePage, which opens the file, writes the prologue, fits a copy
// of the camera to the page and then runs the drawing function it was given. Lines come back from
// the soft pipeline through moveTo and drawTo, while outlines are transformed and written by
// writePoint. The options, the open file, the path length and the area are shared static state, so
// one page has to be finished before the next begins.
static struct {
    int x1 = 90, x2 = 575, y1 = 76, y2 = 715; // in points
    bool landscape = true, showsName = false;
    int copies = 1;
    std::string included; // a file that is copied into each page, with the user's own procedures
} options;

// Borrowed from the NewFile in writePage, which sets it before any drawing; nothing here closes
// it.
static FILE *page;
static int pathLength;
static VN_Frect area; // the page's area in view orientation

// ---- Writing ----

static void write(float x, float y, const char *command)
{
    // In landscape, area holds page y as its horizontal range and page x, reversed, as its
    // vertical one. Swapping therefore turns the picture by 90 degrees without mirroring it: with
    // the default options the view's lower left corner arrives as (76, 575) and is written as
    // "575.0 76.0", the lower right corner of the page.
    if (options.landscape)
        std::swap(x, y);
    const PlainNumbers plain;
    fprintf(page, "%1.1f %1.1f %s\n", double(x), double(y), command);
}

// Printers limit the length of a path.
static void moveTo(float x, float y)
{
    constexpr int longest = 400;
    // A path is split only here, because stroke also discards the current point, which the
    // following "m" sets again. Once 401 points are counted, the next move strokes them and counts
    // itself as the first point of a new path.
    if (pathLength++ > longest) {
        fputs("stroke\n", page);
        pathLength = 1;
    }
    write(x, y, "m");
}

static void drawTo(float x, float y)
{
    // Only counts: a stroke at this place would leave the "l" without a current point. A long
    // chain of lines can thus exceed the limit until the next move.
    ++pathLength;
    write(x, y, "l");
}

static int beginPage()
{
    // The frame lies one point outside the area, by default from (89, 75) to (576, 716), so that
    // it doesn't cover lines at the picture's edge.
    const int x1 = options.x1 - 1, x2 = options.x2 + 1, y1 = options.y1 - 1, y2 = options.y2 + 1;
    fputs("%!\n/c {curveto} def\n/l {lineto} def\n/m {moveto} def\n0.1 setlinewidth\n", page);
    fprintf(page, "%d %d m\n%d %d l\n%d %d l\n%d %d l\n%d %d l\nstroke\n", x1, y1, x2, y1, x2, y2, x1, y2, x1,
            y1);
    // The counter is static and would otherwise still hold the points of the previous page.
    pathLength = 0;
    return 1;
}

static void endPage()
{
    // The first stroke draws the path that moveTo and drawTo left open. The number of copies has
    // to be set before showpage, which prints the page.
    fprintf(page, "stroke\n/#copies %d def\nshowpage\n", options.copies);
}

// Copies the file byte for byte. An empty path or a file that can't be opened adds nothing, and
// the page is still written.
static void include(const std::string &path)
{
    FILE *file = path.empty() ? nullptr : fopen(path.c_str(), "r");
    if (!file)
        return;
    char buffer[4096];
    while (const size_t length = fread(buffer, 1, sizeof buffer, file))
        fwrite(buffer, 1, length, page);
    fclose(file);
}

// Escapes a name, so that it can't end the PostScript string around it.
static std::string escaped(const std::string &text)
{
    std::string safe;
    for (const char c : text) {
        if (c == '(' || c == ')' || c == '\\')
            safe += '\\';
        // Control characters become spaces. The cast matters where char is signed: bytes from 128
        // up would be negative there and be replaced too.
        safe += (unsigned char)c < ' ' ? ' ' : c;
    }
    return safe;
}

// Opens a page, fits the view's camera to it and calls draw().
template <class Draw>
static bool writePage(__VN_Grafport *view, const char *path, const Draw &draw)
{
    NewFile target(path);
    page = target.file();
    if (!page) {
        vn_printMessage(VN_SEVERITY_ERROR, "%s : %s", strerror(errno), path);
        return false;
    }
    vn_softginit(beginPage, nullptr, moveTo, drawTo, endPage);
    if (options.showsName) // the included file may have a showname of its own
        fprintf(page, "/showname {/Helvetica findfont 10 scalefont setfont %d %d m show} def\n", options.x1,
                options.y1 - 14);
    // Has to follow the prologue and the default showname, so that the user's procedures can
    // replace them, and precede the call of showname, so that the replacement is used.
    include(options.included);
    if (options.showsName)
        fprintf(page, "( %s ) showname\n", escaped(path).c_str());

    const float width = std::fabs(float(options.x2 - options.x1)),
                height = std::fabs(float(options.y2 - options.y1));
    // A copy, so that the aspect of the page doesn't change the view on the screen. It lives until
    // draw() has returned.
    VN_Camera camera = *view->camera;
    if (options.landscape) {
        // With the default options the sides are 485 and 639 points, which gives an aspect of
        // about 1.32 in landscape and 0.76 in portrait.
        camera.aspect = height / width;
        area = {float(options.y1), float(options.y2), float(options.x2), float(options.x1)};
    } else {
        camera.aspect = width / height;
        area = {float(options.x1), float(options.x2), float(options.y1), float(options.y2)};
    }
    vn_softfviewport(area.left, area.right, area.bottom, area.top);
    vn_softsetcam(view, &camera);
    draw();
    vn_softgexit();
    // The page counts as written only if keep() succeeds, after all output is done.
    if (target.keep())
        return true;
    vn_printMessage(VN_SEVERITY_ERROR, "%s can't be written", path);
    return false;
}

// A view without a list still gives a page, with just the frame and what the options add.
int VN_postscriptRefresh(__VN_Grafport *view, const char *path)
{
    return writePage(view, path, [=] {
        if (VN_GrafList *list = vn_viewGrafList(view))
            vn_softrefresh(list);
    });
}

// ---- Outlines ----

static void writePoint(const VN_Vector &point, const char *command)
{
    float seen[4] = {point.x, point.y, point.z, 1};
    vn_softxfpt(seen);
    // Maps -1 to 1 onto the area: in portrait with the default options, 0 becomes 90 + 0.5 * 485 =
    // 332.5. The fourth coordinate isn't used; VN_packageDump admits orthographic views only.
    float x = area.left + (seen[0] + 1) / 2 * (area.right - area.left),
          y = area.bottom + (seen[1] + 1) / 2 * (area.top - area.bottom);
    if (options.landscape)
        std::swap(x, y);
    const PlainNumbers plain;
    fprintf(page, "%8.5f %8.5f%s", double(x), double(y), command);
}

static void writeOutline(VN_Spline *spline)
{
    VN_Spline *curve = VN_splineConvertToBezier(spline);
    if (!curve)
        return;
    for (int i = 0; i < curve->nbKey; ++i) {
        // The remainder closes the outline: with three keys the curves run from 0 to 1, 1 to 2 and
        // 2 to 0. Each takes the out handle of its first key, then the in handle and position of
        // the next, in the order curveto expects.
        const VN_SplineKey &key = curve->keys[i], &next = curve->keys[(i + 1) % curve->nbKey];
        if (i == 0)
            writePoint(key.position, " m\n");
        writePoint(key.outHandle, " ");
        writePoint(next.inHandle, " ");
        writePoint(next.position, " c\n");
    }
    // The converted curve belongs to this function; the face keeps its own spline.
    VN_splineDispose(&curve);
}

static void writeFace(__VN_Model *model)
{
    auto *face = static_cast<VN_Face *>(model->definition);
    // A line break in the name would end the PostScript comment and make the rest run as code, but
    // escaped() turns it into a space.
    fprintf(page, "%%\n%% code for model: %s\n%%\nnewpath\n",
            escaped(model->name ? model->name : "").c_str());
    VN_softpushmatrix();
    VN_softmultmatrix(model->gmat);
    // All outlines of a face go into one path before the single fill. Inner outlines that run the
    // opposite way thus stay open as holes, as in letters.
    vn_eachFaceSpline(face, writeOutline);
    fputs("fill\n", page);
    VN_softpopmatrix();
}

// Calls visit for the models that have outlines.
template <class Visit>
static void eachFace(__VN_Grafport *view, const Visit &visit)
{
    const VN_GrafList *list = vn_viewGrafList(view);
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            vn_eachShownPart(model, [&](__VN_Model *part) {
                // writeFace relies on this test and casts the definition without checking it
                // again.
                if (part->type == VN_MODELTYPE_FACE && part->definition &&
                    static_cast<VN_Face *>(part->definition)->isSpline)
                    visit(part);
            });
}

// ---- What the user asks for ----

static __VN_Grafport *chosenView()
{
    __VN_Grafport *view = nullptr;
    VN_windowGetHilite(&view);
    if (!view)
        VN_systemNotice("hilite a window please", "", "");
    return view;
}

static std::string choosePath()
{
    char *name = VN_getFileName(".ps", "output", "Filename:", "PostScript");
    // An empty path stands for both a cancelled dialog and a refused replacement, and callers then
    // stop without a message.
    const std::string path = name ? std::string(name) + ".ps" : "";
    free(name);
    return path.empty() || vn_mayReplace({path}) ? path : "";
}

void VN_postscriptDump()
{
    __VN_Grafport *view = chosenView();
    const std::string path = view ? choosePath() : "";
    if (!path.empty() && VN_postscriptRefresh(view, path.c_str()))
        vn_statusSaved(path.c_str());
}

void VN_packageDump()
{
    __VN_Grafport *view = chosenView();
    if (!view)
        return;
    if (view->camera->mode != VN_CAMERA_ORTHOGRAPHIC)
        return VN_systemNotice("Works only with orthogonal view.",
                               "Click the letter in the title of one, like FRONT.", "");
    bool hasFaces = false;
    // Uses the same filter as the writing below, and runs before the user is asked for a name, so
    // that no page without outlines is made.
    eachFace(view, [&](__VN_Model *) { hasFaces = true; });
    if (!hasFaces)
        return VN_systemNotice(
            "There is nothing to write:", "only faces from splines, like texts, have outlines.", "");
    const std::string path = choosePath();
    if (!path.empty() && writePage(view, path.c_str(), [=] { eachFace(view, writeFace); }))
        vn_statusSaved(path.c_str());
}

void VN_setPostscript()
{
    using enum dialogs::postscript_options::Item;
    vn_runDialog(
        DIALOG,
        [](__VN_Dialog *dialog) {
            VN_setStateItem(dialog, LANDSCAPE, options.landscape);
            VN_setStateItem(dialog, SHOW_NAME, options.showsName);
            VN_setStateItem(dialog, INCLUDE, !options.included.empty());
        },
        [](__VN_Dialog *dialog, int item) {
            // Relies on the switches having consecutive item numbers from LANDSCAPE to INCLUDE.
            if (item >= LANDSCAPE && item <= INCLUDE)
                vn_flipItem(dialog, item);
        },
        [](__VN_Dialog *dialog) {
            options.x1 = VN_getTexedLong(dialog, X1);
            options.x2 = VN_getTexedLong(dialog, X2);
            options.y1 = VN_getTexedLong(dialog, Y1);
            options.y2 = VN_getTexedLong(dialog, Y2);
            // The sign is dropped and zero becomes one: -3 gives 3 copies. The inner limit comes
            // first because abs() of the lowest int would overflow.
            options.copies = std::max(std::abs(std::max(VN_getTexedLong(dialog, COPIES), -9999)), 1);
            options.landscape = vn_itemIsOn(dialog, LANDSCAPE);
            options.showsName = vn_itemIsOn(dialog, SHOW_NAME);
            char *text = nullptr;
            if (vn_itemIsOn(dialog, INCLUDE))
                VN_getTexed(dialog, INCLUDED, &text);
            // With the switch off, text stays null and the path becomes empty, which makes
            // include() do nothing.
            options.included = text ? text : "";
            free(text);
        });
}
