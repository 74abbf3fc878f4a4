// Finds the node under the pointer, or the nodes in a rectangle that the user drags: the nodes are drawn again with
// this part of the view enlarged, and each that is drawn there reports its name.

#include <limits.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/model/view.h"
#include "core/system/parallel.h"
#include "core/system/temporary_value.h"
#include "draw/view_projection.h"
#include "editor/deform/metaball.h"
#include "editor/schematic.h"
#include "editor/spreadsheet.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/extent.h"
#include "platform/gl/gl.h"

int32_t VN_pickingMode = 0;
VN_Camera *vn_drawingcam = nullptr;

static constexpr int REACH = 5; // pixels to each side of the pointer

static bool anyNode(const __VN_GrafNode *)
{
    return true;
}

static bool isNoInterest(const __VN_GrafNode *node)
{
    return node->type != VN_GRAF_CAMERA_INTEREST && node->type != VN_GRAF_SPOT_INTEREST;
}

static bool isUnselected(const __VN_GrafNode *node)
{
    return node->selected == VN_SELECTED_NOT;
}

static bool isCurve(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    return model && (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE);
}

static bool isFace(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    return model && model->type == VN_MODELTYPE_FACE;
}

static std::vector<__VN_GrafNode *> candidates(VN_GrafList *list, const vn_NodeTest &fits)
{
    std::vector<__VN_GrafNode *> nodes;
    for (__VN_GrafNode *node : vn_nodes(list))
        if (fits(node))
            nodes.push_back(node);

    return nodes;
}

void vn_pickWindowProjection(__VN_Grafport *view, int left, int right, int bottom, int top)
{
    const VN_Irect &area = view->viewport;
    const float width = float(std::max(area.xmax - area.xmin + 1, 1)),
                height = float(std::max(area.ymax - area.ymin + 1, 1)), partWidth = float(right - left + 1),
                partHeight = float(top - bottom + 1);
    gl::viewport(left, right, bottom, top);

    // The projection of the whole view, enlarged so that the rectangle fills the viewport
    float projection[4][4], crop[4][4];
    gl::loadmatrix(VN_identite);
    VN_setProjectionMatrix(view);
    gl::getmatrix(projection);
    VN_matrixCopy(VN_identite, crop);
    crop[0][0] = width / partWidth;
    crop[1][1] = height / partHeight;
    crop[3][0] = (width - partWidth - 2 * float(left - area.xmin)) / partWidth;
    crop[3][1] = (height - partHeight - 2 * float(bottom - area.ymin)) / partHeight;
    VN_matrixMultiply(projection, crop, projection);
    gl::loadmatrix(projection);
}

namespace
{
// Draws only a part of the view until the end of the block.
class PartOfView
{
  public:
    PartOfView(__VN_Grafport *view, const VN_Irect &part) : matrixMode(gl::getmmode())
    {
        gl::pushmatrix();
        gl::pushviewport();
        gl::mmode(gl::MSINGLE);
        vn_pickWindowProjection(view, part.xmin, part.xmax, part.ymin, part.ymax);
    }
    ~PartOfView()
    {
        gl::mmode(matrixMode);
        gl::popmatrix();
        gl::popviewport();
    }
    PartOfView(const PartOfView &) = delete;

  private:
    const int matrixMode;
};
} // namespace

// Returns whether all vertices of a mesh are beyond one side of the view. In a large scene, this spares drawing most
// meshes.
static bool isBeside(const __VN_GrafNode &node, const float worldToView[4][4])
{
    const __VN_Model *model = vn_modelOf(&node);
    const bool isMesh = model && model->type == VN_MODELTYPE_MESH && model->role != VN_ALGO_INSTANCE;
    if (!isMesh || !model->definition || model->bboxDisp)
        return false;

    float toView[4][4];
    VN_matrixMultiply((model->latdep ? model->latdep : model)->gmat, worldToView, toView);
    const auto &mesh = *static_cast<const VN_Mesh *>(model->definition);
    unsigned beyond = 0xf;
    for (int i = 0; i < mesh.nbVertices && beyond; ++i) {
        const VN_Vector &p = mesh.vertices[i].position;
        const auto column = [&](int c) {
            return p.x * toView[0][c] + p.y * toView[1][c] + p.z * toView[2][c] + toView[3][c];
        };
        const float x = column(0), y = column(1), w = column(3);
        beyond &= unsigned(x < -w) | unsigned(x > w) << 1 | unsigned(y < -w) << 2 | unsigned(y > w) << 3;
    }
    return beyond;
}

// Returns the indices of the nodes that were hit, in the order of the list, at most `most`. A name has 16 bits, so each
// node gets two names: the halves of its index.
static std::vector<int> indexesHit(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes,
                                   size_t most)
{
    constexpr size_t RECORD = 3; // number of names, and two names
    std::vector<short> hits(RECORD * most);
    const bool schematic = view->camera->viewType == VN_VIEW_SCHEMATIC;
    gl::gselect(hits.data(), int(hits.size()));
    gl::initnames();
    if (schematic)
        vn_schemSetWindowData(view);

    float worldToView[4][4];
    gl::getmatrix(worldToView);
    std::vector<char> drawn(nodes.size(), 1);
    if (!schematic)
        VN_parallelFor(int64_t(nodes.size()), 1000, [&](int64_t first, int64_t last) {
            for (auto i = size_t(first); i < size_t(last); ++i)
                drawn[i] = nodes[i]->display != VN_SHOW_HIDDEN && !isBeside(*nodes[i], worldToView);
        });

    vn_drawingcam = view->camera;
    const TemporaryValue picking(VN_pickingMode, 1);
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (!drawn[i])
            continue;
        gl::loadname(short(i >> 16));
        gl::pushname(short(i & 0xffff));
        vn_drawGrafnode(view, nodes[i], /*stateNode=*/nodes[i], /*withOverlay=*/0);
        gl::popname();
    }

    // A negative count means that the buffer is full.
    const int nbHits = gl::endselect(hits.data());
    std::vector<int> indexes;
    for (size_t i = 0; i < (nbHits < 0 ? most : size_t(nbHits)) && hits[RECORD * i] == 2; ++i)
        indexes.push_back(int(uint16_t(hits[RECORD * i + 1])) << 16 | uint16_t(hits[RECORD * i + 2]));
    return indexes;
}

// Vertices without polygons draw nothing that could be picked: they are found by their distance.
static bool hasLooseVertexAt(__VN_Grafport *view, __VN_GrafNode *node, int x, int y)
{
    if (!vn_graftypeIsModel(node->type))
        return false;
    const __VN_Model *model = vn_modelOf(node);
    const auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    if (!mesh || std::none_of(mesh->vertices, mesh->vertices + mesh->nbVertices,
                              [](const VN_Vertex &vertex) { return vertex.nbNeighbors == 0; }))
        return false;

    int distance = 0;
    return VN_grafnodeInitProjection(view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1) &&
           VN_hitProjDst(view, x, y, &distance) >= 0;
}

// Returns the pixels of the view around a point; outside the view, an empty rectangle (xmin > xmax).
static VN_Irect around(const __VN_Grafport *view, int x, int y, int reach)
{
    const VN_Irect &area = view->viewport;
    return {std::max(area.xmin, x - reach), std::min(area.xmax, x + reach), std::max(area.ymin, y - reach),
            std::min(area.ymax, y + reach)};
}

static std::vector<__VN_GrafNode *>
nodesWithin(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes, const VN_Irect &area)
{
    std::vector<__VN_GrafNode *> result;
    const bool isInView = area.xmin <= area.xmax && area.ymin <= area.ymax;
    if (!isInView || nodes.empty()) // the hit buffer needs room for at least one hit
        return result;
    const PartOfView part(view, area);
    for (const int index : indexesHit(view, nodes, nodes.size()))
        result.push_back(nodes[size_t(index)]);
    return result;
}

// Removes the nodes that fail the test, unless all do.
static void prefer(std::vector<__VN_GrafNode *> &nodes, const vn_NodeTest &test)
{
    if (std::ranges::any_of(nodes, test))
        std::erase_if(nodes, std::not_fn(test));
}

// Returns the nodes that a click can mean. canUse is empty unless a command needs a further node for the selected ones.
// Cameras and new spots look at the origin, where models are made: a click on a model and an interest means the model.
static std::vector<__VN_GrafNode *> nodesMeant(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes,
                                               const vn_NodeTest &canUse, int x, int y)
{
    constexpr int clickReach = 3; // pixels to each side, as no hand is steady
    std::vector<__VN_GrafNode *> result = nodesWithin(view, nodes, around(view, x, y, REACH));
    if (result.size() < 2 || !vn_showsScene(view)) // in the other views, nodes don't overlap
        return result;
    if (canUse)
        prefer(result, canUse);
    if (std::vector<__VN_GrafNode *> hit = nodesWithin(view, result, around(view, x, y, clickReach));
        !hit.empty())
        result = std::move(hit);
    if (canUse)
        prefer(result, isUnselected);
    prefer(result, isNoInterest);
    return result;
}

// Returns the pixels that a node's drawing covers. Nothing: it reaches behind the eye or far out of the view.
static std::optional<gl::Box> boxInView(__VN_Grafport *view, __VN_GrafNode *node)
{
    const gl::MeasuredDrawing extent;
    const TemporaryValue unselected(node->selected, VN_SELECTED_NOT); // marks of points would count
    const TemporaryValue picking(VN_pickingMode, 1);
    vn_drawGrafnode(view, node, /*stateNode=*/node, /*withOverlay=*/0);
    return extent.isKnown ? std::optional(extent.box) : std::nullopt;
}

// Where lines of several objects cross, the smallest one comes first, since larger ones have more lines elsewhere. Of
// copies side by side, the left one does. Only objects in the same place keep the order of the list, which each load
// changes.
static void putSmallestFirst(__VN_Grafport *view, std::vector<__VN_GrafNode *> &nodes)
{
    if (nodes.size() < 2 || !vn_showsScene(view))
        return;
    const PartOfView wholeView(view, view->viewport);
    // The sides, the longer one first, and the lower left corner
    std::unordered_map<const __VN_GrafNode *, std::array<int, 4>> extents;
    for (__VN_GrafNode *node : nodes) {
        extents[node].fill(INT_MAX);
        if (const std::optional<gl::Box> box = boxInView(view, node)) {
            const auto [shorter, longer] = std::minmax({box->width(), box->height()});
            extents[node] = {longer, shorter, box->left, box->bottom};
        }
    }
    std::ranges::stable_sort(nodes, {}, [&](const __VN_GrafNode *node) { return extents[node]; });
}

// Returns whether a model is the floor or the room of others: it fills most of the view, and they are seen in it.
static bool holdsOthers(__VN_Grafport *view, const __VN_GrafNode *node, const gl::Box &box)
{
    const VN_Irect &viewport = view->viewport;
    if (3 * box.width() < 2 * (viewport.xmax - viewport.xmin) &&
        3 * box.height() < 2 * (viewport.ymax - viewport.ymin))
        return false;
    const __VN_Model *root = VN_modelRoot(vn_modelOf(node));
    return std::ranges::any_of(candidates(vn_viewGrafList(view), anyNode), [&](__VN_GrafNode *other) {
        __VN_Model *model = other->display != VN_SHOW_HIDDEN ? vn_modelOf(other) : nullptr;
        if (!model || VN_modelRoot(model) == root)
            return false;
        const std::optional<gl::Box> inner = boxInView(view, other);
        return inner && !inner->empty() && inner->width() < box.width() &&
               box.holds((inner->left + inner->right) / 2, (inner->bottom + inner->top) / 2);
    });
}

// Users click a model in its middle, where it may have no lines, but an interest. Returns the smallest model with lines
// on all four sides of the pointer, or null. onlyMiddle: the pointer must be in its middle
static __VN_GrafNode *modelAround(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes,
                                  const vn_NodeTest &canUse, int x, int y, bool onlyMiddle)
{
    if (!vn_showsScene(view))
        return nullptr;
    const VN_Irect &viewport = view->viewport;
    std::vector<__VN_GrafNode *> models;
    std::ranges::copy_if(nodes, std::back_inserter(models), vn_modelOf);
    for (const VN_Irect &side : {VN_Irect{viewport.xmin, x, y, y},
                                 {x, viewport.xmax, y, y},
                                 {x, x, viewport.ymin, y},
                                 {x, x, y, viewport.ymax}})
        models = nodesWithin(view, models, side);
    if (models.empty())
        return nullptr;

    putSmallestFirst(view, models);
    __VN_GrafNode *node = models.front();
    if (canUse && !(canUse(node) && isUnselected(node)))
        return nullptr;
    const PartOfView wholeView(view, viewport);
    const std::optional<gl::Box> box = boxInView(view, node);
    if (!box || holdsOthers(view, node, *box))
        return nullptr;
    const bool isMiddle = 4 * std::abs(2 * x - box->left - box->right) <= box->width() &&
                          4 * std::abs(2 * y - box->bottom - box->top) <= box->height();
    return isMiddle || !onlyMiddle ? node : nullptr;
}

static struct {
    const __VN_Grafport *view;
    int x, y;
    VN_TSupraMode heldKey;
    int32_t press;
    const __VN_GrafNode *node;
} lastTaken = {};

void vn_pickNearestNext()
{
    lastTaken = {};
}

// When several nodes are equally near, each new press on the same spot takes the next one, unless it is for something
// else: with another held key, or after vn_pickNearestNext(). Repeated calls for one press return the same node.
// Schematic views always take the first, because a second click there opens the node.
static __VN_GrafNode *takeInTurn(const __VN_Grafport *view, const std::vector<__VN_GrafNode *> &equals, int x,
                                 int y)
{
    constexpr int sameSpot = 2;
    const bool isSame = lastTaken.view == view && std::abs(lastTaken.x - x) <= sameSpot &&
                        std::abs(lastTaken.y - y) <= sameSpot && lastTaken.heldKey == VN_supraMode &&
                        view->camera->viewType != VN_VIEW_SCHEMATIC;
    auto taken = isSame ? std::find(equals.begin(), equals.end(), lastTaken.node) : equals.end();
    if (taken != equals.end() && lastTaken.press != VN_timeClk)
        ++taken;
    __VN_GrafNode *node = taken == equals.end() ? equals.front() : *taken;
    lastTaken = {view, x, y, VN_supraMode, VN_timeClk, node};
    return node;
}

// Leaves the nearest of the nodes near the pointer: they are drawn again into ever more pixels around it, until one of
// them is hit.
static void keepNearest(__VN_Grafport *view, std::vector<__VN_GrafNode *> &nodes, int x, int y)
{
    for (int reach = 0; nodes.size() > 1 && reach < REACH; ++reach) {
        std::vector<__VN_GrafNode *> nearest = nodesWithin(view, nodes, around(view, x, y, reach));
        if (!nearest.empty()) {
            nodes = std::move(nearest);
            return;
        }
    }
}

static __VN_GrafNode *nodeAt(__VN_Grafport *view, const vn_NodeTest &fits, const vn_NodeTest &canUse, int x,
                             int y)
{
    const VN_Irect area = around(view, x, y, REACH);
    if (area.xmin > area.xmax || area.ymin > area.ymax)
        return nullptr; // the pointer is outside the view

    const std::vector<__VN_GrafNode *> nodes = candidates(vn_viewGrafList(view), fits);
    std::vector<__VN_GrafNode *> meant = nodesMeant(view, nodes, canUse, x, y);
    keepNearest(view, meant, x, y);
    if (!meant.empty() && std::ranges::none_of(meant, isNoInterest))
        if (__VN_GrafNode *model = modelAround(view, nodes, canUse, x, y, /*onlyMiddle=*/false))
            return model;
    putSmallestFirst(view, meant);
    if (!meant.empty())
        return takeInTurn(view, meant, x, y);

    const PartOfView part(view, area);
    const auto loose = std::find_if(nodes.begin(), nodes.end(), [&](__VN_GrafNode *node) {
        return node->display != VN_SHOW_HIDDEN && hasLooseVertexAt(view, node, x, y);
    });
    return loose == nodes.end() ? nullptr : *loose;
}

static __VN_GrafNode *clickedNode(__VN_Grafport *view, const vn_NodeTest &fits, const vn_NodeTest &canUse,
                                  int x, int y)
{
    __VN_GrafNode *node = nodeAt(view, fits, canUse, x, y);
    if (node && view->camera->viewType == VN_VIEW_SCHEMATIC)
        vn_schematicHold(view, VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr));
    return node;
}

static bool isMetaSystem(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    return model && model->type == VN_MODELTYPE_META_SYSTEM;
}

static __VN_GrafNode *pick(__VN_Grafport *view, const vn_NodeTest &fits, const vn_NodeTest &canUse = {})
{
    if (!view || !view->camera || view->camera->viewType == VN_VIEW_DOPESHEET)
        return nullptr;

    int x, y;
    vn_getPressPosition(view, &x, &y);
    __VN_GrafNode *node = clickedNode(view, fits, canUse, x, y);
    if (!node || view->camera->viewType == VN_VIEW_SCHEMATIC || !isMetaSystem(node))
        return node;
    const PartOfView part(view, around(view, x, y, REACH));
    return VN_metaSelectSphere(view, node);
}

__VN_GrafNode *VN_gLSelectSelected(__VN_Grafport *view, int onlySelected)
{
    return pick(view, [=](const __VN_GrafNode *node) { return !onlySelected || node->selected; });
}

__VN_GrafNode *VN_gLSelect(__VN_Grafport *view)
{
    return pick(view, anyNode);
}

__VN_GrafNode *vn_pickSelectedFirst(__VN_Grafport *view)
{
    __VN_GrafNode *node = VN_gLSelectSelected(view, /*onlySelected=*/1);
    return node ? node : VN_gLSelect(view);
}

__VN_GrafNode *vn_pickForSelected(__VN_Grafport *view, const vn_NodeTest &canUse)
{
    return pick(view, anyNode, canUse);
}

__VN_GrafNode *vn_pickCurve(__VN_Grafport *view, bool orFace)
{
    return vn_pickForSelected(
        view, [=](const __VN_GrafNode *node) { return isCurve(node) || (orFace && isFace(node)); });
}

// ---- The nodes in a rectangle

// The pointer may move a little during a click.
static bool isClick(const VN_Irect &area)
{
    constexpr int mostMovement = 2;
    return std::abs(area.xmax - area.xmin) <= mostMovement && std::abs(area.ymax - area.ymin) <= mostMovement;
}

// Rectangles also select interests, which a click must take out again, even where a model is equally near. Returns null
// if there is none, or if another node is nearer.
static __VN_GrafNode *selectedInterestAt(__VN_Grafport *view, int x, int y)
{
    if (!vn_showsScene(view))
        return nullptr;
    std::vector<__VN_GrafNode *> nearest =
        nodesWithin(view, candidates(vn_viewGrafList(view), anyNode), around(view, x, y, REACH));
    keepNearest(view, nearest, x, y);
    const auto interest = std::ranges::find_if(
        nearest, [](const __VN_GrafNode *node) { return !isNoInterest(node) && !isUnselected(node); });
    return interest == nearest.end() ? nullptr : *interest;
}

// Returns the nodes in the rectangle that the user drags, or the node that was clicked.
static std::vector<__VN_GrafNode *> nodesShown(__VN_Grafport *view, bool several, VN_SelectOper oper)
{
    VN_Irect area = {0, 0, 0, 0};
    VN_screenRectangleGet(view, &area.xmin, &area.xmax, &area.ymin, &area.ymax);
    if (isClick(area)) {
        const bool unselects = several && oper != VN_SELECT_ON;
        __VN_GrafNode *node = unselects ? selectedInterestAt(view, area.xmin, area.ymin) : nullptr;
        if (!node)
            node = clickedNode(view, anyNode, {}, area.xmin, area.ymin);
        if (!node) // for other commands a miss stays a miss: they may change or delete the model
            node = modelAround(view, candidates(vn_viewGrafList(view), anyNode), {}, area.xmin, area.ymin,
                               /*onlyMiddle=*/true);
        return node ? std::vector{node} : std::vector<__VN_GrafNode *>();
    }
    if (area.xmin == area.xmax)
        ++area.xmax;
    if (area.ymin == area.ymax)
        ++area.ymax;
    std::vector<__VN_GrafNode *> result = nodesWithin(view, candidates(vn_viewGrafList(view), anyNode), area);
    if (!several && result.size() > 1)
        result.resize(1);
    return result;
}

static void toggleEach(__VN_Grafport *view, VN_GrafList *list, const std::vector<__VN_GrafNode *> &nodes,
                       VN_SelectMode mode)
{
    const __VN_GrafNode *lastRoot = nullptr;
    for (__VN_GrafNode *node : nodes) {
        const __VN_GrafNode *root = VN_graflistFindRoot(node);
        const bool isSameTree = mode == VN_WHOLE_TREE && vn_graftypeIsModel(node->type) && root == lastRoot;
        lastRoot = root;
        if (isSameTree)
            continue;
        if (isMetaSystem(node) && view->camera->viewType != VN_VIEW_SCHEMATIC)
            node = VN_metaSelectSphere(view, node);
        if (node)
            VN_toggleGrafnode(list, node, mode);
    }
}

void vn_graflistAreaSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper)
{
    if (view->camera->viewType == VN_VIEW_DOPESHEET)
        return;

    VN_GrafList *list = vn_viewGrafList(view);
    const std::vector<__VN_GrafNode *> nodes = nodesShown(view, list && list->multiSelect, oper);
    if (nodes.empty())
        return;

    if (oper == VN_SELECT_TOGGLE)
        toggleEach(view, list, nodes, mode);
    for (__VN_GrafNode *node : nodes)
        if (oper == VN_SELECT_ON)
            VN_selectGrafnode(list, node, mode);
        else if (oper == VN_SELECT_OFF)
            VN_unselectGrafnode(list, node);
}

void VN_autoGlSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper)
{
    if (!view || !view->camera || view->camera->viewType == VN_VIEW_SPREADSHEET)
        return;

    vn_graflistAreaSelect(view, mode, oper);
    VN_sprdUpdateSelect();
}
