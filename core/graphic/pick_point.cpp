// The node under the pointer: the nodes are drawn once more, into the few pixels around it, and whatever falls in
// there reports its name.

#include <algorithm>
#include <vector>

#include "core/deform/metaball.h"
#include "core/editors/schematic.h"
#include "core/editors/spreadsheet.h"
#include "core/geometry/mesh.h"
#include "core/graphic/draw_state.h"
#include "core/graphic/graflist.h"
#include "core/graphic/pick.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/ui/event.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// Finds the node under the pointer with the selection mode of GL, and passes selection by area on.
// VN_gLSelectSelected narrows the projection, nodeAt collects the candidates, and drawNames draws
// them, each named by its index in that vector. The index that comes back is therefore valid for
// this one vector. The drawing code learns through VN_pickingMode and vn_drawingcam that a pick is
// under way and for which camera.
int32_t VN_pickingMode = 0;
VN_Camera *vn_drawingcam = nullptr;

static constexpr int REACH = 5; // pixels to each side of the pointer
static constexpr int BUFFER = 1024;

static VN_GrafList *listOf(const __VN_Grafport *view)
{
    // A view may have no valid list. It then has no candidates, and the pick ends with null.
    const bool valid = view->grafList >= 0 && view->grafList < VN_nbGrafLists;
    return valid ? &VN_grafLists[view->grafList] : nullptr;
}

static std::vector<__VN_GrafNode *> candidates(VN_GrafList *list, bool onlySelected)
{
    std::vector<__VN_GrafNode *> nodes;
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        if (!onlySelected || node->selected)
            nodes.push_back(node);

    return nodes;
}

// A name has 16 bits: each node has two, the halves of its place.
static int drawNames(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes)
{
    // A hit takes three shorts, the number of names and the two names, so there is room for 341.
    short hits[BUFFER] = {};
    const bool schematic = view->camera->viewType == VN_VIEW_SCHEMATIC;
    gl::gselect(hits, BUFFER);
    gl::initnames();
    if (schematic)
        vn_schemSetWindowData(view);

    vn_drawingcam = view->camera;
    VN_pickingMode = 1;
    for (size_t i = 0; i < nodes.size(); ++i) {
        // Hidden nodes are skipped here and not left out of the vector, so i remains the place of
        // the node. A schematic view draws them too.
        if (nodes[i]->display == VN_SHOW_HIDDEN && !schematic)
            continue;
        // Node 70000 gets the names 1 and 4464, as 65536 + 4464 = 70000.
        gl::loadname(short(i >> 16));
        gl::pushname(short(i & 0xffff));
        vn_drawGrafnode(view, nodes[i], nodes[i], 0);
        gl::popname();
    }
    VN_pickingMode = 0;

    // The first record is the first node drawn, also when others found no room.
    const int count = gl::endselect(hits);
    // Tests for 0 alone, because a buffer that ran full still begins with a usable record.
    if (count == 0 || hits[0] != 2)
        return -1;
    // A low half of 40000 is stored as -25536. Without the cast its sign would spill into the
    // upper half.
    return int(uint16_t(hits[1])) << 16 | uint16_t(hits[2]);
}

// A vertex without polygons draws nothing that could be hit.
static bool hasLooseVertexAt(__VN_Grafport *view, __VN_GrafNode *node, int x, int y)
{
    if (!vn_graftypeIsModel(node->type))
        return false;
    const auto *model = static_cast<__VN_Model *>(node->data);
    const auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    // Looks for a loose vertex first, so that meshes without one are spared the projection.
    if (!mesh || std::none_of(mesh->vertices, mesh->vertices + mesh->nbVertices,
                              [](const VN_Vertex &vertex) { return vertex.nbNeighbors == 0; }))
        return false;

    int distance = 0;
    return VN_grafnodeInitProjection(view, node, 0, 0, 1) && VN_hitProjDst(view, x, y, &distance) >= 0;
}

static __VN_GrafNode *nodeAt(__VN_Grafport *view, bool onlySelected, int x, int y)
{
    const std::vector<__VN_GrafNode *> nodes = candidates(listOf(view), onlySelected);
    const int hit = drawNames(view, nodes);
    // An earlier node with a loose vertex at the pointer goes before the drawn hit: with hit 5,
    // node 2 can win, while node 6 isn't asked.
    for (int i = 0; i <= hit && i < int(nodes.size()); ++i)
        if (i == hit || hasLooseVertexAt(view, nodes[i], x, y))
            return nodes[i];

    return nullptr;
}

static bool isMetaSystem(const __VN_GrafNode *node)
{
    return vn_graftypeIsModel(node->type) &&
           static_cast<const __VN_Model *>(node->data)->type == VN_MODELTYPE_META_SYSTEM;
}

__VN_GrafNode *VN_gLSelectSelected(__VN_Grafport *view, int onlySelected)
{
    if (!view || !view->camera || view->camera->viewType == VN_VIEW_DOPESHEET)
        return nullptr;

    const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
    const VN_Irect &area = view->viewport;
    // Nothing may return between here and the two pops, or the matrix and viewport stacks would
    // keep an entry too many.
    gl::pushmatrix();
    gl::pushviewport();
    // The rectangle is cut off at the edge of the view: with xmin 100 and the pointer at 103, it
    // runs from 100 to 108.
    vn_pickWindowProjection(view, std::max(area.xmin, x - REACH), std::min(area.xmax, x + REACH),
                            std::max(area.ymin, y - REACH), std::min(area.ymax, y + REACH));

    __VN_GrafNode *node = nodeAt(view, onlySelected != 0, x, y);
    // A hit on a meta system is narrowed down to a sphere, while the small projection is still in
    // force.
    if (node && view->camera->viewType != VN_VIEW_SCHEMATIC && isMetaSystem(node))
        node = VN_metaSelectSphere(view, node);
    gl::popmatrix();
    gl::popviewport();
    return node;
}

__VN_GrafNode *VN_gLSelect(__VN_Grafport *view)
{
    return VN_gLSelectSelected(view, 0);
}

void VN_autoGlSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper)
{
    if (!view || !view->camera || view->camera->viewType == VN_VIEW_SPREADSHEET)
        return;

    // The spreadsheet is refreshed afterwards, so that it shows the new selection.
    vn_graflistAreaSelect(view, mode, oper);
    VN_sprdUpdateSelect();
}
