// Draws the lines between the boxes of the schematic: hierarchies always, other relations depending on the view's
// modes.

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "core/construction/live_trim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/geometry/trim/trim.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_icon.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "editor/schematic/draw.h"
#include "platform/gl/gl.h"

namespace
{
// The two members must stay adjacent and in this order, as drawLine passes the address of x as an
// array of two floats.
struct Point {
    float x, y;
};

// One relation and the boxes at its ends
struct Link {
    // The relation and the starting box are references, while the target is a copy. A Link is
    // therefore valid only as long as those two, and is used within a single call of Links::add.
    const VN_ARelation &rel;
    int group; // VN_RelGroup
    const vn_DrawnNode &from;
    vn_DrawnNode to;

    bool isLoop() const { return from.elem == to.elem; }
};
} // namespace

static bool growsToTheRight()
{
    return VN_glbSchem.growsRight != 0;
}

// These relations are exempt from the display settings in isShown, and draw gives them the line
// from child to parent in the colour that is already set.
static bool isHierarchy(int id)
{
    return id == VN_REL_PARENT_LINK || id == VN_REL_CAMERA_PAIR || id == VN_REL_LIGHT_PAIR;
}

// ---- Which relations are drawn

static bool isOfShownKind(const Link &link, int shownKinds)
{
    const int id = link.rel.id;
    // Relations with selective models belong to the render group but are treated as links of
    // lights, so the matter flag doesn't show them.
    const bool isRender = link.group == VN_RELGR_RENDER && id != VN_REL_SELECTIVE_MODELS;
    if ((shownKinds & VN_SCHEM_SHOW_MATTER) && isRender)
        return true;
    // This comes after the test for matter and before the other flags, so none of the flags below
    // can bring these four back.
    if (id == VN_REL_IK_GOAL || id == VN_REL_IK_ORDER || id == VN_REL_GLOBAL_ENVELOPE ||
        id == VN_REL_MODEL_ENVELOPE)
        return false; // there are so many that they would hide the skeleton

    constexpr int beforeLights = 2100; // the relations of lights have the next numbers
    // The lower limit is exclusive and the upper one inclusive: 2101 is the first number that
    // counts.
    const bool isLight = id > beforeLights && id <= VN_REL_SELECTIVE_MODELS;
    const bool isModel = link.group != VN_RELGR_PARAM && link.group != VN_RELGR_RENDER;
    const bool isAnimation = link.to.chapter == chapters::animation;
    // The animation flag does two things: it shows relations that end in the animation chapter,
    // and also those between models, even without the flag for model links.
    return ((shownKinds & VN_SCHEM_SHOW_LIGHT_LINKS) && isLight) ||
           ((shownKinds & (VN_SCHEM_SHOW_MODEL_LINKS | VN_SCHEM_SHOW_ANIMATION)) && isModel) ||
           ((shownKinds & VN_SCHEM_SHOW_ANIMATION) && isAnimation);
}

// Relations from an element to itself are drawn for these kinds only. Others of that form are
// dropped by isShown.
static bool mayBeLoop(int id)
{
    return id == VN_REL_SYMMETRY_CONSTRAINT || id == VN_REL_POSITION_LIMIT || id == VN_REL_ROTATION_LIMIT ||
           id == VN_REL_QUICK_STRETCH || id == VN_REL_INVERTED_MODEL;
}

static bool isSelected(const __VN_Elem *elem)
{
    // An element without a node counts as not selected.
    return elem->grafNode && elem->grafNode->selected != VN_SELECTED_NOT;
}

// Returns whether the settings of the layout dialog include the relation.
static bool isAskedFor(const Link &link)
{
    // Compared with the relDisplay setting, so the order is fixed.
    enum RelDisplay { ALL, OF_SELECTED, OF_SELECTED_IN_VIEW };
    const int id = link.rel.id;
    // These are drawn even if the user asks for the relations of selected elements and neither end
    // is selected.
    const bool always =
        id == VN_REL_INSTANCE_MASTER || id == VN_REL_LOCAL_TEXTURE2D || id == VN_REL_LOCAL_TEXTURE3D;
    if (VN_glbSchem.relDisplay == ALL || always)
        return true;
    if (!isSelected(link.from.elem) && !isSelected(link.to.elem))
        return false;
    // One end in the view is enough, so a line that leaves the view is kept.
    return VN_glbSchem.relDisplay != OF_SELECTED_IN_VIEW || vn_schematicIsInView(link.from) ||
           vn_schematicIsInView(link.to);
}

static bool isShown(const Link &link, int shownKinds)
{
    const int id = link.rel.id;
    // Quick stretch is the reverse of the other kinds: it is shown as a loop but never as a line
    // between two boxes.
    if (link.isLoop() ? !mayBeLoop(id) : id == VN_REL_QUICK_STRETCH)
        return false;
    return isHierarchy(id) || (isOfShownKind(link, shownKinds) && isAskedFor(link));
}

// ---- Geometry of the lines

static Point pointOn(const vn_DrawnNode &node, float across, float up)
{
    // The arguments are fractions of the box, from 0, 0 at the lower left to 1, 1 at the upper
    // right. On a box of 2 by 1 at (3, 5), 0.5 and 1 give (4, 6). The slant of some boxes is
    // ignored.
    return {node.elem->schemX + across * node.size.width, node.elem->schemY + up * node.size.height};
}

static void drawLine(std::initializer_list<Point> points)
{
    gl::bgnline();
    for (const Point &point : points)
        gl::v2f(&point.x);
    gl::endline();
}

// True only if both ends lie beyond the same edge, so some lines that pass a corner outside the
// view are still drawn. The test also holds for lines with bends, as these stay within the
// rectangle between the two ends.
static bool isBesideView(Point a, Point b)
{
    const float *seen = VN_glbSchem.area;
    return std::max(a.x, b.x) < seen[0] || std::min(a.x, b.x) > seen[1] || std::max(a.y, b.y) < seen[2] ||
           std::min(a.y, b.y) > seen[3];
}

// Draws the line from a child to its parent.
static void drawHierarchy(const vn_DrawnNode &child, const vn_DrawnNode &parent)
{
    const Point from =
        growsToTheRight() ? pointOn(child, /*across=*/0, 0.5f) : pointOn(child, 0.5f, /*up=*/1);
    const Point to =
        growsToTheRight() ? pointOn(parent, /*across=*/1, 0.5f) : pointOn(parent, 0.5f, /*up=*/0);
    if (isBesideView(from, to))
        return;

    // Lines with right angles bend halfway between the boxes. Downwards, (4, 6) to (10, 8) runs
    // through (4, 7) and (10, 7), so siblings on the same level share the horizontal part.
    const Point middle = {(from.x + to.x) / 2, (from.y + to.y) / 2};
    if (!VN_glbSchem.parallelLinks)
        drawLine({from, to});
    else if (growsToTheRight())
        drawLine({from, {middle.x, from.y}, {middle.x, to.y}, to});
    else
        drawLine({from, {from.x, middle.y}, {to.x, middle.y}, to});
}

// ---- Names of relations

static const char *effectName(const VN_ARelation &rel, const vn_DrawnNode &from)
{
    VN_ElemDict *dict = vn_currentDict();
    const auto *data =
        static_cast<const VN_CustomRelData *>(vn_relCustomData(dict, const_cast<VN_ARelation *>(&rel)));
    // If the relation has data, the element named there provides the effect. Otherwise the element
    // at the start does, provided that it is a model. If neither leads to a model with data, the
    // result is null and nameOf falls back on the general name.
    const __VN_Elem *icon = data ? vn_elemdictLiveElem(dict, chapters::models, data->iconElem) : from.elem;
    const bool isModel = data || from.chapter == chapters::models;
    return isModel && icon && icon->data ? VN_cusGetRelName(vn_modelOf(icon)) : nullptr;
}

// Some relations have one number for several meanings, which are told apart by their data. A case
// that can't decide breaks out to the name from the dictionary.
static const char *nameOf(const Link &link)
{
    switch (link.rel.id) {
    case VN_REL_CUSTOM_EFFECT:
        if (const char *name = effectName(link.rel, link.from))
            return name;
        break;
    case VN_REL_SELECTIVE_MODELS:
        if (link.from.chapter == chapters::lights && link.from.elem->data)
            return vn_lightOf(link.from.elem)->include ? "LigIncl" : "LigExcl";
        break;
    case VN_REL_TRIM_OR_PROJECTION: {
        const auto *data = static_cast<const __VN_TrimmingData *>(link.rel.data);
        // Without data it can't be known which of the two it is, so the name mentions both.
        return !data ? "TrimProj" : data->surfOperator == surfaceOpTrim ? "Trim" : "Proj";
    }
    }
    return VN_reldictGetRelName(&VN_RD, link.rel.id);
}

static void drawName(const Link &link, Point anchor, int line)
{
    const char *name = nameOf(link);
    // Names are left out if they take three box widths or more, or if the text is higher than a
    // box, as they would cover the drawing.
    if (gl::strwidth(name) >= 3 * VN_glbSchem.boxWidth || gl::getheight() > VN_glbSchem.boxHeight)
        return;
    const float height = link.from.size.height;
    gl::cmov2(anchor.x + 0.2f * height, anchor.y + float(line) * height / 2);
    gl::charstr(name);
}

// ---- The relations

// Returns whether the target is the current one of several materials or textures: these lines get another colour.
static bool isCurrent(const Link &link)
{
    const void *object = link.to.elem->data;
    const __VN_Elem *owner = link.from.elem;
    // Without this test a null object would equal an unset current material or texture and be
    // taken for the current one. The owner's data is also needed for the comparisons below.
    if (!object || !owner->data)
        return false;
    switch (link.rel.id) {
    case VN_REL_MODEL_MATERIAL:
        return vn_modelCurrentMaterial(vn_modelOf(owner)) == object;
    case VN_REL_GLOBAL_TEXTURE2D:
        return vn_modelOf(owner)->gTxt == object;
    case VN_REL_LOCAL_TEXTURE2D:
        return vn_materialOf(owner)->lastTexture2D == object;
    default:
        return false;
    }
}

static void drawLoop(const Link &link, int line)
{
    // 1450 to both sides makes 290 degrees. The gap of 70 degrees faces left, towards the box.
    constexpr int openArc = 1450; // tenths of degrees to both sides; the rest is behind the box
    const float radius = link.from.size.height / 2;
    const Point side = pointOn(link.from, /*across=*/1, 0.5f);
    // The order matters: translating first puts the centre on the right edge, and the scale then
    // stretches the arc around that point. With a radius of half the box height, it reaches one
    // full height up and down. The matrix must be restored before the name is placed, or its
    // position would be transformed too.
    gl::pushmatrix();
    gl::translate(side.x, side.y, 0);
    gl::scale(1, 2, 1);
    gl::arc(0, 0, radius, -openArc, openArc);
    gl::popmatrix();
    drawName(link, {side.x + radius, side.y}, line);
}

static void drawRelation(const Link &link, int line)
{
    if (link.isLoop())
        return drawLoop(link, line);

    // An instance is placed below its master, like a child.
    const bool toMaster = link.rel.id == VN_REL_INSTANCE_MASTER;
    // Lines leave at the bottom and arrive at the top of the target, or from right to left edge if
    // trees grow to the right. For the line to a master both ends are swapped.
    const Point from = growsToTheRight() ? pointOn(link.from, toMaster ? 0.0f : 1.0f, 0.5f)
                                         : pointOn(link.from, 0.5f, toMaster ? 1.0f : 0.0f);
    const Point to = growsToTheRight() ? pointOn(link.to, toMaster ? 1.0f : 0.0f, 0.5f)
                                       : pointOn(link.to, 0.5f, toMaster ? 0.0f : 1.0f);
    if (isBesideView(from, to))
        return;
    drawLine({from, to});
    // Counted from the start of the line: from y = 0 down to -10, the name is at -8.
    const float fraction = growsToTheRight() ? 0.1f : 0.8f; // there is most room for the name here
    drawName(link, {from.x + fraction * (to.x - from.x), from.y + fraction * (to.y - from.y)}, line);
}

static void draw(const Link &link, int line)
{
    if (isHierarchy(link.rel.id))
        return drawHierarchy(link.from, link.to);

    // Needs a name: an unnamed object would be destroyed at the end of this statement instead of
    // at the end of the function.
    const vn_KeepPlanes kept;
    // Saved because hierarchy lines set no style of their own and would become dashed after an
    // inactive relation.
    const int style = gl::getlstyle();
    if (!link.rel.active)
        gl::setlinestyle(VN_STYLE_DASHED);
    isCurrent(link) ? vn_setGlyphColour(VN_color3, VN_select2WM) : vn_setGlyphColour(VN_color4, VN_select5WM);
    drawRelation(link, line);
    gl::setlinestyle(style);
}

namespace
{
// Draws the relations of one node. Several equal relations to the same element are drawn as one.
class Links
{
  public:
    // Keeps a reference to the node, which must therefore outlive this object.
    Links(const vn_DrawnNode &node, int kinds) : from(node), shownKinds(kinds) {}

    void add(const VN_Relations &side)
    {
        // The index is passed on because it is the relation's group, which isOfShownKind needs.
        for (int group = 0; group < side.nbGroups; ++group)
            for (VN_ARelation &relation : vn_relations(side.groups[group]))
                add(relation, group);
    }

  private:
    struct DrawnLink {
        const __VN_Elem *to;
        int id;
    };

    void add(const VN_ARelation &rel, int group)
    {
        // Null if the relation's target can't be found as a live element. Such relations are
        // skipped.
        __VN_Elem *target = vn_elemdictLiveElem(vn_currentDict(), rel.chapter, rel.elem);
        if (!target)
            return;
        const vn_DrawnNode to = vn_drawnNodeOf(target->grafNode, shownKinds);
        // Covers targets without a box as well as nodes that lead to another element. A line must
        // not end at a box that stands for something else, so only what is attached to the target
        // is considered.
        if (to.elem != target)
            return addAttachments(rel, target);

        const Link link = {rel, group, from, to};
        const auto same = [&](const DrawnLink &each) { return each.to == target && each.id == rel.id; };
        // Relations that aren't shown are not recorded either, so they neither suppress others nor
        // take up a line for a name.
        if (!isShown(link, shownKinds) || std::any_of(drawn.begin(), drawn.end(), same))
            return;
        // Counts earlier relations of other kinds to this target, which gives the row for the
        // name: the first gets 0, the third 2.
        const auto lines = std::count_if(drawn.begin(), drawn.end(),
                                         [=](const DrawnLink &each) { return each.to == target; });
        draw(link, int(lines));
        drawn.push_back({target, rel.id});
    }

    // Clusters, shapes and lattices have no boxes, and materials and textures can be hidden. Their animation is then
    // linked to the node to which they belong.
    void addAttachments(const VN_ARelation &to, const __VN_Elem *attached)
    {
        if (!(shownKinds & VN_SCHEM_SHOW_ANIMATION) || !vn_schematicIsAttachment(to.id))
            return;
        // Calls add again for what the attached element refers to, and add comes back here if that
        // has no box either. Lines still start at the original node: a model with a cluster that
        // has an animation gets a line straight to the animation.
        const VN_Relations &side = attached->forward;
        for (int group = 0; group < side.nbGroups; ++group)
            for (VN_ARelation &relation : vn_relations(side.groups[group]))
                if (vn_schematicIsAttachment(relation.id))
                    add(relation, group);
    }

    const vn_DrawnNode &from;
    const int shownKinds;
    std::vector<DrawnLink> drawn;
};
} // namespace

void vn_schematicDrawLinks(const vn_DrawnNode &from, int shownKinds)
{
    // Only forward relations are followed, so a relation isn't drawn a second time from its
    // target.
    Links(from, shownKinds).add(from.elem->forward);
}
