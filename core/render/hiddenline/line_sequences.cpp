// Renders sequences of frames into line files.

#include "core/matter/render/rencontrol.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "core/render/hiddenline.h"
#include "core/render/hiddenline/line_view.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/render/linefile.h"
#include "core/render/view_sequence.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

static bool writeHiddenLines(const char *file, bool allEdges)
{
    // With VN_standaloneRenderer set there is no view, and null is passed on to
    // vn_findLinesInSight.
    __VN_Grafport *view = VN_standaloneRenderer ? nullptr : vn_viewOfLines();
    vn_LinesInSight linesInSight;
    // Each step runs only if the one before succeeded, so no file is written unless the lines were
    // found.
    return (view || VN_standaloneRenderer) && vn_findLinesInSight(view, allEdges, &linesInSight) &&
           vn_writeLinesInSight(file, linesInSight);
}

int VN_sequenceHiddenLine(int allEdges)
{
    if (!VN_defaultControl.outtofil) {
        VN_displayStatusError("Hidden lines only go into files.");
        return 0;
    }
    return vn_eachDrawnFrame(VN_DRAWN_LINES,
                             [=](const char *name) { return writeHiddenLines(name, allEdges != 0); });
}

// ---- Wireframe

static const VN_Camera *chooseCamera(__VN_Grafport **view)
{
    // The view stays null here, which makes vn_LineView reset pan and zoom and take the aspect
    // from VN_defaultControl.
    if (VN_standaloneRenderer)
        return VN_getRenderCamera(/*verbose=*/0);
    // If this leaves no view, VN_mdlPers takes its place. If that is null as well, the caller gets
    // no camera and refuses to render.
    VN_windowViewGetHilite(view);
    if (!*view)
        *view = VN_mdlPers;
    return *view ? (*view)->camera : nullptr;
}

int VN_sequenceWireFrame()
{
    __VN_Grafport *view = nullptr;
    const VN_Camera *camera = chooseCamera(&view);
    VN_GrafList *list = vn_currentGrafList();
    const char *refusal = !VN_defaultControl.outtofil ? "Wire frames only go into files."
                          : !camera || !list          ? "There is no camera to render with"
                                                      : nullptr;
    if (refusal) {
        VN_displayStatusError(refusal);
        return 0;
    }

    int nbMissing = 0;
    const bool areDrawn = vn_eachDrawnFrame(VN_DRAWN_LINES, [&](const char *name) {
        vn_LineView lineView(view, *camera); // for each frame, since the camera may move
        // A file that can't be opened is only counted: returning true doesn't report it to the
        // frame loop as a failure, but the function still returns 0 at the end.
        if (!vn_linInit(name, &lineView.half)) {
            ++nbMissing;
            return true;
        }
        // Output functions, camera and viewport have to be set before vn_softrefresh sends lines
        // through them. With an aspect of 2, vn_LineView makes `half` 1 by 0.5, so the viewport
        // spans -1 to 1 and -0.5 to 0.5.
        vn_softginit(/*start=*/nullptr, /*clear=*/nullptr, vn_linMove, vn_linDraw);
        vn_softsetcam(lineView.view, &lineView.camera);
        vn_softfviewport(-lineView.half.x, lineView.half.x, -lineView.half.y, lineView.half.y);
        vn_softrefresh(list);
        return vn_linClose() != 0;
    });
    if (nbMissing > 0)
        vn_printMessage(VN_SEVERITY_ERROR, "%d of the frames can't be written", nbMissing);
    return areDrawn && nbMissing == 0;
}
