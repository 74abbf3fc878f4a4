// Cuts the selected meshes by planes: into cells, or at the ground.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <iterator>
#include <vector>

#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/opensyst/scene_hooks.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/long_work.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/subdivide.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/info_dialog.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

static constexpr float tolerance = 0.0001f;

// Replaces the mesh of a model by the cut one. Clusters and the like keep the points that still exist.
static void replaceMesh(__VN_Model *model, const vn_MeshPtr &made)
{
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    const vn_FreeIndexTables tables;
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_REMOVED);
    vn_matchVertices(vn_verticesOf(mesh), made.get(), tolerance);
    VN_modelDeleteDefinition(model, VN_WORKING_COPY);
    std::swap(*mesh, *made);
    vn_meshChanged(mesh);
    if (model->orgdef) // the undeformed copy must have the same points
        VN_modelCopyOrgDef(model, mesh);
    vn_warnOfClusters(model);
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    vn_renumberPolygons(model, {nullptr, 0}); // no polygon is unchanged
    vn_finishModelEdit(model);
}

// ---- Into cells

static void subdivideMesh(__VN_GrafNode *node)
{
    using enum dialogs::subdivide::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!vn_askDialog(dialog, OK, CANCEL))
        return;

    constexpr int usual = 4;
    int counts[3];
    for (int i = 0; i < 3; ++i)
        counts[i] = std::min(VN_getTexedLong(dialog, FIRST_COUNT + i), VN_nbPolMax);
    if (std::min({counts[0], counts[1], counts[2]}) < 0)
        displayStatusWarning("Negative values are replaced with default value 4.");
    for (int &count : counts)
        count = count < 0 ? usual : count;

    __VN_Model *model = vn_modelOf(node);
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    VN_Vector low = mesh->nbVertices ? mesh->vertices[0].position : VN_origin, high = low;
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector &position = mesh->vertices[i].position;
        low = {std::min(low.x, position.x), std::min(low.y, position.y), std::min(low.z, position.z)};
        high = {std::max(high.x, position.x), std::max(high.y, position.y), std::max(high.z, position.z)};
    }
    const vn_LongWork work("Subdividing");
    bool tooMany;
    const vn_MeshPtr made(VN_meshCutPlanes(mesh, low, high, counts[0], counts[1], counts[2], &tooMany));
    if (tooMany)
        return VN_maxNbPolWarning();
    if (!made)
        return VN_displayStatusError("Bad polygon structure. Unable to subdivide !!!");
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    replaceMesh(model, made);
}

void vn_subdivideSelection()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    if (list->multiSelect)
        return VN_systemNotice("To subdivide an object", "you must be in single selection mode", "");
    __VN_GrafNode *node = list->lastSelected;
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return VN_mdlStatusMessages();

    const bool isMesh = model->type == VN_MODELTYPE_MESH && model->nbdef;
    if (!isMesh && model->type != VN_MODELTYPE_NURBS_CURVE && model->type != VN_MODELTYPE_NURBS_SURFACE)
        return vn_warnUser("A polygon or a NURBS object must be selected.");
    if (isMesh && model->nbdef > 1)
        return VN_systemNotice("You have defined shape keys for this mesh.",
                               "Because of that, you can't subdivide the object.", "");
    {
        const vn_HistoryStep step;
        if (isMesh) {
            subdivideMesh(node);
        } else {
            VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
            if (model->type == VN_MODELTYPE_NURBS_CURVE)
                VN_nurbsSubdivision(model);
            else
                VN_nurbsSrfAddRowCol(model, /*hit=*/0, /*atPick=*/0);
        }
    }
    VN_mdlStatusMessages();
    vn_checkScene();
}

// ---- At the ground

// Returns the height in the world for a place in the model's own space.
static double heightOf(const VN_PlaneCoef &ground, const VN_Vector &position)
{
    return ground.a * position.x + ground.b * position.y + ground.c * position.z + ground.d;
}

// Returns the rounding error of the height of a place that was computed in single precision.
static double roundingAt(const VN_PlaneCoef &ground, const VN_Vector &position)
{
    return FLT_EPSILON * (std::fabs(ground.a * position.x) + std::fabs(ground.b * position.y) +
                          std::fabs(ground.c * position.z) + std::fabs(ground.d));
}

static bool isCrossed(const VN_Mesh *mesh, const VN_PlaneCoef &ground)
{
    bool isBelow = false, isAbove = false;
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const double height = heightOf(ground, mesh->vertices[i].position);
        isBelow |= height < 0;
        isAbove |= height > 0;
    }
    return isBelow && isAbove;
}

namespace
{
// A point of a deformed mesh, with its place before the deformation
struct Deformed {
    VN_Vector shown, own;
    VN_Vector from = own, to = own; // the ends of its edge, before the deformation; equal for a corner
    double start = 0, end = 0;      // their heights after the deformation
};

// A point of the cut mesh on an edge of the former one. As deformers may bend edges, it is searched between two parts
// of the edge, one of which lies too low and the other too high.
struct OnEdge {
    int vertex;
    Deformed edge;
    double parts[2] = {0, 1}, heights[2] = {edge.start, edge.end};
    double nearest = HUGE_VAL; // the smallest height so far
    VN_Vector position = edge.own;

    VN_Vector at(double fraction) const { return edge.from + float(fraction) * (edge.to - edge.from); }
    double between(bool halve) const
    {
        const double share = halve ? 0.5 : heights[0] / (heights[0] - heights[1]);
        return parts[0] + share * (parts[1] - parts[0]);
    }
};
} // namespace

// Returns the sort key of a point, which limits the search to a slice. It depends on all axes, as the points of a wall
// can have the same x. The slope isn't longer than 1, so points are at least as far apart as their keys.
static float orderOf(const VN_Vector &position)
{
    constexpr VN_Vector slope = {0.6127f, 0.5331f, 0.5833f};
    return dot(slope, position);
}

// Returns the corners, and the points where edges meet the ground, in their sort order.
static std::vector<Deformed> pointsOf(const VN_Mesh *shown, const VN_Mesh *own, const VN_PlaneCoef &ground)
{
    std::vector<Deformed> points;
    for (int i = 0; i < own->nbVertices; ++i)
        points.push_back({shown->vertices[i].position, own->vertices[i].position});
    vn_meshNeedLinks(own);
    for (int i = 1; i <= own->nbEdges; ++i) {
        const VN_Edge &edge = vn_meshEdge(own, i);
        if (edge.vertex1 < 0)
            continue;
        const Deformed from = points[size_t(edge.vertex1)], to = points[size_t(edge.vertex2)];
        const double start = heightOf(ground, from.shown), end = heightOf(ground, to.shown);
        const auto fraction = float(start / (start - end));
        if (start * end < 0)
            points.push_back({from.shown + fraction * (to.shown - from.shown),
                              from.own + fraction * (to.own - from.own), from.own, to.own, start, end});
    }
    std::ranges::sort(points, {}, [](const Deformed &point) { return orderOf(point.shown); });
    return points;
}

// Returns the points that lie on edges.
static std::vector<OnEdge> undeform(VN_Mesh *made, const std::vector<Deformed> &points)
{
    std::vector<OnEdge> onEdges;
    for (int i = 0; i < made->nbVertices; ++i) {
        VN_Vector &position = made->vertices[i].position;
        const float order = orderOf(position);
        const auto middle = std::ranges::lower_bound(
            points, order, {}, [](const Deformed &point) { return orderOf(point.shown); });
        const Deformed *nearest = nullptr;
        float reach = FLT_MAX;
        const auto consider = [&](const Deformed &point) {
            if (const float distance = length(point.shown - position); distance < reach) {
                reach = distance;
                nearest = &point;
            }
        };
        for (auto it = middle; it != points.end() && orderOf(it->shown) - order < reach; ++it)
            consider(*it);
        for (auto it = middle; it != points.begin() && order - orderOf(std::prev(it)->shown) < reach; --it)
            consider(*std::prev(it));
        if (nearest)
            position = nearest->own;
        if (nearest && nearest->start * nearest->end < 0)
            onEdges.push_back({i, *nearest});
    }
    return onEdges;
}

// Moves the points along their edges to where the deformed mesh meets the ground.
static void moveOntoPlane(__VN_Model *model, VN_Mesh *made, const VN_PlaneCoef &ground,
                          std::vector<OnEdge> onEdges)
{
    auto *own = static_cast<VN_Mesh *>(model->data[0]);
    constexpr int mostTurns = 16;
    for (int turn = 0; turn < mostTurns; ++turn) {
        const bool isHalving = turn % 2;
        for (const OnEdge &each : onEdges)
            made->vertices[each.vertex].position = turn ? each.at(each.between(isHalving)) : each.position;
        std::swap(*own, *made);
        const vn_MeshPtr shown(static_cast<VN_Mesh *>(vn_modelUnstretched(model)));
        std::swap(*own, *made);
        if (!shown || shown->nbVertices != made->nbVertices)
            break;
        vn_modelToOwnSpace(model, VN_MODELTYPE_MESH, shown.get());
        bool isExact = true;
        for (OnEdge &each : onEdges) {
            const VN_Vector &position = shown->vertices[each.vertex].position;
            const double height = heightOf(ground, position);
            if (std::fabs(height) < each.nearest) {
                each.nearest = std::fabs(height);
                each.position = made->vertices[each.vertex].position;
            }
            isExact &= each.nearest <= 32 * roundingAt(ground, position);
            if (!turn)
                continue;
            const int side = height * each.heights[0] > 0 ? 0 : 1;
            each.parts[side] = each.between(isHalving);
            each.heights[side] = height;
        }
        if (isExact) // each turn deforms the whole mesh
            break;
    }
    for (const OnEdge &each : onEdges)
        made->vertices[each.vertex].position = each.position;
}

// Cuts a mesh at the ground of the world. The part below stays.
static void cutAtGround(__VN_GrafNode *node)
{
    const vn_LongWork work("Clipping the selection");
    __VN_Model *model = vn_modelOf(node);
    auto *own = static_cast<VN_Mesh *>(model->data[0]);
    const auto &world = model->gmat;
    const VN_PlaneCoef ground = {world[0][1], world[1][1], world[2][1], world[3][1]};

    // Deformed meshes are cut in the shape that is shown. Everything else about their corners comes from the mesh
    // itself.
    vn_MeshPtr shown, deformed;
    if (model->definition != own) {
        shown.reset(static_cast<VN_Mesh *>(vn_modelShownCopy(model)));
        if (!shown || shown->nbVertices != own->nbVertices)
            return;
    }
    if (!isCrossed(shown ? shown.get() : own, ground))
        return vn_warnUser("Clipping plane does not intersect any polygons");
    vn_carryLooks(model, /*change=*/nullptr);
    own = static_cast<VN_Mesh *>(model->data[0]);
    if (shown) {
        deformed.reset(VN_meshCopy(own));
        if (!deformed)
            return;
        for (int i = 0; i < own->nbVertices; ++i)
            deformed->vertices[i].position = shown->vertices[i].position;
        vn_meshChanged(deformed.get());
    }
    const vn_MeshPtr made(VN_meshClipPlanes(deformed ? deformed.get() : own, 1, &ground));
    if (!made)
        return vn_warnUser("Clipping plane does not intersect any polygons");
    if (deformed) {
        const std::vector<OnEdge> onEdges = undeform(made.get(), pointsOf(deformed.get(), own, ground));
        // Skins and clusters refer to points of the former mesh. Quick stretches and effects can't be computed for new
        // points yet.
        if (!vn_modelIsSkin(model) && !model->klusters && !VN_quickStretchActive(model) &&
            !vn_cusEffectOn(model))
            moveOntoPlane(model, made.get(), ground, onEdges);
        VN_meshComputesPolygonNormal(made.get(), VN_MESH_ALL);
    }

    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    replaceMesh(model, made);
}

void vn_clipSelection()
{
    const VN_GrafList *list = vn_currentGrafList();
    bool isDone = false, isTold = false;
    {
        const vn_HistoryStep step;
        const vn_ScopedLookSharing shared;
        for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
            const __VN_Model *model = vn_modelOf(node);
            if (model->type == VN_MODELTYPE_SPLINE) {
                isDone = true;
                if (!list->multiSelect)
                    VN_intersectionInfo(/*insert=*/1);
                else if (!isTold)
                    VN_systemNotice("To make intersection of a curve,",
                                    "you must be in single selection mode.", "");
                isTold = true;
            } else if (model->type == VN_MODELTYPE_MESH && model->nbdef) {
                isDone = true;
                if (model->nbdef > 1)
                    VN_systemNotice("You have defined shape keys for this mesh.",
                                    "Because of that, you can't cut the object.", "");
                else
                    cutAtGround(node);
            }
        }
    }
    if (!isDone)
        return vn_warnUser("A polygon or a spline must be selected.");
    vn_checkScene();
}
