#include "editor/view/refresh/part.h"
#include "editor/view/refresh.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/matrix.h"
#include "draw/overlay.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "draw/view_projection.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh/shown_state.h"
#include "editor/view/view.h"
#include "platform/gl/extent.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"

namespace
{
// The place of a node in the view's window
struct NodeArea {
    bool isMeasured = false, isKnown = false; // not known: it may be anywhere
    bool isFree = false;                      // its place has no influence on other nodes
    gl::Box box;
    float pixelsApart = 0; // selected meshes in shaded views: vn_pixelsApart when drawn

    bool reachesInto(const gl::Box &part) const { return !isKnown || !common(box, part).empty(); }
};

// What a view showed when it was last drawn
struct Picture {
    const __VN_Grafport *view;
    std::shared_ptr<const vn_ShownState> seen = {}; // null: unknown
    std::vector<NodeArea> areas = {};               // of the nodes in seen
    bool isShown = false;                           // the view still shows it
    int shading = 0;                                // result of shadingOf
    unsigned changes = 0;                           // gl::changes of the view's own window
    std::vector<uint32_t> pixels = {};              // of the main window, which other code draws into
};
} // namespace

static std::vector<Picture> pictures;

static Picture &pictureOf(const __VN_Grafport *view)
{
    const auto known = std::ranges::find(pictures, view, &Picture::view);
    return known != pictures.end() ? *known : pictures.emplace_back(Picture{view});
}

// ---- Views and nodes

static bool showsSceneAlone(const __VN_Grafport &view)
{
    if (view.camera->viewType > VN_VIEW_PERSPECTIVE || vn_viewGrafList(&view) != vn_currentGrafList() ||
        VN_bitPlanes == 8 || (view.ctrlCam && view.ctrlCam->shown))
        return false;
    if (view.displayType == VN_DISPLAY_WIRE)
        return view.glWindow <= 0;
    const VN_GraphicProps *look = view.gprops;
    return view.displayType == VN_DISPLAY_SHADE && view.glWindow > 0 && look && !look->antialias &&
           !look->stereo && !look->texture.video && !view.camera->pictureFit;
}

// A drag may leave out shading and textures.
static int shadingOf(const __VN_Grafport &view)
{
    const VN_GraphicProps *look = view.displayType == VN_DISPLAY_WIRE ? nullptr : view.gprops;
    return look ? 1 + (look->material.shade != 0) + 2 * (look->texture.active != 0) : 0;
}

// Returns whether selecting the node leaves the drawing of other nodes unchanged.
static bool standsAlone(const __VN_GrafNode &node)
{
    const __VN_Model *model = vn_modelOf(&node);
    if (!model || model->role != VN_ALGO_NONE || model->matteMode ||
        (model->latdep && model->latdep != model))
        return false;
    switch (model->type) {
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return true;
    case VN_MODELTYPE_NULL:
        return !model->father || model->father->type != VN_MODELTYPE_JOINT;
    default:
        return false;
    }
}

// Returns whether moving the node leaves the drawing of other nodes unchanged. Bones reach to the models below them.
// Constraints and instances draw lines or copies of the models that they refer to.
static bool isFree(const __VN_GrafNode &node)
{
    __VN_Model *model = standsAlone(node) ? vn_modelOf(&node) : nullptr;
    const __VN_Elem *elem =
        model ? VN_elemdictGetElem(vn_currentDict(), chapters::models, model->elem) : nullptr;
    if (!elem || (model->son && VN_shwLnk) || (model->latdep && VN_modelLattice(model, /*branch=*/nullptr)) ||
        (model->father && model->father->type == VN_MODELTYPE_JOINT))
        return false;
    for (const VN_ARelation &tie : vn_relations(elem->backward))
        if (tie.id != VN_REL_PARENT_LINK)
            return false;
    return true;
}

namespace
{
// The differences between two states, by the indices of their nodes; -1: the node isn't in that state
struct Difference {
    struct Change {
        int before, now;
    };
    std::vector<int> former; // the former index of each node
    std::vector<Change> changes;
};
} // namespace

static std::vector<int> formerNumbers(const vn_ShownState &before, const vn_ShownState &now)
{
    std::vector<int> numbers(now.nodes.size(), -1);
    std::unordered_map<const __VN_GrafNode *, int> others; // indices from the first difference on
    for (size_t i = 0; i < numbers.size(); ++i) {
        if (others.empty() && i < before.nodes.size() && before.nodes[i].node == now.nodes[i].node) {
            numbers[i] = int(i);
            continue;
        }
        if (others.empty())
            for (size_t k = i; k < before.nodes.size(); ++k)
                others.emplace(before.nodes[k].node, int(k));
        if (const auto known = others.find(now.nodes[i].node); known != others.end())
            numbers[i] = known->second;
    }
    return numbers;
}

static uint64_t looksOf(const vn_ShownState &seen, const __VN_Grafport *view)
{
    const auto known = std::ranges::find(seen.views, view, &vn_ShownView::view);
    return known != seen.views.end() ? known->looks : 0;
}

// Compares two states of a view. Returns none if more than single nodes have changed.
static std::optional<Difference> differenceOf(const __VN_Grafport *view, const vn_ShownState &before,
                                              const vn_ShownState &now)
{
    if (before.rest != now.rest || looksOf(before, view) != looksOf(now, view))
        return {};
    Difference difference = {formerNumbers(before, now), {}};
    int next = 0; // next index in the former list
    for (size_t i = 0; i < now.nodes.size(); ++i) {
        const int former = difference.former[i];
        if (former >= 0 && former < next)
            return {}; // the order has changed, and with it what covers what
        for (; next < former; ++next)
            difference.changes.push_back({next, -1});
        if (former < 0 || before.nodes[size_t(former)] != now.nodes[i])
            difference.changes.push_back({former, int(i)});
        next = std::max(next, former + 1);
    }
    for (; next < int(before.nodes.size()); ++next)
        difference.changes.push_back({next, -1});
    return difference;
}

// ---- Places of nodes

namespace
{
// Sends drawing into the view, as in a complete drawing, until the end of the block.
class DrawIntoView
{
  public:
    explicit DrawIntoView(__VN_Grafport *view) : view(view), displayType(VN_currentDisplayType)
    {
        vn_drawingcam = view->camera;
        if (view->displayType == VN_DISPLAY_WIRE) {
            VN_windowSet(VN_DRAWING_FRONT_OFF);
            VN_setGrafport(view);
            return;
        }
        const VN_Irect &area = view->viewport;
        VN_currentDisplayType = view->displayType;
        gl::winset(view->glWindow);
        gl::pushviewport();
        gl::pushmatrix();
        gl::loadmatrix(VN_identite);
        VN_setView(view, area.xmin, area.xmax, area.ymin, area.ymax, /*setViewport=*/1);
    }
    ~DrawIntoView()
    {
        if (view->displayType == VN_DISPLAY_WIRE) {
            VN_unsetGrafport();
            VN_windowUnset();
            return;
        }
        gl::popmatrix();
        gl::popviewport();
        VN_currentDisplayType = displayType;
        gl::winset(VN_sysid);
    }
    DrawIntoView(const DrawIntoView &) = delete;

  private:
    __VN_Grafport *const view;
    const int32_t displayType;
};
} // namespace

// Draws what shaded views show beyond the lines: surfaces that bulge out, which those of meshes don't, and the box that
// may mark a selected one.
static void drawBeyondLines(__VN_Model *model, bool isSelected)
{
    vn_drawInPlace(model, [isSelected](__VN_Model *shown) {
        if (isSelected)
            vn_drawMarkingBox(shown);
        if (shown->type == VN_MODELTYPE_MESH || !shown->tmesh || shown->tmesh->looks.empty())
            return;
        for (const VN_Tmesh::Part &part : shown->tmesh->looks.front().parts)
            gl::drawarrays(part.arrays, gl::ARRAY_PLAIN);
    });
}

// Only large meshes are worth drawing in part.
static bool isLargeMesh(const __VN_Model *model)
{
    constexpr int LARGE = 1 << 12; // vertices
    return model && model->type == VN_MODELTYPE_MESH && model->definition &&
           static_cast<const VN_Mesh *>(model->definition)->nbVertices >= LARGE;
}

// The width of lines and points depends on the distance between the mesh's points on the screen.
static float pixelsApart(const __VN_Grafport *view, const __VN_GrafNode &node, bool selected)
{
    __VN_Model *model = selected && view->displayType != VN_DISPLAY_WIRE ? vn_modelOf(&node) : nullptr;
    float pixels = 0;
    if (isLargeMesh(model))
        vn_drawInPlace(model, [&](const __VN_Model *shown) { pixels = vn_pixelsApart(shown); });
    return pixels;
}

static int reachOf(const __VN_Grafport *view)
{
    return view->displayType == VN_DISPLAY_WIRE ? 0 : int(view->gprops->highlightWidth) + 1;
}

static gl::Box widened(const gl::Box &box, int by)
{
    return box.empty() ? box : gl::Box{box.left - by, box.right + by, box.bottom - by, box.top + by};
}

static NodeArea measure(__VN_Grafport *view, __VN_GrafNode *node, int selected)
{
    if (node->display == VN_SHOW_HIDDEN)
        return {/*isMeasured=*/true, /*isKnown=*/true, isFree(*node), {}};
    const float distance = pixelsApart(view, *node, selected);
    const vn_KeepPlanes kept;
    const gl::MeasuredDrawing extent;
    const int before = node->selected;
    node->selected = VN_SelectState(selected);
    vn_drawGrafnode(view, node, /*stateNode=*/node, /*withOverlay=*/1);
    if (__VN_Model *model = vn_modelOf(node); model && view->displayType != VN_DISPLAY_WIRE)
        drawBeyondLines(model, selected);
    node->selected = VN_SelectState(before);

    return {/*isMeasured=*/true, extent.isKnown, isFree(*node), widened(extent.box, reachOf(view)), distance};
}

// Returns the places of unchanged nodes.
static std::vector<NodeArea> keptAreas(const Picture &picture, const Difference &difference)
{
    std::vector<NodeArea> areas(difference.former.size());
    for (size_t i = 0; i < areas.size(); ++i)
        if (difference.former[i] >= 0)
            areas[i] = picture.areas[size_t(difference.former[i])];
    for (const auto &[before, now] : difference.changes)
        if (now >= 0)
            areas[size_t(now)] = {};
    return areas;
}

namespace
{
// The parts to draw again for a node, and its new place
struct ChangedNode {
    gl::Box formerBox, newBox;
    NodeArea newArea;
};
} // namespace

// Returns none if the change may be visible anywhere.
static std::optional<ChangedNode> changedNode(__VN_Grafport *view, const Picture &picture,
                                              const vn_ShownState &seen, const Difference::Change &change)
{
    static const NodeArea nowhere = {/*isMeasured=*/true, /*isKnown=*/true, /*isFree=*/true, {}};
    const vn_ShownNode *const was =
                                  change.before >= 0 ? &picture.seen->nodes[size_t(change.before)] : nullptr,
                              *const is = change.now >= 0 ? &seen.nodes[size_t(change.now)] : nullptr;
    const bool isSelection = was && is && was->looks == is->looks && was->shape == is->shape;
    if (isSelection && !standsAlone(*is->node))
        return {};

    NodeArea before = was ? picture.areas[size_t(change.before)] : nowhere;
    if (!before.isMeasured && isSelection && (!was->selected || was->tags == vn_hashOfTags(*is->node)))
        before = measure(view, is->node, was->selected);
    const NodeArea now = is ? measure(view, is->node, is->selected) : nowhere;
    const bool isAlone = isSelection || (before.isFree && now.isFree);
    if (!before.isMeasured || !before.isKnown || !now.isKnown || !isAlone)
        return {};
    return ChangedNode{before.box, now.box, now};
}

// ---- Points of a mesh

static gl::Box boxAround(const gl::Box &a, const gl::Box &b)
{
    if (a.empty() || b.empty())
        return a.empty() ? b : a;
    return {std::min(a.left, b.left), std::max(a.right, b.right), std::min(a.bottom, b.bottom),
            std::max(a.top, b.top)};
}

// Returns whether a texture is projected onto the surface. It then moves on the whole surface when points move.
static bool isProjected(const __VN_LclMap *texture)
{
    for (; texture; texture = texture->next)
        if (texture->method != VN_T2D_UV)
            return true;
    return false;
}

// Returns false if other things are drawn with a mesh that depend on all of its points.
static bool showsOnlyItsPoints(const __VN_Grafport *view, const __VN_GrafNode &node)
{
    __VN_Model *model = vn_modelOf(&node);
    __VN_Material **materials;
    int count;
    __VN_LclMap *texture;
    VN_findMatInfo(model, &materials, &count, &texture);
    bool isTextured = texture, isMoved = isProjected(texture);
    for (int i = 0; i < count; ++i) {
        isTextured |= materials[i]->texture2D != nullptr;
        isMoved |= isProjected(materials[i]->texture2D);
    }
    return !model->bboxDisp && node.display == VN_SHOW_VISIBLE &&
           !(isMoved && view->displayType != VN_DISPLAY_WIRE) &&
           !(isTextured && node.selected && VN_shwTxt) &&
           !(node.selected && (VN_shwNrm || (VN_shwCnt && VN_glbManip.target == VN_MANIP_POL))) &&
           VN_active != VN_MODULE_MATTER;
}

static bool looksAsApart(const __VN_Grafport *view, float before, float now)
{
    if (view->displayType == VN_DISPLAY_WIRE)
        return true;
    constexpr float CROWDED = 4, TOUCHING = 7; // limits in the drawing of points
    const float wide = 4 * view->gprops->highlightWidth;
    return std::ranges::all_of(std::array{CROWDED, TOUCHING, wide},
                               [=](float limit) { return (before < limit) == (now < limit); });
}

// Returns the points that have moved, or whose tags have changed. None: unknown
static std::optional<vn_MeshChange> changedPoints(const vn_ShownNode &was, const vn_ShownNode &is,
                                                  VN_Mesh *mesh)
{
    vn_MeshChange change;
    if (was.shape != is.shape &&
        (is.shape != vn_meshState(mesh) || !vn_meshChangedSince(mesh, was.shape, &change)))
        return {};
    if (was.tags == is.tags)
        return change;
    if (!was.taggedPoints || !is.taggedPoints)
        return {};
    std::vector<int32_t> others;
    std::ranges::set_symmetric_difference(*was.taggedPoints, *is.taggedPoints, std::back_inserter(others));
    change.vertices.insert(change.vertices.end(), others.begin(), others.end());
    return change;
}

// Returns the part around the changed points of a mesh, at their old and new places. None: more than these points has
// changed
static std::optional<ChangedNode> changedMesh(const __VN_Grafport *view, const Picture &picture,
                                              const vn_ShownState &seen, const Difference::Change &numbers)
{
    if (numbers.before < 0 || numbers.now < 0)
        return {};
    const vn_ShownNode &was = picture.seen->nodes[size_t(numbers.before)],
                       &is = seen.nodes[size_t(numbers.now)];
    const NodeArea &before = picture.areas[size_t(numbers.before)];
    __VN_Model *model = vn_modelOf(is.node);
    if (!isLargeMesh(model) || was.looks != is.looks || was.selected != is.selected || !before.isMeasured ||
        !before.isFree || !isFree(*is.node) || !showsOnlyItsPoints(view, *is.node))
        return {};
    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    const std::optional<vn_MeshChange> change = changedPoints(was, is, mesh);
    const float distance = pixelsApart(view, *is.node, is.selected);
    constexpr size_t MANY = 1 << 14; // points; with more, a complete drawing is faster
    if (!change || change->vertices.size() > MANY || !looksAsApart(view, before.pixelsApart, distance))
        return {};

    constexpr int WIDEST = 9; // width of a point's mark in pixels
    std::vector<std::array<float, 3>> points;
    const auto add = [&points](const VN_Vector &point) { points.push_back({point.x, point.y, point.z}); };
    std::ranges::for_each(change->formerPositions, add);
    for (const int32_t vertex : change->vertices) {
        add(mesh->vertices[vertex].position);
        for (int i = 0; i < mesh->vertices[vertex].nbNeighbors; ++i)
            if (const int polygon = mesh->vertices[vertex].neighbors[i].polygon; polygon >= 0)
                for (int k = 0; k < mesh->polygons[polygon].nbNodes; ++k)
                    if (const int corner = mesh->polygons[polygon].nodes[k].vertex; corner >= 0)
                        add(mesh->vertices[corner].position);
    }
    const gl::MeasuredDrawing extent;
    vn_drawInPlace(model, [&](__VN_Model *) { gl::drawsquares(std::move(points), WIDEST); });
    if (!extent.isKnown)
        return {};
    const gl::Box box = widened(extent.box, reachOf(view));
    return ChangedNode{
        {},
        box,
        {/*isMeasured=*/true, before.isKnown, /*isFree=*/true, boxAround(before.box, box), distance}};
}

// Adds a part. Parts that overlap are joined.
static void addPart(std::vector<gl::Box> &parts, gl::Box part)
{
    for (size_t i = 0; i < parts.size();)
        if (common(parts[i], part).empty()) {
            ++i;
        } else {
            part = boxAround(part, parts[i]);
            parts.erase(parts.begin() + ptrdiff_t(i));
            i = 0;
        }
    parts.push_back(part);
}

// ---- Drawing

static gl::Box areaOf(const __VN_Grafport &view)
{
    const VN_Irect &area = view.viewport;
    return view.displayType == VN_DISPLAY_WIRE ? gl::Box{area.xmin, area.xmax, area.ymin, area.ymax}
                                               : gl::Box{0, area.xmax - area.xmin, 0, area.ymax - area.ymin};
}

static std::vector<__VN_GrafNode *> nodesIn(const vn_ShownState &seen, const std::vector<NodeArea> &areas,
                                            const gl::Box &part)
{
    std::vector<__VN_GrafNode *> nodes;
    for (size_t i = 0; i < areas.size(); ++i)
        if (areas[i].reachesInto(part))
            nodes.push_back(seen.nodes[i].node);
    return nodes;
}

static void drawLines(__VN_Grafport *view, const Picture &picture, const std::vector<gl::Box> &parts)
{
    const DrawIntoView drawn(view);
    const gl::Box area = areaOf(*view);
    {
        const vn_KeepPlanes kept;
        vn_drawIntoPlanes(VN_objectWM);
        gl::lrectwrite(area.left, area.bottom, area.right, area.top, picture.pixels.data());
    }
    for (const gl::Box &part : parts) {
        gl::scrmask(part.left, part.right, part.bottom, part.top);
        vn_clearAll();
        vn_drawNodes(view, nodesIn(*picture.seen, picture.areas, part));
    }
}

static bool isTouched(const __VN_Grafport &view, const Picture &picture)
{
    if (view.displayType == VN_DISPLAY_WIRE)
        return false;
    gl::winset(view.glWindow);
    const bool isTouched = gl::changes() != picture.changes;
    gl::winset(VN_sysid);
    return isTouched;
}

// Returns whether a large mesh was moved or selected, but has kept its shape. Its lines are drawn faster with the whole
// view, where none has to be left out.
static bool isLargeInNewPlace(const Picture &picture, const vn_ShownState &seen,
                              const Difference::Change &numbers)
{
    if (numbers.before < 0 || numbers.now < 0)
        return false;
    const vn_ShownNode &was = picture.seen->nodes[size_t(numbers.before)],
                       &is = seen.nodes[size_t(numbers.now)];
    return was.shape == is.shape && isLargeMesh(vn_modelOf(is.node));
}

bool vn_redrawParts(__VN_Grafport *view, std::shared_ptr<const vn_ShownState> seen, bool onlyPoints)
{
    Picture &picture = pictureOf(view);
    const bool isWire = view->displayType == VN_DISPLAY_WIRE;
    if (!picture.isShown || picture.shading != shadingOf(*view) || !showsSceneAlone(*view) ||
        isTouched(*view, picture))
        return false;
    const auto difference = differenceOf(view, *picture.seen, *seen);
    constexpr size_t FEW = 1000; // with more, a complete drawing is faster
    if (!difference || difference->changes.size() > FEW)
        return false;

    // When most nodes move, as during playback, the parts would cover the whole view.
    const size_t nbNodes = seen->nodes.size();
    const bool areMost = nbNodes > 8 && difference->changes.size() > nbNodes / 2;
    const gl::Box area = areaOf(*view);
    std::vector<gl::Box> parts;
    {
        const DrawIntoView drawn(view);
        std::vector<NodeArea> areas = keptAreas(picture, *difference);
        for (const Difference::Change &change : difference->changes) {
            std::optional<ChangedNode> changed = changedMesh(view, picture, *seen, change);
            if (!changed && !onlyPoints && !areMost && !(isWire && isLargeInNewPlace(picture, *seen, change)))
                changed = changedNode(view, picture, *seen, change);
            if (!changed)
                return false;
            if (change.now >= 0)
                areas[size_t(change.now)] = changed->newArea;
            for (const gl::Box &box : {changed->formerBox, changed->newBox}) {
                if (const gl::Box part = common(box, area); !part.empty())
                    addPart(parts, part);
            }
        }
        for (size_t i = 0; i < areas.size() && !parts.empty(); ++i)
            if (!areas[i].isMeasured)
                areas[i] = measure(view, seen->nodes[i].node, seen->nodes[i].selected);
        picture.areas = std::move(areas);
        picture.seen = seen;
    }
    if (isWire)
        drawLines(view, picture, parts);
    else if (!parts.empty())
        vn_refreshShadedParts(view, parts,
                              [&](const gl::Box &part) { return nodesIn(*seen, picture.areas, part); });
    return true;
}

// ---- Keeping

// Selected nodes are likely to change next, and their old places have to be known then. They are measured after the
// drawing, so that the user doesn't wait for it.
static void measureSelected(Picture &picture, __VN_Grafport *view)
{
    constexpr size_t FEW = 100;
    const std::vector<vn_ShownNode> &nodes = picture.seen->nodes;
    std::vector<size_t> unknown;
    for (size_t i = 0; i < nodes.size(); ++i)
        if (nodes[i].selected && !picture.areas[i].isMeasured)
            unknown.push_back(i);
    if (unknown.empty() || unknown.size() > FEW)
        return;
    const DrawIntoView drawn(view);
    for (const size_t i : unknown)
        picture.areas[i] = measure(view, nodes[i].node, nodes[i].selected);
}

void vn_keepPicture(__VN_Grafport *view, std::shared_ptr<const vn_ShownState> seen)
{
    Picture &picture = pictureOf(view);
    picture.isShown = seen && showsSceneAlone(*view);
    if (!picture.isShown)
        return;
    picture.shading = shadingOf(*view);
    if (picture.seen != seen) {
        const auto difference = picture.seen ? differenceOf(view, *picture.seen, *seen) : std::nullopt;
        picture.areas =
            difference ? keptAreas(picture, *difference) : std::vector<NodeArea>(seen->nodes.size());
        picture.seen = std::move(seen);
    }
    measureSelected(picture, view);

    if (view->displayType != VN_DISPLAY_WIRE) {
        gl::winset(view->glWindow);
        picture.changes = gl::changes();
        gl::winset(VN_sysid);
        return;
    }
    const gl::Box area = areaOf(*view);
    picture.pixels.resize(size_t(area.width()) * size_t(area.height()));
    gl::winset(VN_sysid);
    gl::lrectread(area.left, area.bottom, area.right, area.top, picture.pixels.data());
}
