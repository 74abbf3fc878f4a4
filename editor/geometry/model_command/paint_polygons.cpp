// Selects polygons one by one, as the mouse passes over them.

#include <cmath>
#include <set>
#include <utility>

#include "core/matter/camera.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/event.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
struct Pixel {
    double x, y, w; // w: distance in a perspective view, else 1
};

struct PickedPolygon {
    __VN_GrafNode *node = nullptr;
    // A null node with polygon -1 means that nothing was hit.
    int polygon = -1;
    bool operator==(const PickedPolygon &) const = default;
};
} // namespace

// Multiplies the point as a row vector, so the translation is in the last row of the matrix, and
// then divides by w: a first column of 200 with w = 4 gives x = 50.
static Pixel projected(const VN_Vector &p, const float m[4][4])
{
    const auto column = [&](int c) {
        return double(p.x) * double(m[0][c]) + double(p.y) * double(m[1][c]) + double(p.z) * double(m[2][c]) +
               double(m[3][c]);
    };
    const double w = column(3);
    // x and y have no use where w is 0 or negative. isInside looks at w before it uses them.
    return {column(0) / w, column(1) / w, w};
}

// Returns whether the pixel is inside, by counting the sides that a line to the right crosses, those of holes included.
static bool isInside(const VN_Polygon &polygon, const std::vector<Pixel> &pixels, double x, double y)
{
    bool inside = false;
    // A negative vertex separates the outline from the holes, and `first` is where the present
    // loop starts. In 0 1 2 3 -1 4 5 6, the node at index 3 closes back to index 0, and the one at
    // index 7 back to index 5.
    for (int first = 0, i = 0; i < polygon.nbNodes; ++i) {
        if (polygon.nodes[i].vertex < 0) {
            first = i + 1;
            continue;
        }
        const bool isLast = i + 1 == polygon.nbNodes || polygon.nodes[i + 1].vertex < 0;
        const Pixel &a = pixels[size_t(polygon.nodes[i].vertex)],
                    &b = pixels[size_t(polygon.nodes[isLast ? first : i + 1].vertex)];
        // One such corner rules out the whole polygon, as dividing by a negative w would flip it
        // to the wrong place. Written as a negation, the test also catches a w that is not a
        // number.
        if (!(a.w > 0) || !(b.w > 0))
            return false; // behind the camera
        // One end of a side counts and the other doesn't, so a corner at exactly this height isn't
        // counted twice: a side from y = 10 to 20 is crossed at 10 but not at 20. Level sides fail
        // the first test, which also keeps the division from dividing by 0.
        if ((a.y > y) != (b.y > y) && x < a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y))
            inside = !inside;
    }
    return inside;
}

// Returns the distance to the plane of a polygon along the line of sight through the pixel, as a multiple of `ray`.
static double distanceTo(const VN_Vector &corner, const VN_Vector &normal, const VN_Vector &eye,
                         const VN_Vector &ray)
{
    const double along = dot(toDouble(normal), toDouble(ray));
    // A plane parallel to the ray gets HUGE_VAL, which can't be nearer than anything. Else, with
    // normal (0, 0, 1), a corner at z = 0, the eye at z = 10 and a ray of z = -5, the result is
    // -10 / -5 = 2.
    return std::fabs(along) < 1e-12 ? HUGE_VAL : dot(toDouble(normal), toDouble(corner - eye)) / along;
}

static PickedPolygon polygonAt(__VN_Grafport *view, int x, int y)
{
    // The line of sight, as a point and a direction
    const VN_Camera &camera = *view->camera;
    const bool isPerspective = camera.viewType == VN_VIEW_PERSPECTIVE;
    VN_Vector under = camera.interest;
    VN_screenToWorld(view, x, y, &under);
    // In perspective the rays spread from the camera's position. In other views they are parallel,
    // and the eye is put one ray length before the point under the mouse.
    const VN_Vector ray = isPerspective ? under - camera.position : camera.interest - camera.position;
    const VN_Vector eye = isPerspective ? camera.position : under - ray;

    PickedPolygon nearest;
    double distance = HUGE_VAL;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        const __VN_Model *model = vn_modelOf(node);
        if (!vn_modelIsMesh(model))
            continue;
        const auto *mesh = static_cast<VN_Mesh *>(model->definition);
        const auto &world = model->latdep->gmat;
        float toScreen[4][4], normals[4][4];
        VN_matrixMultiply(world, camera.screenMatrix, toScreen);
        // Normals need the transposed inverse: under uneven scaling, the plain matrix would tilt
        // them away from their polygons.
        VN_matrixTransposeInverse(world, normals);
        std::vector<Pixel> pixels;
        // Projected once per mesh, since polygons share vertices and refer to them by index.
        for (int i = 0; i < mesh->nbVertices; ++i)
            pixels.push_back(projected(mesh->vertices[i].position, toScreen));

        for (int i = 0; i < mesh->nbPolygons; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            if (polygon.nbNodes < 3 || !isInside(polygon, pixels, x, y))
                continue;
            VN_Vector corner = mesh->vertices[polygon.nodes[0].vertex].position, normal = polygon.normal;
            VN_vectorMultiplyMatrix(&corner, world, &corner, 1);
            VN_vectorMultiplyMatrix(&normal, normals, &normal, 1);
            if (dot(normal, ray) >= 0)
                continue; // faces away from the camera
            if (const double polygonDistance = distanceTo(corner, normal, eye, ray);
                polygonDistance < distance) {
                // Distances are multiples of the same ray, so they can be compared between models.
                // At equal distance the polygon found first stays.
                distance = polygonDistance;
                nearest = {node, i};
            }
        }
    }
    return nearest;
}

static int heldButton()
{
    // If several buttons are down, the first in this order counts. The 0 below ends the loop in
    // VN_polySelection.
    for (const int button : {VN_buttonLeft, VN_buttonMiddle, VN_buttonRight})
        if (gl::getbutton(button))
            return button;
    return 0;
}

void VN_polySelection()
{
    auto *view = VN_activeEvent && VN_activeEvent->type == VN_EVENT_VIEW
                     ? static_cast<__VN_Grafport *>(VN_activeEvent->data)
                     : nullptr;
    const int shownType = view && view->camera ? view->camera->viewType : int(VN_VIEW_SCHEMATIC);
    if ((shownType < VN_VIEW_FRONT || shownType > VN_VIEW_PERSPECTIVE) && shownType != VN_VIEW_ORTHOGRAPHIC)
        return;

    // Lives until the function returns, so one stroke of the mouse is one step in the history.
    const vn_HistoryStep step;
    // Nodes whose geometry is already saved. Saving again during the stroke would record polygons
    // that it has changed.
    std::set<__VN_GrafNode *> saved;
    std::pair<PickedPolygon, int> last;
    while (const int button = heldButton()) {
        const PickedPolygon picked = polygonAt(view, gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
        // Acts only when the polygon or the button changes. Otherwise the right button would
        // switch a polygon on and off for as long as the mouse rests on it. `last` is also updated
        // over empty space, so coming back to the same polygon counts as a new visit.
        if (std::exchange(last, {picked, button}) == std::pair(picked, button) || !picked.node) {
            gl::gsync();
            continue;
        }
        if (saved.insert(picked.node).second)
            VN_modelSaveHistoryGeometry(picked.node, VN_GEOTARGET_GEOMETRY);
        __VN_Model *model = vn_modelOf(picked.node);
        vn_forShownMeshes(model, [&](VN_Mesh *mesh) {
            // The index was found in the model's present definition, and another mesh may have
            // fewer polygons.
            if (picked.polygon >= mesh->nbPolygons)
                return;
            uint16_t &flags = mesh->polygons[picked.polygon].flags;
            // The left button selects, the middle one deselects and the right one inverts, judged
            // by each mesh's own flag.
            const bool isOn =
                button == VN_buttonLeft || (button == VN_buttonRight && !(flags & VN_POLYGON_SELECTED));
            flags = uint16_t((flags & ~VN_POLYGON_SELECTED) | (isOn ? VN_POLYGON_SELECTED : 0));
            // Comes after the change of the flags, so that the lists match them.
            VN_meshUpdatePolygonLists(mesh);
        });
        vn_modelMarkChanged(model, VN_CHANGED_TAGS);
        vn_refreshForStep(VN_REFRESH_GHOSTED);
    }
}
