// Draws the boxes of the schematic view with their names, and signs for the properties of elements

#include "editor/schematic/draw.h"
#include "core/model/schematic.h"

#include <algorithm>
#include <initializer_list>
#include <string.h>
#include <string>

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "draw/colours.h"
#include "draw/interface_colours.h"
#include "draw/planes.h"
#include "editor/schematic.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Fills the part of VN_glbSchem that the rest of the drawing code relies on: the visible area, and
// the size in pixels of a box of chapter -1. Tests for visibility, the fitting of texts and the
// choice of details read these values instead of the view, so they must be set again when the
// view's limits or viewport change.
void vn_schemSetWindowData(__VN_Grafport *view)
{
    vn_schematicUpdate();
    VN_Vector across = {}, up = {};
    VN_windowLimitsHoriz(view, &across);
    VN_windowLimitsVert(view, &up);
    VN_SchemSettings &settings = VN_glbSchem;
    // The order is left, right, bottom, top. vn_schematicIsInView and isBesideView index the array
    // in this order.
    const float seen[] = {across.x, across.y, up.x, up.y};
    std::copy(seen, seen + 4, settings.area);

    const VN_Irect &area = view->viewport;
    const vn_SchematicBox box = vn_schematicBoxOf(/*chapter=*/-1);
    // Converts a length in scene units to pixels. With 800 pixels for 40 units, a box 2 units wide
    // gets 800 * 2 / 40 = 40. The lower bound of 1 keeps later divisions valid when zoomed far
    // out, the upper one keeps the conversion to int in range, and an empty visible range also
    // gives 1.
    const auto pixels = [](int size, float part, float whole) {
        return whole > 0 ? int(std::clamp(float(size) * part / whole, 1.0f, 1e6f)) : 1;
    };
    // The limits of the viewport are both inclusive, hence the + 1: 0 to 799 are 800 pixels.
    settings.boxWidth = pixels(area.xmax - area.xmin + 1, box.width, across.y - across.x);
    settings.boxHeight = pixels(area.ymax - area.ymin + 1, box.height, up.y - up.x);
}

// Two groups depend on the view's flags, animation and matter. Types that aren't listed are shown
// whatever the flags are, so a new type gets a box unless it is added here.
static bool showsKind(VN_GrafType type, int shownKinds)
{
    switch (type) {
    case VN_GRAF_ANY:
    case VN_GRAF_FCURVE:
    case VN_GRAF_SCANNER:
    case VN_GRAF_SCENE:
        return false;
    case VN_GRAF_ANIMATION:
        return shownKinds & VN_SCHEM_SHOW_ANIMATION;
    case VN_GRAF_MATERIAL:
    case VN_GRAF_TEXTURE2D:
    case VN_GRAF_TEXTURE3D:
    case VN_GRAF_PICTURE:
        return shownKinds & VN_SCHEM_SHOW_MATTER;
    default:
        return true;
    }
}

// A null node is allowed. The search also fills in the chapter, on which the size of the box
// depends. In each case without a box the result has a null elem, which callers must test before
// they use the rest.
vn_DrawnNode vn_drawnNodeOf(__VN_GrafNode *node, int shownKinds)
{
    int chapter = -1;
    __VN_Elem *elem = node && showsKind(node->type, shownKinds)
                          ? VN_elemdictFindTrueElemFromGrafNode(node, &chapter, nullptr)
                          : nullptr;
    if (!elem || !vn_schematicShows(elem))
        return {};
    return {elem, chapter, vn_schematicBoxOf(chapter)};
}

// The element must not be null. The comparisons are strict, so a box that merely touches the edge
// is outside: with a left limit of 0, a box 2 wide at x = -2 fails 0 < 0, while one at -1 passes.
// The slant of the upper corners and the signs above the box aren't counted.
bool vn_schematicIsInView(const vn_DrawnNode &drawn)
{
    const float *seen = VN_glbSchem.area;
    const __VN_Elem &elem = *drawn.elem;
    return seen[0] < elem.schemX + drawn.size.width && elem.schemX < seen[1] &&
           seen[2] < elem.schemY + drawn.size.height && elem.schemY < seen[3];
}

// ---- The box

struct Lean {
    float left, right; // horizontal offsets of the upper corners
};

// The shape shows the kind: boxes of materials, textures and the like are slanted, those of instances are narrower at
// the top.
static Lean leanOf(const __VN_GrafNode &node)
{
    constexpr float FAR = 0.4f;
    const __VN_Model *model = vn_modelOf(&node);
    // Tested before the node's type, so the shape of an instance wins. The upper left corner moves
    // right and the upper right one moves left.
    if (model && model->role == VN_ALGO_INSTANCE)
        return {FAR, -FAR};
    // A range test: it depends on the order of the enumeration, and a type inserted between these
    // two would be slanted as well.
    if (node.type >= VN_GRAF_MATERIAL && node.type <= VN_GRAF_PICTURE)
        return {FAR, FAR};
    return node.type == VN_GRAF_ANIMATION ? Lean{-FAR, -FAR} : Lean{0, 0};
}

// Sends the four corners counterclockwise from the lower left one. The caller opens and closes the
// polygon or line, so both get exactly the same shape. For a box from 0 to 2 with the lean of an
// instance, the upper edge runs from 0.4 to 1.6.
static void sendCorners(const __VN_GrafNode &node, const vn_DrawnNode &drawn)
{
    const auto [left, right] = leanOf(node);

    const float x = drawn.elem->schemX, y = drawn.elem->schemY, end = x + drawn.size.width,
                top = y + drawn.size.height;
    const float corners[4][2] = {{x, y}, {end, y}, {end + right, top}, {x + left, top}};
    for (const float *corner : corners)
        gl::v2f(corner);
}

static void drawOutline(const __VN_GrafNode &node, const vn_DrawnNode &drawn)
{
    gl::bgnclosedline();
    sendCorners(node, drawn);
    gl::endclosedline();
}

static void fill(const __VN_GrafNode &node, const vn_DrawnNode &drawn)
{
    gl::bgnpolygon();
    sendCorners(node, drawn);
    gl::endpolygon();
    if (VN_glbSchem.boxWidth < 2 || VN_glbSchem.boxHeight < 2)
        drawOutline(node, drawn); // a polygon that falls between two rows of pixels isn't visible
}

// ---- Texts

static float unitsPerPixel()
{
    // The pixel count in the settings belongs to a box of chapter -1, so its width must be divided
    // here, not that of the box being drawn. A width of 2 units on 40 pixels gives 0.05. The
    // maximum prevents a division by zero.
    return vn_schematicBoxOf(/*chapter=*/-1).width / float(std::max(VN_glbSchem.boxWidth, 1));
}

// Shortens a long name at its start, as names mostly differ at their end. Returns "" if too little of it would be left.
static std::string fitted(const std::string &name, int room)
{
    constexpr size_t LEAST = 3;
    if (gl::strwidth(name.c_str()) <= room)
        return name;
    // Drops one more character at each step, so the first text that fits is also the longest.
    // "cylinder" is tried from "..ylinder" down to "..der". A name of three characters or fewer is
    // either shown whole or not at all.
    for (size_t from = 1; from + LEAST <= name.size(); ++from)
        if (const std::string rest = ".." + name.substr(from); gl::strwidth(rest.c_str()) <= room)
            return rest;
    return "";
}

// Centres the name on the box. room: available width as a multiple of the box width
static void drawCentred(const char *name, const vn_DrawnNode &drawn, float aside, int pixelsUp,
                        float room = 1)
{
    const float unit = unitsPerPixel();
    const std::string shown = fitted(name, int(room * drawn.size.width / unit));
    if (shown.empty())
        return;

    // Pixels can have different sizes in scene units across and up, as the two box sizes are
    // computed separately. Vertical offsets therefore need their own factor.
    const float height = vn_schematicBoxOf(/*chapter=*/-1).height / float(std::max(VN_glbSchem.boxHeight, 1));
    // Negative if the name is wider than the box, which a room above 1 permits: 40 pixels of box
    // and 50 of text give -5, so the name projects equally on both sides.
    const int left = (int(drawn.size.width / unit) - gl::strwidth(shown.c_str())) / 2;
    gl::cmov2(drawn.elem->schemX + aside + float(left) * unit, drawn.elem->schemY + float(pixelsUp) * height);
    gl::charstr(shown.c_str());
}

static const char *prefixToShow(const __VN_Elem *elem)
{
    // These values are compared with the prefixOption setting, so their order must not change.
    enum { NEVER, ALWAYS, WHEN_DIFFERENT };
    const char *prefix = elem->listNode ? elem->listNode->prefix : nullptr;
    if (!prefix || !*prefix || VN_glbSchem.prefixOption == NEVER)
        return nullptr;
    const __VN_Elem *scene = VN_edGetElemFromScene(/*index=*/nullptr);
    const char *own = scene && scene->listNode ? scene->listNode->name : nullptr;
    // If the scene or its name can't be found, the prefix counts as a different one and is shown.
    const bool isOwn = own && !strcmp(prefix, own);
    return VN_glbSchem.prefixOption == WHEN_DIFFERENT && isOwn ? nullptr : prefix;
}

// If the box is too low for its name, draws the name between the rows, if possible where there is no line to another
// box.
static void drawNameBeside(const __VN_GrafNode &node, const vn_DrawnNode &drawn, const char *name,
                           int letters, int height)
{
    constexpr float TO_THE_NEXT = 1.25f;
    constexpr int BETWEEN_ROWS = 3; // room between two rows, in box heights
    // With 14 pixels of letters, boxes 5 pixels high still leave room (14 <= 15), but boxes 4
    // pixels high don't (14 > 12). If trees grow to the right, such names are left out.
    if (letters > BETWEEN_ROWS * height || VN_glbSchem.growsRight)
        return;
    // The line to the parent meets the top of a box and lines to children start at its bottom. A
    // leaf below the top level is therefore free underneath, and its name goes there. Other names
    // go above the box.
    const bool isLeaf = drawn.elem->hierLevel > 0 && node.nbSub == 0;
    drawCentred(name, drawn, /*aside=*/0, isLeaf ? -letters - 1 : height + 3, TO_THE_NEXT);
}

static void drawNames(const __VN_GrafNode &node, const vn_DrawnNode &drawn, int colour)
{
    // The text stands at about half the height, where the box is shifted by half the mean lean of
    // its upper corners: (left + right) / 2 / 2. Slanted boxes give 0.2, those of instances 0.
    const float aside = (leanOf(node).left + leanOf(node).right) / 4;
    // Descenders are left out, so letters measures the part of a line above its baseline.
    const int letters = gl::getheight() - gl::getdescender(), gap = 2;
    // The setting holds the pixels of a box of chapter -1, and boxes of other chapters can have
    // another height. If 20 pixels stand for a height of 1, a box 0.5 high has 10.
    const int height =
        int(float(VN_glbSchem.boxHeight) * drawn.size.height / vn_schematicBoxOf(/*chapter=*/-1).height);
    const char *name = drawn.elem->listNode ? drawn.elem->listNode->name : nullptr;
    const char *prefix = prefixToShow(drawn.elem);
    if (letters > height + gap) {
        // The name will stand on the background instead of on the filled box, so the text colour
        // that drawBox has set is replaced by the node's colour.
        VN_winColour(colour);
        return drawNameBeside(node, drawn, name ? name : "???", letters, height);
    }
    // The prefix is the first to go when space is short. With letters of 10 pixels, two rows need
    // 22: a box of 21 shows the name alone, 7 pixels up, and a box of 30 shows the name at 6 and
    // the prefix at 18.
    if (!prefix || 2 * letters + gap > height)
        return drawCentred(name ? name : "???", drawn, aside, (height - letters) / 2 + 2);
    const int below = (height - 2 * letters - gap) / 2 + 2;
    drawCentred(name ? name : "???", drawn, aside, below);
    drawCentred(prefix, drawn, aside, below + letters + gap);
}

// ---- Signs

static bool hasRole(const __VN_Model &model, std::initializer_list<VN_AlgoType> roles)
{
    return std::find(roles.begin(), roles.end(), model.role) != roles.end();
}

// Returns the other model, such as an ancestor, whose deformers also deform this model. Null: there is none.
static const __VN_Model *deformedWith(const __VN_Model &model)
{
    // A model can refer to itself here. That case is filtered out, so its own deformers aren't
    // reported a second time as those of another model.
    return model.latdep && model.latdep != &model ? model.latdep : nullptr;
}

// The rows are tested from top to bottom and several can apply, so their order is the order of the
// signs on screen. The functions capture nothing, which lets them convert to plain pointers. A new
// sign needs just a new row.
static const struct {
    const char *sign;
    bool (*applies)(const __VN_Model &model);
} modelSigns[] = {{"C", [](auto &model) { return model.klusters != nullptr; }},
                  {"S", [](auto &model) { return model.nbdef > 1; }},
                  {"BL", [](auto &model) { return model.nbBranchLat > 0; }},
                  {"NL", [](auto &model) { return model.nbNodeLat > 0; }},
                  {"L",
                   [](auto &model) {
                       // BL and NL stand for lattices of the model itself, L for those of the
                       // other model. The signs for CD and SD are divided in the same way.
                       const __VN_Model *with = deformedWith(model);
                       return with && (with->nbBranchLat > 0 || with->nbNodeLat > 0);
                   }},
                  {"BCD", [](auto &model) { return model.branchSplFit != nullptr; }},
                  {"NCD", [](auto &model) { return model.nodeSplFit != nullptr; }},
                  {"CD",
                   [](auto &model) {
                       const __VN_Model *with = deformedWith(model);
                       return with && (with->branchSplFit || with->nodeSplFit);
                   }},
                  {"BSD", [](auto &model) { return model.branchPtchFit != nullptr; }},
                  {"NSD", [](auto &model) { return model.nodePtchFit != nullptr; }},
                  {"SD",
                   [](auto &model) {
                       const __VN_Model *with = deformedWith(model);
                       return with && (with->branchPtchFit || with->nodePtchFit);
                   }},
                  {"EnvL", [](auto &model) { return model.envRole == VN_ENV_LOCAL; }},
                  {"EnvG", [](auto &model) { return model.envRole == VN_ENV_GLOBAL; }},
                  {"EnvR", [](auto &model) { return model.envRole == VN_ENV_RIGID; }},
                  {"Skel", [](auto &model) { return model.envRole == VN_ENV_SKEL; }},
                  {"SkRt",
                   [](auto &model) {
                       return model.envRole == VN_ENV_ROOT_CHAIN || model.envRole == VN_ENV_ROOT_GLOBAL ||
                              model.envRole == VN_ENV_ROOT_LOCAL;
                   }},
                  {"BmI",
                   [](auto &model) {
                       return hasRole(model, {VN_ALGO_CYLINDER_FORCING, VN_ALGO_ELLIPSOID_FORCING,
                                              VN_ALGO_MESHBOX_FORCING});
                   }},
                  {"BmE",
                   [](auto &model) {
                       return hasRole(model, {VN_ALGO_CYLINDER_EXCLUDING, VN_ALGO_ELLIPSOID_EXCLUDING,
                                              VN_ALGO_MESHBOX_EXCLUDING});
                   }},
                  {"BmL", [](auto &model) {
                       return hasRole(model, {VN_ALGO_OLD_BOX, VN_ALGO_OLD_CYLINDER, VN_ALGO_OLD_SPHERE,
                                              VN_ALGO_CYLINDER_LIMITING, VN_ALGO_ELLIPSOID_LIMITING,
                                              VN_ALGO_MESHBOX_LIMITING});
                   }}};

// Collects the signs of the element first and then those of its model, separated by spaces, such
// as "Sh A S". Nodes without a model get only the first part.
static std::string signsOf(const __VN_GrafNode &node, const vn_DrawnNode &drawn)
{
    VN_ElemDict *dict = vn_currentDict();
    std::string signs;
    const auto add = [&](const char *sign) { signs += (signs.empty() ? "" : " ") + std::string(sign); };
    if (drawn.elem->shared)
        add("Sh");
    // Only whether there is such a relation matters, so the relation and its index aren't
    // requested.
    if (VN_elemdictSerialRelCount(dict, drawn.elem, VN_REL_EXPRESSION_LINK, /*rel=*/nullptr,
                                  /*index=*/nullptr))
        add("Exp");
    if (VN_edIsElementAnimated(dict, drawn.chapter, drawn.elem, VN_ELEMENT_ALONE, VN_WITHOUT_INTEREST))
        add("A");
    if (const __VN_Model *model = vn_modelOf(&node))
        for (const auto &each : modelSigns)
            if (each.applies(*model))
                add(each.sign);
    return signs;
}

static void drawSigns(const __VN_GrafNode &node, const vn_DrawnNode &drawn)
{
    // Signs are details for a close view: they are left out once a line of text is higher than a
    // box, and below also if they are wider than this box. Unlike names they aren't shortened, as
    // a missing sign would mislead.
    if (gl::getheight() > VN_glbSchem.boxHeight)
        return;
    const std::string signs = signsOf(node, drawn);
    const float room = drawn.size.width / unitsPerPixel();
    if (signs.empty() || float(gl::strwidth(signs.c_str())) >= room)
        return;
    // This changes the current colour, which vn_schematicDraw sets back before it draws the links.
    vn_setGlyphColour(VN_color4, VN_select2WM);
    gl::cmov2(drawn.elem->schemX, drawn.elem->schemY + 1.1f * drawn.size.height);
    gl::charstr(signs.c_str());
}

// Marks a folded branch by three lines, which are wider apart if the view is zoomed out.
static void markFolded(const vn_DrawnNode &drawn, float seenHeight)
{
    const float x = drawn.elem->schemX, y = drawn.elem->schemY, end = x + drawn.size.width;
    const bool toTheRight = VN_glbSchem.growsRight != 0;
    // The lines lie on the side where the children would be. Downwards, the step is a fifth of the
    // box height up to a seenHeight of 17.5 and four times that from 92.5 on. To the right the
    // factor runs from 1 at 50 to 2 at 150.
    const float step = toTheRight
                           ? 0.2f * drawn.size.width * std::clamp(0.01f * seenHeight + 0.5f, 1.0f, 2.0f)
                           : 0.2f * drawn.size.height * std::clamp(0.04f * seenHeight + 0.3f, 1.0f, 4.0f);
    for (int i = 1; i <= 3; ++i) {
        const float away = step * float(i);
        gl::bgnline();
        const float from[] = {toTheRight ? end + away : x, toTheRight ? y : y - away},
                    to[] = {toTheRight ? end + away : end, toTheRight ? y + drawn.size.height : y - away};
        gl::v2f(from);
        gl::v2f(to);
        gl::endline();
    }
}

// ---- The node

static void drawBox(const __VN_GrafNode &node, const vn_DrawnNode &drawn, int colour)
{
    // A hidden object gets an empty box: its area is painted over in the background colour before
    // the outline, as the fill would otherwise cover the outline.
    if (node.display == VN_SHOW_HIDDEN) {
        VN_winColour(VN_windowViewport);
        fill(node, drawn);
        VN_winColour(colour);
        drawOutline(node, drawn);
        return drawNames(node, drawn, colour);
    }
    // Filled in the current colour, which must still be the node's own. Both ways through this
    // function end with that colour set, and markFolded depends on it.
    fill(node, drawn);
    VN_winColour(VN_windowText);
    drawNames(node, drawn, colour);
    VN_winColour(colour);
}

// The caller sets the node's colour beforehand. When picking or drawing outlines, only the shape
// is sent, without names, signs or lines.
void vn_schematicDraw(__VN_GrafNode *node, VN_Camera *camera)
{
    const vn_DrawnNode drawn = vn_drawnNodeOf(node, camera->schematicFlags);
    if (!drawn.elem)
        return;
    // Doesn't end the function by itself: a box outside the view can still have lines that cross
    // it, so the links are drawn either way.
    const bool shown = vn_schematicIsInView(drawn);
    if (VN_pickingMode) // clicks on lines don't pick the node
        return shown ? fill(*node, drawn) : void();
    if (vn_schematicInOutlines)
        return shown ? drawOutline(*node, drawn) : void();

    const int colour = gl::getcolor();
    if (shown) {
        drawBox(*node, drawn, colour);
        if (drawn.elem->schemFlags & VN_SCHEM_COLLAPSED)
            markFolded(drawn, camera->fov);
        drawSigns(*node, drawn);
        VN_winColour(colour);
    }
    vn_schematicDrawLinks(drawn, camera->schematicFlags);
}

// ---- Positions

int vn_schemGrafNodeAddDelta(__VN_GrafNode *node, const VN_Vector *delta)
{
    // Returns 1 if the node lies outside the visible area after the move, and 0 if it is inside or
    // has no element. The z of delta is ignored.
    int chapter = -1;
    __VN_Elem *elem = VN_elemdictFindTrueElemFromGrafNode(node, &chapter, nullptr);
    if (!elem)
        return 0;

    vn_schematicUpdate();
    elem->schemX += delta->x;
    elem->schemY += delta->y;
    // VN_schematicSort removes this mark from the roots in a full sort, and from each node it
    // walks if the right shift key is held.
    if (node->selected != VN_SELECTED_MEMBER) // members keep their place within their branch
        elem->schemFlags |= VN_SCHEM_USER_PLACED;
    return !vn_schematicIsInView({elem, chapter, vn_schematicBoxOf(chapter)});
}

// Returns 1 if at least one box was counted. Otherwise it returns 0 and leaves min above max, so
// callers must check the result before using the limits.
int vn_schematicComputeBounding(VN_GrafList *list, VN_Camera *camera, int allNodes, VN_Vector *min,
                                VN_Vector *max)
{
    vn_schematicUpdate();
    *min = {1e8f, 1e8f, 1e8f};
    *max = {-1e8f, -1e8f, -1e8f};
    int result = 0;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        // Unless allNodes is set, unselected nodes get an empty entry and are skipped like nodes
        // without a box. Boxes from 0 to 2 and from 5 to 7 give limits of 0 and 7.
        const vn_DrawnNode drawn =
            allNodes || node->selected ? vn_drawnNodeOf(node, camera->schematicFlags) : vn_DrawnNode();
        if (!drawn.elem)
            continue;
        const __VN_Elem &elem = *drawn.elem;
        *min = {std::min(min->x, elem.schemX), std::min(min->y, elem.schemY), 0};
        *max = {std::max(max->x, elem.schemX + drawn.size.width),
                std::max(max->y, elem.schemY + drawn.size.height), 0};
        result = 1;
    }
    return result;
}
