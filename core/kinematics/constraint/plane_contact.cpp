// Finds the contact of a model with a plane, and keeps models above planes.

#include <algorithm>
#include <cmath>

#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/plane.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

namespace
{
// Passed to the point callback through its data pointer. `height` begins as the ceiling and sinks
// to each point found, so `lowest` needs no comparison of its own.
struct Search {
    vn_PlaneAxes axes;
    VN_Vector low, high; // the plane's rectangle: X and Z are used
    float height;
    __VN_Model *visited;
    vn_Contact lowest;
};
} // namespace

vn_Contact vn_planeLowestPoint(__VN_Model *model, const __VN_Model *plane, float ceiling, bool surfacesOnly)
{
    // A negative scale swaps the bounds: -1 and 1 scaled by -2 become 2 and -2. The rectangle is
    // therefore sorted below, or no point would lie inside it.
    const VN_Vector a = vn_scaleTimes(plane->bmin, plane->scal), b = vn_scaleTimes(plane->bmax, plane->scal);
    Search search = {{plane},
                     {std::min(a.x, b.x), 0, std::min(a.z, b.z)},
                     {std::max(a.x, b.x), 0, std::max(a.z, b.z)},
                     ceiling,
                     model,
                     {}};
    const auto look = [](VN_Vector *world, int index, void **data) {
        Search &s = *static_cast<Search *>(*data);
        const VN_Vector position = s.axes.fromWorld(*world);
        // A point exactly at the ceiling or on the edge counts, and of several equally low points
        // the last one visited is kept.
        if (position.y <= s.height && position.x >= s.low.x && position.x <= s.high.x &&
            position.z >= s.low.z && position.z <= s.high.z) {
            s.height = position.y;
            s.lowest = {s.visited, index, position};
        }
    };

    void *data = &search;
    // The callback gets only a point and its number, so `visited` tells it which model of the
    // branch the point belongs to.
    for (; search.visited; search.visited = VN_modelNextSon(model, search.visited))
        if (!surfacesOnly || vn_modelHasSurface(search.visited))
            VN_modelTraversePnts(search.visited, look, &data, /*ownMatrix=*/0);
    return search.lowest;
}

// Goes through the model's points until the number matches. If there is no such point, `world` is
// left unchanged.
bool vn_modelPointInWorld(__VN_Model *model, int index, VN_Vector *world)
{
    struct Wanted {
        int index;
        VN_Vector *world;
        bool found;
    } wanted = {index, world, false};
    const auto look = [](VN_Vector *point, int number, void **data) {
        Wanted &w = *static_cast<Wanted *>(*data);
        if (number == w.index) {
            *w.world = *point;
            w.found = true;
        }
    };

    void *data = &wanted;
    VN_modelTraversePnts(model, look, &data, /*ownMatrix=*/0);
    return wanted.found;
}

// --- keeping models above the plane

static VN_SelectState selectionOf(const __VN_Model *model)
{
    return VN_SelectState(VN_stateGlData(vn_currentGrafList(), const_cast<__VN_Model *>(model)));
}

// If the user moves only a part of the model, only that part is lifted.
static __VN_Model *liftedModel(__VN_Model *model, __VN_Model *touching, VN_SelectMode *mode)
{
    // `touching` must be the model or one of its descendants, since the climb ends only there.
    // With multiple selection the topmost selected model on the way wins; otherwise the climb
    // passes models selected merely as members and stops at the first other one.
    const VN_GrafList *list = vn_currentGrafList();
    __VN_Model *part = touching;
    if (list && list->multiSelect) {
        for (__VN_Model *above = touching->father; above != model->father; above = above->father)
            if (selectionOf(above) != VN_SELECTED_NOT)
                part = above;
    } else {
        while (part != model && selectionOf(part) == VN_SELECTED_MEMBER)
            part = part->father;
    }

    const VN_SelectState state = selectionOf(part);
    const bool alone = state == VN_SELECTED_NODE;
    // Here `mode` is left alone, so the caller's setting for the whole branch applies.
    if (state == VN_SELECTED_NOT || (alone && vn_modelIsEffector(part)))
        return model;
    *mode = alone ? VN_ONLY_NODE : VN_WHOLE_BRANCH;
    return part;
}

// Allows for rounding, by which the model would otherwise creep with each evaluation
static bool restsThere(float distance, const VN_Vector &position, const VN_Vector &plane)
{
    // The rounding error of floats grows with the coordinates, and so does the tolerance: lengths
    // of 500 and 499 allow a distance of 0.001.
    return std::fabs(distance) <= 1e-6f * (1 + length(position) + length(plane));
}

// `offset` is the height above the top face up to which points are still drawn to it. With a top
// of 2 and an offset of 5, a lowest point at 6 is lowered by 4 and one at -1 is raised by 3; above
// 7 nothing happens. A negative mode moves the whole model whatever is selected.
int vn_animModelBoundPlaneUpdate(__VN_Model *model, __VN_Model *plane, float offset, int mode)
{
    const vn_PlaneAxes axes = {plane};
    const float top = plane->bmax.y * plane->gscl.y;
    const vn_Contact contact = vn_planeLowestPoint(model, plane, offset + top);
    if (!contact.model || restsThere(top - contact.position.y, model->gtrs, plane->gtrs))
        return 0;

    VN_SelectMode children = VN_WHOLE_BRANCH;
    __VN_Model *moved = mode < 0 ? model : liftedModel(model, contact.model, &children);
    // The shift is along the plane's own Y axis, so on a tilted plane the model also moves
    // sideways in the world.
    const VN_Vector position = moved->gtrs + axes.turned({0, top - contact.position.y, 0});
    VN_modelSetGlobalTranslation(moved, &position, children, VN_POINTS_FOLLOW);
    return 1;
}
