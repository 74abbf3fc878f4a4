// Drags one point for as long as a button is held, with the points around it if proportional editing is on.

#include <cmath>
#include <memory>

#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/proportion.h"
#include "core/geometry/mesh.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "draw/overlay.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/model/transform/step.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Set by insert_point.cpp around its call of VN_dragPoint. It is read once, when the drag builds
// its Plane, so a change during the drag has no effect.
int32_t vn_dragInPolygonPlane = 0;

// Finds where the line of sight through a pixel meets a plane. The position, corner, normal and
// result are in the model's space, and the normal must have length 1. If the line gives no usable
// place, the result is the position dropped straight onto the plane.
VN_Vector vn_seenInPlane(__VN_Grafport *view, int x, int y, const __VN_Model *model,
                         const VN_Vector &position, const VN_Vector &corner, const VN_Vector &normal)
{
    // Signed distance from the plane, so that subtracting height * normal lands on it from either
    // side.
    const float height = dot(position - corner, normal);
    VN_Vector seen[2]; // two points on the line of sight
    VN_vectorMultiplyMatrix(&position, model->gmat, &seen[0], /*count=*/1);
    // The second point must lie at another depth than the first, or the two would coincide under
    // the pixel and give no direction.
    seen[1] = seen[0] + view->camera->interest - view->camera->position;
    for (VN_Vector &point : seen)
        if (VN_screenToWorld(view, x, y, &point) != 0)
            return position - height * normal;
    float toModel[4][4];
    vn_worldToPlacement(model->gmat, toModel);
    VN_vectorMultiplyMatrix(seen, toModel, seen, 2);

    const VN_Vector sight = seen[1] - seen[0], nearest = position - height * normal;
    const float across = dot(sight, normal);
    constexpr float FROM_EDGE = 0.05f;
    // Refuses planes seen almost from the edge, where a small movement of the pointer would throw
    // the point far away. The limit of 0.05 is the sine of about 3 degrees. The negation also
    // catches a line of length 0 and NaN.
    if (!(std::fabs(across) > FROM_EDGE * length(sight)))
        return nearest;
    // Slides the position along the line until its height is 0. With height 2, normal (0, 0, 1)
    // and sight (0, 3, -4), across is -4, the factor is -0.5 and the position moves by (0, 1.5,
    // -2).
    const VN_Vector inPlane = position - sight * (height / across);
    VN_Vector inWorld;
    VN_vectorMultiplyMatrix(&inPlane, model->gmat, &inWorld, /*count=*/1);
    const VN_Camera &camera = *view->camera;
    // In perspective, the extended line can also meet the plane behind the eye, where nothing is
    // seen. The camera is placed in the world, so the test is made there.
    const bool isBehindEye = camera.mode == VN_CAMERA_PERSPECTIVE &&
                             dot(inWorld - camera.position, camera.interest - camera.position) <= 0;
    return isBehindEye ? nearest : inPlane;
}

namespace
{
// The points around the dragged one and the original geometry, for proportional editing
struct ProportionalEdit {
    // Null if proportional editing is off, the point is on a lattice, or the copy or the weights
    // couldn't be made. The drag then moves the single point. Released with free().
    VN_Proportion *weights = nullptr;
    // The geometry as it was before the drag, owned by this object. move() starts from it at each
    // step.
    void *saved = nullptr;
    VN_ModelType type;

    explicit ProportionalEdit(const vn_PickedPoint &point, const VN_Vector &from) : type(point.type)
    {
        if (!VN_editProp || point.lattice)
            return;
        saved = vn_geometryKind(type)->copy(point.geometry);
        weights = saved ? vn_proportionOfPoint(point.model, point.control, from) : nullptr;
        // The point itself follows the pointer fully with its handles, even if it isn't tagged.
        if (weights)
            weights[point.control] = {/*distance=*/0, /*weight=*/1, VN_PROPORTION_FOLLOWS};
    }
    // Both pointers are owned, so a copy would release them twice.
    ProportionalEdit(const ProportionalEdit &) = delete;
    ~ProportionalEdit()
    {
        // Tested apart from the weights, because the copy can exist without them.
        if (saved)
            vn_geometryKind(type)->dispose(saved);
        free(weights);
    }
};

// Keeps a flat polygon flat: the point stays in its plane.
struct Plane {
    bool isOn = false;
    // Set only if isOn. They are copies from the start of the drag, so the plane stays put while
    // the polygon's points and normal change.
    VN_Vector point, normal;

    explicit Plane(const vn_PickedPoint &picked)
    {
        if (!vn_dragInPolygonPlane || picked.type != VN_MODELTYPE_MESH || picked.lattice)
            return;
        const auto *mesh = static_cast<const VN_Mesh *>(picked.geometry);
        const VN_Vertex &vertex = mesh->vertices[picked.index];
        // Takes the first neighbour that has a polygon. A vertex without one leaves the plane off
        // and can be dragged freely.
        for (int i = 0; i < vertex.nbNeighbors && !isOn; ++i)
            if (const int polygon = vertex.neighbors[i].polygon; polygon >= 0) {
                isOn = true;
                normal = mesh->polygons[polygon].normal;
                point = mesh->vertices[mesh->polygons[polygon].nodes[0].vertex].position;
            }
    }
};

class Drag
{
  public:
    Drag(__VN_Grafport *view, const vn_PickedPoint &picked, bool isNew)
        : view(view), point(picked), start(vn_pickedPosition(picked)), edit(picked, start), plane(picked),
          magnet(view->grid && view->grid->magnet), isNew(isNew)
    {
        vn_worldToPlacement(point.model->gmat, toModel);
        VN_vectorMultiplyMatrix(&start, point.model->gmat, &startInWorld, /*count=*/1);
    }
    void run();

  private:
    void step(int x, int y);
    bool snap(int x, int y, VN_Vector *position);
    void move(VN_Vector newPosition);
    void touch() const;

    __VN_Grafport *view;
    vn_PickedPoint point;
    // Must stay declared before edit, whose constructor reads start: members are initialized in
    // the order of declaration.
    VN_Vector start, startInWorld;
    ProportionalEdit edit;
    Plane plane;
    // The magnet starts as the grid of the view has it, and step() turns it off for the rest of
    // the drag once it finds no point.
    bool magnet, isNew;
    float toModel[4][4];
};
} // namespace

// Gives the position of the point of other objects that is nearest on the screen, at any distance.
bool Drag::snap(int x, int y, VN_Vector *position)
{
    enum { FARTHEST = 2147483645, USUAL = 50 }; // hit sizes: squared distances in pixels
    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    VN_setHitSize(FARTHEST);
    // view->grid needs no test here, because step() calls snap() only if the magnet is on, which
    // requires a grid.
    const int number = VN_getNearestPointProjection(
        view, &node, view->grid->magnetType ? VN_POINTS_OF_SHOWN : VN_POINTS_OF_SHOWN_UNSELECTED,
        /*selectedOnly=*/view->grid->magnet != 1, /*checkFitting=*/1, matrix, x, y);
    // Put back before the first return, since the hit size outlives this call. 50 is a distance of
    // about 7 pixels.
    VN_setHitSize(USUAL);
    vn_PickedPoint target;
    // The position is written only after this test. step() relies on that: without a target it
    // goes on with the start position and its depth.
    if (!vn_pickedPoint(node, number, &target))
        return false;
    *position = vn_pickedPosition(target);
    VN_vectorMultiplyMatrix(position, target.model->gmat, position, /*count=*/1);
    return true;
}

void Drag::move(VN_Vector newPosition)
{
    if (!edit.weights) {
        // A handle moves its key along with the right button, and that of a new key with the magnet.
        const bool movesKey = isNew ? magnet : vn_heldButtons().right;
        // The handle is tested first, because only points of a spline have a spline to look at.
        if (movesKey && point.handle != 1 && point.spline->type == VN_SPLINETYPE_BEZIER) {
            // Carries the movement of the handle over to its key. For handle 2 of key 4, number 14
            // becomes 14 + 1 - 2 = 13, and the key moves as far as the handle would have. The rest
            // of the drag holds the key.
            const VN_Vector offset = newPosition - vn_pickedPosition(point);
            point.number += 1 - point.handle;
            point.handle = 1;
            newPosition = vn_pickedPosition(point) + offset;
        }
        vn_movePicked(point, newPosition);
        return;
    }
    // Going back to the original points keeps the steps from adding up. If the pointer moves to 1
    // and then to 2, a neighbour of weight 0.5 ends at 1, not at 1.5.
    vn_geometryKind(point.type)->transferPoints(edit.saved, point.geometry);
    VN_applyProportion(edit.weights, point.type, point.geometry, start, newPosition);
    if (point.type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(point.geometry);
        vn_meshChanged(mesh);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
    vn_editedPointsMoved(point.geometry, point.type);
    if (VN_shwAer)
        vn_highlightFollowing(edit.weights, point.type, point.geometry);
}

void Drag::touch() const
{
    // With weights, move() has already renewed the normals of the whole mesh, so the lighter
    // update for a mesh whose single point moved isn't used.
    const bool isMeshAlone = point.type == VN_MODELTYPE_MESH && !point.lattice && !edit.weights;
    isMeshAlone ? vn_meshPointsMoved(point.model) : VN_modelTouchGeometry(point.model);
}

void Drag::step(int x, int y)
{
    VN_Vector position = startInWorld;
    // A point found by the magnet is taken as it is. Otherwise the pointer gives the place, at the
    // depth of the start position. If the screen position can't be converted, this step is left
    // out and the point stays.
    if ((!magnet || !(magnet = snap(x, y, &position))) && VN_screenToWorld(view, x, y, &position) != 0)
        return;
    VN_vectorMultiplyMatrix(&position, toModel, &position, /*count=*/1);
    // Comes after the magnet, so a snapped point is brought into the plane too.
    if (plane.isOn)
        position = vn_seenInPlane(view, x, y, point.model, position, plane.point, plane.normal);
    move(position);

    VN_vectorMultiplyMatrix(&position, point.model->gmat, &position, /*count=*/1);
    vn_printMessage(VN_SEVERITY_STATUS, "Editing point # %3d (%9.5f %9.5f %9.5f)",
                    vn_pickedShownNumber(point), double(position.x), double(position.y), double(position.z));
    touch();
}

void Drag::run()
{
    const int constrained = VN_getConstraintUpdateList(VN_RELGR_GEOM, /*camera=*/0);
    const bool isMaster = VN_modelIsMaster(VN_modelRoot(point.model));
    const int all = isMaster || constrained ? VN_REFRESH_ALL : 0;
    // Constraints are updated for the current time in seconds: frame 50 at a rate of 25 is time 2.
    const auto follow = [=] {
        if (constrained)
            VN_sceneConstrUpdate(VN_CNSMODE_TAG_TRANSLATION, float(VN_frameCurrent) / VN_frameRate,
                                 &VN_origin);
    };

    VN_mdlGrafnode = point.node;
    VN_mdlPnt = point.number;
    {
        const TemporaryValue isShown(VN_mdlDragPoint, 1);
        const Dragging dragging(view);
        int lastX = -1, lastY = -1;
        // A click whose button is already released snaps once.
        for (bool first = true; (first && magnet) || vn_heldButtons().any(); first = false) {
            const int x = int(gl::getvaluator(VN_coordx)), y = int(gl::getvaluator(VN_coordy));
            // A pointer at rest needs no new step, so the loop waits for the display instead of
            // redrawing.
            if (x == lastX && y == lastY) {
                gl::gsync();
                continue;
            }
            lastX = x;
            lastY = y;
            step(x, y);
            // Set again after each step, because move() can pass from a handle to its key and so
            // change the number.
            VN_mdlPnt = point.number;
            follow();
            vn_refreshForStep(VN_REFRESH_GHOSTED | all);
        }
    }
    if (point.geometry)
        vn_endHighlight(point.type, point.geometry);
    vn_pointsSettled(point.model, /*ofLattice=*/point.lattice != nullptr);
    // Repeated after the points have settled, so that the model and its constraints follow the
    // final positions.
    touch();
    follow();
    vn_checkScene();
}

void VN_dragPoint(VN_Event *event, __VN_GrafNode *node, int point)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    vn_PickedPoint picked;
    const bool isGiven = node && point != -1;
    if (!(isGiven ? vn_pickedPoint(node, point, &picked)
                  : vn_pickPoint(view, event->x, event->y, VN_editTag, &picked)))
        return;
    if (!isGiven || picked.lattice) // otherwise the caller has saved the points for undo
        vn_savePointsForUndo(picked.node);
    // A point given by the caller counts as new, which lets the magnet and not the right button
    // decide whether a handle moves its key. The temporary Drag lives until run() returns and then
    // releases the weights and the saved copy.
    Drag(view, picked, isGiven).run();
}
