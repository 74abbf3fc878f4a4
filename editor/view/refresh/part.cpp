#include "editor/view/refresh/part.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "core/editor_calls.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/matrix.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "draw/view_projection.h"
#include "editor/view/pick.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh/seen.h"
#include "editor/view/view.h"
#include "platform/gl/extent.h"
#include "platform/gl/gl.h"

namespace
{
// Where a node is drawn, in the view's window
struct Place {
    bool isMeasured = false, isKnown = false; // not known: it may be anywhere
    gl::Box box;

    bool reachesInto(const gl::Box &part) const { return !isKnown || !common(box, part).empty(); }
};

// What a view showed when it was last drawn
struct Picture {
    const __VN_Grafport *view;
    std::shared_ptr<const vn_Seen> seen; // null: unknown
    std::vector<Place> places;           // of the nodes seen
    unsigned changes = 0;                // of a window of its own
    std::vector<uint32_t> pixels;        // of the main window, in which others draw, too
};
} // namespace

static std::vector<Picture> pictures;

static Picture &pictureOf(const __VN_Grafport *view)
{
    const auto known = std::ranges::find(pictures, view, &Picture::view);
    return known != pictures.end() ? *known : pictures.emplace_back(Picture{view, {}, {}, 0, {}});
}

// ---- Which views, and which nodes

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

// How others are drawn doesn't depend on whether these are selected.
static bool standsAlone(const __VN_GrafNode &node)
{
    const __VN_Model *model = vn_grafnodeModel(&node);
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

// The numbers of nodes that are selected now and weren't, or the other way round. None: more than that has changed
static std::optional<std::vector<size_t>> newlySelected(const vn_Seen &before, const vn_Seen &now)
{
    if (before.rest != now.rest || before.nodes.size() != now.nodes.size())
        return {};
    std::vector<size_t> changed;
    for (size_t i = 0; i < now.nodes.size(); ++i) {
        const vn_SeenNode &was = before.nodes[i], &is = now.nodes[i];
        if (was == is)
            continue;
        const bool isSelection = was.node == is.node && was.looks == is.looks &&
                                 !was.selected != !is.selected && standsAlone(*is.node) &&
                                 (!was.selected || was.tags == vn_seenTags(*is.node));
        if (!isSelection)
            return {};
        changed.push_back(i);
    }
    return changed;
}

// ---- Where they are

namespace
{
// The view is drawn into while one lives, as a complete drawing would.
class Drawn
{
  public:
    explicit Drawn(__VN_Grafport *which) : view(which), displayType(VN_currentDisplayType)
    {
        vn_drawingcam = view->camera;
        if (view->displayType == VN_DISPLAY_WIRE) {
            VN_windowSet(VN_DRAWING_FRONT_OFF, view);
            VN_setGrafport(view);
            return;
        }
        const VN_Irect &area = view->viewport;
        VN_currentDisplayType = view->displayType;
        gl::winset(view->glWindow);
        gl::pushviewport();
        gl::pushmatrix();
        gl::loadmatrix(VN_identite);
        VN_setView(view, area.xmin, area.xmax, area.ymin, area.ymax, 1);
    }
    ~Drawn()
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
    Drawn(const Drawn &) = delete;

  private:
    __VN_Grafport *const view;
    const int32_t displayType;
};
} // namespace

// Surfaces may bulge out between their lines. Those of meshes don't.
static void drawSurface(__VN_Model *model)
{
    vn_drawInPlace(model, [](__VN_Model *shown) {
        if (shown->type == VN_MODELTYPE_MESH || !shown->tmesh || shown->tmesh->looks.empty())
            return;
        for (const VN_Tmesh::Part &part : shown->tmesh->looks.front().parts)
            gl::drawarrays(part.arrays, gl::ARRAY_PLAIN);
    });
}

static Place measure(__VN_Grafport *view, __VN_GrafNode *node, int selected)
{
    if (node->display == VN_SHOW_HIDDEN)
        return {true, true, {}};
    const vn_PlanesKept kept;
    const gl::Extent extent;
    const int before = node->selected;
    node->selected = VN_SelectState(selected);
    vn_drawGrafnode(view, node, node, 1);
    if (__VN_Model *model = vn_grafnodeModel(node); model && view->displayType != VN_DISPLAY_WIRE)
        drawSurface(model);
    node->selected = VN_SelectState(before);

    gl::Box box = extent.box;
    const int reach = view->displayType == VN_DISPLAY_WIRE ? 0 : int(view->gprops->highlightWidth) + 1;
    if (!box.empty())
        box = {box.left - reach, box.right + reach, box.bottom - reach, box.top + reach};
    return {true, extent.isKnown, box};
}

static void measureAll(Picture &picture, __VN_Grafport *view)
{
    picture.places.resize(picture.seen->nodes.size());
    for (size_t i = 0; i < picture.places.size(); ++i)
        if (!picture.places[i].isMeasured)
            picture.places[i] = measure(view, picture.seen->nodes[i].node, picture.seen->nodes[i].selected);
}

// Parts that overlap become one.
static void addPart(std::vector<gl::Box> &parts, gl::Box part)
{
    for (size_t i = 0; i < parts.size();)
        if (common(parts[i], part).empty()) {
            ++i;
        } else {
            part = {std::min(part.left, parts[i].left), std::max(part.right, parts[i].right),
                    std::min(part.bottom, parts[i].bottom), std::max(part.top, parts[i].top)};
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

static std::vector<__VN_GrafNode *> nodesIn(const Picture &picture, const gl::Box &part)
{
    std::vector<__VN_GrafNode *> nodes;
    for (size_t i = 0; i < picture.places.size(); ++i)
        if (picture.places[i].reachesInto(part))
            nodes.push_back(picture.seen->nodes[i].node);
    return nodes;
}

static void drawLines(__VN_Grafport *view, const Picture &picture, const std::vector<gl::Box> &parts)
{
    const Drawn drawn(view);
    const gl::Box area = areaOf(*view);
    {
        const vn_PlanesKept kept;
        vn_drawIntoPlanes(VN_objectWM);
        gl::lrectwrite(area.left, area.bottom, area.right, area.top, picture.pixels.data());
    }
    for (const gl::Box &part : parts) {
        gl::scrmask(part.left, part.right, part.bottom, part.top);
        vn_clearAll();
        vn_drawNodes(view, nodesIn(picture, part));
    }
}

bool vn_redrawParts(__VN_Grafport *view, const vn_Seen &seen)
{
    Picture &picture = pictureOf(view);
    const bool isWire = view->displayType == VN_DISPLAY_WIRE;
    if (!picture.seen || !showsSceneAlone(*view))
        return false;
    if (!isWire) {
        gl::winset(view->glWindow);
        const bool isTouched = gl::changes() != picture.changes;
        gl::winset(VN_sysid);
        if (isTouched)
            return false;
    }
    const auto changed = newlySelected(*picture.seen, seen);
    if (!changed)
        return false;

    const gl::Box area = areaOf(*view);
    std::vector<gl::Box> parts;
    {
        const Drawn drawn(view);
        measureAll(picture, view);
        for (const size_t i : *changed) {
            const Place now = measure(view, seen.nodes[i].node, seen.nodes[i].selected);
            for (const Place &place : {picture.places[i], now}) {
                if (!place.isKnown)
                    return false;
                gl::Box part = common(place.box, area);
                if (part.empty())
                    continue;
                // Where triangles are cut at the side, their colours would come out of another sum.
                if (!isWire)
                    part = {area.left, area.right, part.bottom, part.top};
                addPart(parts, part);
            }
            picture.places[i] = now;
        }
    }
    if (isWire)
        drawLines(view, picture, parts);
    else if (!parts.empty())
        vn_refreshShadedParts(view, parts, [&](const gl::Box &part) { return nodesIn(picture, part); });
    return true;
}

// ---- Keeping

void vn_keepPicture(__VN_Grafport *view, std::shared_ptr<const vn_Seen> seen)
{
    Picture &picture = pictureOf(view);
    if (!seen || !showsSceneAlone(*view)) {
        picture = {view, {}, {}, 0, {}};
        return;
    }
    if (picture.seen && !newlySelected(*picture.seen, *seen))
        picture.places.clear();
    picture.seen = std::move(seen);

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
