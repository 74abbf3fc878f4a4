/*
 * Resolves the number of a picked point to the place where its coordinates are stored, then reads
 * or writes them there. vn_pickedPoint fills the record from a node and a number, and vn_pickPoint
 * first gets these two from a pointer position. The functions that read and move the point test
 * the record in the same order: lattice, spline, curve, and then the model's type. They don't
 * check it again, so pass them only a record for which vn_pickedPoint or vn_pickPoint returned
 * true. The record holds plain pointers into the model and is of no use once that geometry is
 * freed.
 */
#include "editor/model/point_edit/picked_point.h"

#include "core/deform/lattice.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform/edited_points.h"
#include "editor/view/pick.h"

bool vn_pickedPoint(__VN_GrafNode *node, int number, vn_PickedPoint *out)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || number < 0)
        return false;
    *out = {.node = node,
            .model = model,
            .number = number,
            .lattice = nullptr,
            .branch = 0,
            .geometry = nullptr,
            .type = model->type,
            .index = number,
            .control = number,
            .spline = nullptr,
            .handle = 1,
            .curve = nullptr};
    out->lattice = VN_modelLattice(model, &out->branch);
    // With a lattice, the record ends here: `geometry`, `spline` and `curve` stay null, so later
    // code has to test `lattice` first.
    if (out->lattice)
        return number < int(out->lattice->nx) * out->lattice->ny * out->lattice->nz;

    out->geometry = vn_editedGeometry(model);
    int contour = 0;
    if (out->geometry && model->type == VN_MODELTYPE_FACE) {
        auto *face = static_cast<VN_Face *>(out->geometry);
        VN_faceGlobalToLocalIndex(face, number, &contour, &out->index, VN_WITH_HANDLES);
        if (face->isSpline)
            out->spline = vn_faceSpline(face, contour++);
        else
            out->curve = &face->nurbsCurves[contour];
    } else if (model->type == VN_MODELTYPE_SPLINE) {
        out->spline = static_cast<VN_Spline *>(out->geometry);
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        out->curve = static_cast<__VN_NurbsCrv *>(out->geometry);
    }
    if (out->spline) {
        // Takes the handle before the division discards it. Number 7 gives handle 1 and index 2,
        // the key itself; number 6 gives handle 0 of the same key.
        out->handle = out->index % 3;
        out->index /= 3;
    }
    vn_PointRun run;
    out->control = out->index;
    for (int i = 0; i < contour && vn_pointRun(out->geometry, out->type, i, &run); ++i)
        out->control += run.count;
    return vn_pointRun(out->geometry, out->type, contour, &run) && out->index < run.count;
}

bool vn_pickPoint(__VN_Grafport *view, int x, int y, bool onlyTagged, vn_PickedPoint *out)
{
    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    const int number = VN_getNearestPointProjection(view, &node, VN_POINTS_OF_SELECTED, onlyTagged,
                                                    /*checkFitting=*/1, matrix, x, y);
    // A negative number from the picking function also ends as false, because vn_pickedPoint
    // rejects it.
    return vn_pickedPoint(node, number, out);
}

VN_Vector vn_pickedPosition(const vn_PickedPoint &point)
{
    if (point.lattice)
        return point.lattice->points[point.number];
    if (point.spline) {
        VN_Vector position = point.spline->keys[point.index].position;
        // Goes back to the picking number within the contour: handle 0 of key 2 is 3 * 2 + 0 = 6.
        // Other splines ignore `handle` and return the key's position.
        if (point.spline->type == VN_SPLINETYPE_BEZIER)
            VN_bezierGetPoint(point.spline, 3 * point.index + point.handle, &position);
        return position;
    }
    if (point.curve) {
        // Curve points are stored multiplied by their weight, so x = 6 with w = 2 lies at 3. The
        // weight must not be zero.
        const VN_NurbsPoint &control = point.curve->points[point.index];
        return {float(control.x / control.w), float(control.y / control.w), float(control.z / control.w)};
    }
    vn_PointRun run;
    // The result needs no test: vn_pickedPoint has already checked the index against this run.
    vn_pointRun(point.geometry, point.type, /*runIndex=*/0, &run);
    return vn_readPosition(run, point.index);
}

void vn_movePicked(const vn_PickedPoint &point, const VN_Vector &position)
{
    if (point.lattice) {
        point.lattice->points[point.number] = position;
        // Both writes come before VN_latticeTouch, which gets the `branch` value that was found
        // together with the lattice.
        point.lattice->flags[point.number] |= VN_POINT_SET;
        VN_latticeTouch(point.model, point.branch);
        return;
    }
    if (point.spline && point.spline->type == VN_SPLINETYPE_BEZIER) {
        VN_bezierMovePoint(point.spline, 3 * point.index + point.handle, &position);
    } else if (point.spline) {
        // There is no handle argument here, so picking any of the three numbers of a key moves the
        // key itself.
        VN_splineChangePoint(point.spline, point.index, &position);
    } else if (point.curve) {
        VN_nurbsCrvMovePoint(point.curve, point.index, position.x, position.y, position.z);
    } else if (point.type == VN_MODELTYPE_MESH) {
        VN_meshMoveVertex(static_cast<VN_Mesh *>(point.geometry), point.index, &position);
    } else if (point.type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *surface = static_cast<VN_NurbsSrf *>(point.geometry);
        // Passes the point's present weight back in, so that a move leaves it as it was.
        VN_nurbsSrfMovePoint(surface, point.index, position.x, position.y, position.z,
                             surface->points[point.index].w);
    } else {
        // Any type that has no branch above is taken for a patch. A new model type with points
        // needs its own branch before this one, or the cast would be wrong.
        auto *patch = static_cast<VN_Patch *>(point.geometry);
        vn_PointRun run;
        vn_pointRun(patch, point.type, /*runIndex=*/0, &run);
        vn_writePosition(run, point.index, position);
        // Set before the surface is computed, as that call is asked to deal with the current
        // point.
        patch->curPoint = point.index;
        VN_patchComputeSurface(patch, VN_PATCH_CURRENT_POINT);
    }
}

int vn_pickedShownNumber(const vn_PickedPoint &point)
{
    // Number 7 on such a spline is shown as key 2. Points of a lattice, a Bezier spline or a face
    // keep the picked number.
    return point.type == VN_MODELTYPE_SPLINE && point.spline && point.spline->type != VN_SPLINETYPE_BEZIER
               ? point.index
               : point.number;
}
