// Draws new curves: point by point, or by following the pointer.

#include <math.h>

#include <algorithm>
#include <functional>

#include "core/dialog/dialog.h"
#include "core/geometry/fitting.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "dialogs/nurbs_drawing_settings.h"
#include "editor/geometry/curve_command.h"
#include "editor/model/transform/step.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/irix/clock.h"

// ---- Settings of drawn NURBS curves

static int32_t degree = 2;          // index in the dialog: the degree minus 1
// The default 3 selects VN_KNOTS_NON_UNIFORM through uniformityOf.
static int32_t parametrisation = 3; // index in the dialog

// Maps the parametrisation chosen in the dialog to a knot type. The table must keep the order of
// the PARAMETRISATIONS buttons in vn_nurbsCrvSetup, and choice must be 0 to 3, since it indexes
// the table directly.
static int uniformityOf(int choice)
{
    static constexpr int uniformities[] = {VN_KNOTS_UNIFORM, VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL,
                                           VN_KNOTS_NON_UNIFORM};
    return uniformities[choice];
}

// Lets the user edit the settings that later drawn NURBS curves use. The dialog works on its own
// fields until OK is accepted, so cancelling leaves the static variables and the global tolerances
// as they were.
void vn_nurbsCrvSetup()
{
    using enum dialogs::nurbs_drawing_settings::Item;
    // Buttons of one group share a variable and differ in the last number, which is the value that
    // stands for that button. For degree the values are 0 to 2, which the drawing functions turn
    // into orders 2 to 4.
    const vn_RecordField fields[] = {{DEGREES, &degree, VN_CHOICE, 0},
                                     {DEGREES + 1, &degree, VN_CHOICE, 1},
                                     {DEGREES + 2, &degree, VN_CHOICE, 2},
                                     {PARAMETRISATIONS, &parametrisation, VN_CHOICE, 0},
                                     {PARAMETRISATIONS + 1, &parametrisation, VN_CHOICE, 1},
                                     {PARAMETRISATIONS + 2, &parametrisation, VN_CHOICE, 2},
                                     {PARAMETRISATIONS + 3, &parametrisation, VN_CHOICE, 3},
                                     {ANGLE, &vn_nurbsAngleDiscontinuity}};
    const vn_NumberField tolerance = {TOLERANCE, &vn_nurbsErrorTolerance, "%5.4f"};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    vn_recordShow(dialog, fields);
    vn_numberFieldsShow(dialog, {&tolerance, 1});
    VN_dialogDraw(dialog);

    // Reads the numbers from the dialog and not from the variables, because those are stored only
    // after the loop has ended.
    const auto isValid = [=] {
        const float error = VN_getTexedFloat(dialog, TOLERANCE);
        const int angle = VN_getTexedLong(dialog, ANGLE);
        // Written as a negated range so that a value that is not a number, for which both
        // comparisons fail, is refused as well.
        if (!(error >= 0.001f && error <= 1))
            VN_dialogRequest("Error Tolerance should be between 0.001 and 1.000.", "", "", "Ok");
        else if (angle < 0 || angle > 180)
            VN_dialogRequest("The corner angle should be between 0 and 180.", "", "", "Ok");
        else
            return true;
        return false;
    };
    int item = 0;
    // A refused OK shows its message and keeps the loop going, so the user can correct the number.
    // Cancel leaves without any check.
    while (item != CANCEL && !(item == OK && isValid())) {
        item = VN_dialogGetEvent(dialog);
        if (item > CANCEL)
            vn_recordClick(dialog, fields, item);
    }
    if (item == OK) {
        vn_recordStore(dialog, fields);
        vn_numberFieldsStore(dialog, {&tolerance, 1});
    }
    VN_dialogClose(dialog);
}

// ---- Point by point

static __VN_NurbsCrv *newNurbs(int order)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.order = order;
    // Order 2 means degree 1: the curve is straight between its points, so one step is enough.
    if (order == 2)
        curve->noStep = 1;
    curve->uniformity = uniformityOf(parametrisation);
    return curve;
}

// Starts a curve without points, to which points can be added later. Everything else is unselected
// first, so the new model ends up as the only selected one. Any type other than VN_DRAW_NURBS is
// taken as a spline type.
void vn_addSpline(int type)
{
    __VN_Model *model;
    if (type == VN_DRAW_NURBS) {
        // The index is the degree minus 1 and the order is the degree plus 1, hence the 2. The
        // default index 2 gives degree 3 and order 4.
        model = VN_modelGetNode(newNurbs(degree + 2), VN_MODELTYPE_NURBS_CURVE, "nurbs");
    } else {
        VN_Spline *spline = VN_splineAllocate();
        spline->type = VN_SplineType(type);
        if (type == VN_SPLINETYPE_CARDINAL)
            spline->tension = 0.5f;
        // Comes after type and tension are set, so that the matrix is computed from their final
        // values.
        VN_splineUpdateMatrix(spline);
        VN_allDummy(spline);
        model = VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "spline");
    }
    VN_superModeOff(/*refresh=*/1);
    vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_SELECTED);
}

// ---- Along the way of the pointer

// Returns the size of four pixels at the distance of the camera's interest.
static double toleranceOf(const __VN_Grafport *view)
{
    const VN_Camera &camera = *view->camera;
    // Both edges belong to the viewport, hence the 1: rows 0 to 479 make a height of 480.
    const double height = view->viewport.ymax - view->viewport.ymin + 1;
    // Without perspective, fov is used as the height of the view in world units, whatever the
    // distance. With fov 12 and 480 rows, four pixels are 4 * 12 / 480 = 0.1.
    if (camera.mode != VN_CAMERA_PERSPECTIVE)
        return 4 * double(camera.fov) / height;
    // The visible height at distance d is 2 * d * tan(fov / 2), with fov in radians. If the
    // tangent is 0.5, the distance 10 and the viewport 500 rows high, the height is 10 and four
    // pixels are 0.08.
    return tan(double(camera.fov) / 2) * 2 * double(length(camera.position - camera.interest)) * 4 / height;
}

// Calls add(position) for each new position of the pointer, in the world, until the buttons are released.
static void followPointer(VN_Event *event, const std::function<void(const VN_Vector &position)> &add)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    VN_Vector position = view->camera->interest, last;
    VN_getVisiblePlane(view->camera, &position);
    // A result other than 0 means that the pointer has no place in the world. Nothing is added
    // then, so callers must cope with a curve that has no points.
    if (VN_screenToWorld(view, event->x, event->y, &position) != 0)
        return;
    // The first place is added without a distance test, so even a click without movement gives one
    // point.
    add(last = position);
    vn_refreshForStep(VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    // An eighth of four pixels is half a pixel. If four pixels are 0.4 in the world, half a pixel
    // is 0.05 and the limit of 0.01 applies.
    const double tolerance = std::min(0.01, toleranceOf(view) / 8); // half a pixel, or less
    while (vn_heldButtons().any()) {
        int x, y;
        VN_getMouse(&x, &y);
        // The distance is measured from the last added point, not from the last reading. Slow
        // movement therefore adds up until it exceeds the tolerance, and is not lost.
        if (VN_screenToWorld(view, x, y, &position) != 0 || length(position - last) <= tolerance) {
            irix::pause(0.001); // short, as each place of a quick stroke counts
            continue;
        }
        add(last = position);
        vn_refreshForStep(VN_REFRESH_GHOSTED);
    }
}

// Replaces the drawn curve, which goes through all places of the pointer, by a smooth one. fitted null: only removes
// it.
static void replaceDrawn(__VN_GrafNode *drawn, __VN_Model *fitted)
{
    // The fitted curve has to be computed before this call, as it is made from the points of the
    // drawn one.
    VN_graflistDeleteGrafnode(vn_currentGrafList(), drawn);
    if (fitted)
        vn_addNewModel(fitted);
    else
        vn_warnUser("Draw more points to create free-form curve.");
}

// Also guards the code that follows against a view without a camera, because toleranceOf and
// followPointer use the camera unchecked.
static bool showsScene(const VN_Event *event)
{
    const VN_Camera *camera = static_cast<__VN_Grafport *>(event->data)->camera;
    return camera && camera->viewType != VN_VIEW_SCHEMATIC;
}

// Puts an empty spline into the scene first and adds points to it while the button is held, so the
// stroke is visible as it grows. Afterwards a curve fitted to these points takes its place.
void vn_freeFormDraw(VN_Event *event)
{
    if (!showsScene(event))
        return;
    VN_Spline *spline = VN_splineAllocate();
    VN_splineUpdateMatrix(spline);
    __VN_GrafNode *drawn = vn_addNewModel(VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "spline"));
    // Inserting at nbKey appends, so the keys keep the order of the stroke.
    followPointer(event,
                  [=](const VN_Vector &position) { VN_splineAddPoint(spline, spline->nbKey, &position); });

    // About 57.7 degrees. The fitting of splines takes the angle in radians, that of NURBS curves
    // in degrees.
    constexpr double corner = 1.007; // radians
    VN_Spline *fitted = VN_fitCurve(spline, corner, toleranceOf(static_cast<__VN_Grafport *>(event->data)));
    // A fit with fewer than two keys is no curve, and is treated like a failed one.
    const bool isCurve = fitted && fitted->nbKey > 1;
    replaceDrawn(drawn, isCurve ? VN_modelGetNode(fitted, VN_MODELTYPE_SPLINE, "spline") : nullptr);
    // An accepted fit belongs to its new model by now. Only one that no model took over is
    // disposed of here.
    if (!isCurve)
        VN_splineDispose(&fitted);
    vn_checkScene();
}

// Draws with order 2, whatever degree is set, so that the curve passes straight from point to
// point. With a higher degree the stroke is then replaced by a fitted curve, and with degree 1 it
// is itself the result.
void vn_freeFormNurbsDraw(VN_Event *event)
{
    if (!showsScene(event))
        return;
    __VN_NurbsCrv *curve = newNurbs(2);
    __VN_GrafNode *drawn = vn_addNewModel(VN_modelGetNode(curve, VN_MODELTYPE_NURBS_CURVE, "nurbs"));
    followPointer(event, [=](const VN_Vector &position) {
        VN_nurbsCrvAddPoint(curve, curve->dir.noPoints, 0, position.x, position.y, position.z, 1);
    });

    const double tolerance = toleranceOf(static_cast<__VN_Grafport *>(event->data));
    const int count = curve->dir.noPoints;
    // Ends less than four pixels apart close the curve, but only from three points on, as two
    // points enclose nothing. This is decided before the fitting, which receives the curve with
    // the flag set.
    if (count > 2) {
        const VN_NurbsPoint &first = curve->points[0], &last = curve->points[count - 1];
        curve->dir.closed = hypot(last.x - first.x, last.y - first.y, last.z - first.z) < tolerance;
    }
    // Index 0 is degree 1, for which the drawn line needs no fitting.
    if (degree > 0) {
        constexpr double corner = 60; // degrees
        __VN_NurbsCrv *fitted = count > 1 ? VN_fitNurbsCurve(curve, degree + 2, tolerance, corner) : nullptr;
        // Overrides the parametrisation from the dialog, which newNurbs applies only to the drawn
        // curve.
        if (fitted)
            fitted->uniformity = VN_KNOTS_NON_UNIFORM;
        replaceDrawn(drawn, fitted ? VN_modelGetNode(fitted, VN_MODELTYPE_NURBS_CURVE, "nurbs") : nullptr);
    } else if (curve->dir.closed) {
        --curve->dir.noPoints; // the last point is the same as the first
        // The knots depend on the number of points, which has just changed, so they are computed
        // again before the model is marked as changed.
        VN_knotsCrvReparametrization(curve);
        VN_modelTouchGeometry(vn_modelOf(drawn));
    }
    vn_checkScene();
}
