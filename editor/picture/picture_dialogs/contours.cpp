// Converts outlines in pictures to splines of the scene

#include "core/picture/contours.h"

#include <stdint.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/geometry/fitting.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/picture/picture.h"
#include "core/system/long_work.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "dialogs/contours.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/file_lists.h"
#include "platform/gl/gl.h"

// Adds a curve, centred on the position of its model. The picture is 12 units wide, and its centre is at that of the
// scene.
static void addSpline(std::vector<VN_Vector> outline, const VN_Picture &picture)
{
    // nbPoints is the index of the last point, one less than their count, so corners[nbPoints]
    // below is still inside its vector. The contour borrows the outline's memory, which therefore
    // has to last until the fit is done.
    my_contour contour = {int32_t(outline.size()) - 1, outline.data()};
    std::vector<int16_t> corners(outline.size());
    VN_findDiscontinuity(&contour, corners.data());
    // The fit needs some corners to start from.
    for (int quarter = 0; quarter <= 4; ++quarter)
        corners[size_t(contour.nbPoints) * size_t(quarter) / 4] = 1;
    VN_Spline *spline = VN_bezierFitContour(&contour, corners.data());
    if (!spline || spline->nbKey == 0)
        return VN_splineDispose(&spline);

    // Pixels per scene unit: 100 for a picture 1200 pixels wide.
    const float unit = float(picture.width) / 12, halfHeight = float(picture.height) / 2;
    // The box encloses the keys' positions; the handles don't count.
    VN_Vector low = spline->keys[0].position, high = low;
    for (int i = 0; i < spline->nbKey; ++i) {
        const VN_Vector &p = spline->keys[i].position;
        low = {std::min(low.x, p.x), std::min(low.y, p.y), 0};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), 0};
    }
    const VN_Vector middle = {(low.x + high.x) / 2, (low.y + high.y) / 2, 0};
    // Handles move and shrink together with their keys, otherwise the curve would change its
    // shape.
    for (int i = 0; i < spline->nbKey; ++i)
        for (VN_Vector *p :
             {&spline->keys[i].inHandle, &spline->keys[i].position, &spline->keys[i].outHandle})
            *p = {(p->x - middle.x) / unit, (p->y - middle.y) / unit, 0};
    VN_splineTouch(spline);

    __VN_Model *model = VN_modelAllocate("spline");
    VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
    // In a picture of 1200 by 600 pixels, a middle of (600, -300) gives the position (0, 0).
    const VN_Vector position = {middle.x / unit - 6, (middle.y + halfHeight) / unit, 0};
    VN_modelSetTranslation(model, &position, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    vn_addNewModel(model);
}

// Returns false if the user stops it.
static bool extract(const std::string &file, float threshold, int fewestPoints, int gap)
{
    VN_Picture picture = {};
    // An unreadable file isn't a stop by the user: the remaining files still get their turn.
    if (!VN_pictureRead(file.c_str(), &picture))
        return true;
    const std::vector<std::vector<VN_Vector>> outlines = vn_traceContours(picture, threshold, gap);
    if (outlines.empty())
        displayStatusWarning("No contour extracted!");
    const vn_LongWork work(
        ("Converting the " + std::to_string(outlines.size()) + " contours into curves").c_str());
    // The stop is tested before each outline, and curves added until then stay in the scene. An
    // outline needs more points than the given number: with 3, it takes at least 4.
    for (const std::vector<VN_Vector> &outline : outlines)
        if (!vn_isWorkStopped() && int(outline.size()) > fewestPoints)
            addSpline(outline, picture);
    // Once for all new models, also after a stop.
    vn_checkScene();
    VN_pictureDispose(&picture);
    return !vn_isWorkStopped();
}

// Asks for the settings once for all files.
static void askAndExtract(const VN_Textlist &files)
{
    using enum dialogs::contours::Item;
    float threshold = 0;
    int fewestPoints = 0, gap = 0;
    const auto nothing = [](auto...) {};
    if (!vn_runDialog(DIALOG, nothing, nothing, [&](__VN_Dialog *dialog) {
            // Input below the minimum is raised to it, so empty or negative fields still give
            // usable settings.
            threshold = std::max(VN_getTexedFloat(dialog, THRESHOLD), 0.01f);
            fewestPoints = std::max(VN_getTexedLong(dialog, FEWEST), 3);
            gap = std::max(VN_getTexedLong(dialog, GAP), 1);
        }))
        return;
    for (int i = 0; i < files.count; ++i) {
        // The entries come without the suffix, which is added just for the message.
        const std::string file = files.entries[i].text;
        vn_statusWork(("Extracting the contours from " + file + ".pic...").c_str());
        // A stop ends the work for all remaining files, too.
        if (!extract(file, threshold, fewestPoints, gap))
            return;
    }
}

void vn_dialogExtractContours()
{
    VN_Textlist *files = VN_dialogFileNameGet(".pic", "", /*multiple=*/1);
    try {
        if (files && files->count > 0)
            askAndExtract(*files);
    } catch (const gl::NoInput &) { // no further input can come
    }
    // Also reached after NoInput, so the list is released on each way out.
    VN_textListDispose(&files);
}
