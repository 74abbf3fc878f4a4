/*
 * Extracts a curve from the selected surface at the place under the pointer. vn_extractSpline
 * first requires single selection and a selected patch, face or NURBS surface, then branches on
 * the type of the surface. For a patch or a face, a pick function describes the place in an
 * extraction record, from which vn_modelExtractCurve makes the curve. A NURBS surface skips the
 * record and passes the picked sample to VN_nurbsSrfExtract. The picking needs an event whose data
 * is the view.
 */
#include <algorithm>

#include "core/construction/curve_extraction.h"
#include "core/database/reldata.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/ui/module.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

// ---- The command

// Gets the line of the surface under the pointer. Returns false if there is none that can be extracted.
static bool pickOnPatch(__VN_Grafport *view, const VN_Patch *patch, __VN_ExtractData *extraction)
{
    const int line = VN_splineHitSub(view);
    if (line < 0)
        return false;
    const bool alongV = line >= patch->nbULines;
    extraction->inUDir = alongV;
    // The maximum with 1 avoids a division by zero if the patch has no curve in that direction.
    extraction->location = alongV ? float(line - patch->nbULines) / float(std::max(patch->vCurve, 1))
                                  : float(line) / float(std::max(patch->uCurve, 1));
    return true;
}

static bool pickOnFace(__VN_Grafport *view, __VN_GrafNode *node, const VN_Face *face,
                       __VN_ExtractData *extraction)
{
    // In a face made of splines the hit is already the number of the contour, so no search is
    // needed.
    if (face->isSpline) {
        extraction->holeNo = VN_splineHitSub(view);
        return extraction->holeNo >= 0;
    }
    int sample;
    if (!VN_graflistHitSelectionOnGrafNode(view, &sample, node))
        return false;
    // The samples of the curves are numbered in one sequence, so the counts of earlier curves are
    // subtracted until the rest falls within one. With curves of 40 and 30 samples, sample 50
    // becomes 10 in the second curve, and holeNo is 1.
    for (int i = 0; i < face->nbHoles; ++i) {
        const int samples = vn_nurbsCrvNoSamples(&face->nurbsCurves[i]);
        if (sample < samples) {
            extraction->holeNo = i;
            break;
        }
        sample -= samples;
    }
    return true;
}

void vn_extractSpline(VN_Event *event)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    if (list->multiSelect) {
        VN_systemNotice("To extract a curve,", "you must be in single selection mode.", "");
        return;
    }
    __VN_GrafNode *node = list->lastSelected;
    // A node that was selected last may have been unselected since, and then counts as no surface.
    __VN_Model *surface = node && node->selected ? vn_modelOf(node) : nullptr;
    if (!vn_modelIsSurface(surface) || surface->type == VN_MODELTYPE_MESH || !surface->definition)
        return vn_warnUser("Select a patch, a face or a NURBS surface first.");

    auto *view = static_cast<__VN_Grafport *>(event->data);
    __VN_ExtractData extraction = {};
    // A default that pickOnPatch overwrites. It stays in force for faces.
    extraction.inUDir = 1;
    bool isPicked = false;
    if (surface->type == VN_MODELTYPE_PATCH) {
        isPicked = pickOnPatch(view, static_cast<VN_Patch *>(surface->definition), &extraction);
    } else if (surface->type == VN_MODELTYPE_FACE) {
        isPicked = pickOnFace(view, node, static_cast<VN_Face *>(surface->definition), &extraction);
    } else if (int sample; surface->type == VN_MODELTYPE_NURBS_SURFACE &&
                           VN_graflistHitSelectionOnGrafNode(view, &sample, node)) {
        VN_nurbsSrfExtract(surface, VN_SURFACE_EXTRACT, sample);
        return;
    }
    // The pick is tested first, so an extraction record is used only after a successful pick.
    if (!isPicked || !vn_modelExtractCurve(surface, extraction, /*select=*/true))
        return;

    VN_statusDisplayMessage("Curve extracted", VN_SEVERITY_MODE);
    VN_flashSelected(/*highlight=*/2);
    VN_mdlStatusMessages();
}
