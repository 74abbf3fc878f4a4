// Flags of polygons and tags of vertices, set in the 3D view

#include "editor/paint/clips.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// The left button sets a flag, the middle one clears it, the right one toggles it.
static bool newFlag(bool flag, int button)
{
    return button == VN_buttonLeft || (button != VN_buttonMiddle && !flag);
}

// The list of tagged items is rebuilt first, so that it agrees with the flags when the views are
// drawn.
static void show()
{
    vn_paintTaggedBuild();
    vn_paintOverlaysRedraw();
    vn_paintElemDraw();
}

static bool setTag(vn_ViewVertex *vertex, bool isTagged)
{
    // The result tells callers whether anything changed. A tag that already has the value is not
    // remembered, which lets inOneStep() drop steps without effect.
    if (vertex->isTagged == isTagged)
        return false;
    vn_rememberTag(*vertex);
    vertex->isTagged = isTagged;
    return true;
}

static bool setFlags(vn_ViewPoly *polygon, bool isSelected, bool isHighlighted)
{
    if (polygon->isSelected == isSelected && polygon->isHighlighted == isHighlighted)
        return false;
    // The old flags must be remembered before they are overwritten.
    vn_rememberFlags(*polygon);
    polygon->isSelected = isSelected;
    polygon->isHighlighted = isHighlighted;
    return true;
}

static bool setFlag(vn_ViewPoly *polygon, int button, vn_PaintTool tool)
{
    // Only one of the two flags follows the button; the other is passed on unchanged. Tools other
    // than VN_PAINT_SELECT change the highlight.
    const bool selects = tool == VN_PAINT_SELECT;
    return setFlags(polygon, selects ? newFlag(polygon->isSelected, button) : polygon->isSelected,
                    selects ? polygon->isHighlighted : newFlag(polygon->isHighlighted, button));
}

// Calls change() as one undo step, which is dropped if it returns false.
template <class Change>
static void inOneStep(const Change &change)
{
    VN_UndoList &history = vn_paintSession->modelHistory;
    VN_startRemember(&history);
    // The abort also skips the redraw, as nothing looks different.
    if (!change())
        return VN_abortRemember(&history);
    VN_stopRemember(&history);
    show();
}

// Calls touch(hit) for everything that the pointer passes.
template <class Touch>
static void dragOver(int button, Touch touch)
{
    inOneStep([&] {
        // isAny covers the whole drag and decides about the undo step, while isNew covers one pass
        // and decides about a redraw. A whole drag is thus undone at once.
        bool isAny = false;
        vn_PointerTrail trail;
        do {
            bool isNew = false;
            // Hits beside the mesh have no polygon and are skipped. The operator |= still calls
            // touch() after an earlier success, so no later hit is missed.
            for (const vn_PaintHit &hit : trail.next())
                isNew |= hit.polygon && touch(hit);
            if (isNew)
                show();
            isAny |= isNew;
        } while (vn_stillHeld(button));
        return isAny;
    });
}

void vn_paint3DPolygonFlags(int button, vn_PaintTool tool)
{
    // Remembers the last polygon in the closure. Otherwise the right button would toggle the flag
    // again on every pass while the pointer stays on the same polygon. Coming back from another
    // polygon does toggle it again.
    dragOver(button, [=, last = static_cast<vn_ViewPoly *>(nullptr)](const vn_PaintHit &hit) mutable {
        if (hit.polygon == last)
            return false;
        last = hit.polygon;
        return setFlag(hit.polygon, button, tool);
    });
}

void vn_paint3DVertexTags(int button)
{
    if (vn_paintSession->previewsVertices)
        return;
    dragOver(button, [=, last = static_cast<vn_ViewVertex *>(nullptr)](const vn_PaintHit &hit) mutable {
        if (hit.vertex == last)
            return false;
        last = hit.vertex;
        bool isAny = false;
        // Each vertex gets its new tag from its own old one. If one of two coincident vertices is
        // tagged, the right button swaps their tags.
        for (vn_ViewVertex *vertex : vn_verticesWith(*hit.vertex, vn_paintSession->takesCoincident))
            isAny |= setTag(vertex, newFlag(vertex->isTagged, button));
        return isAny;
    });
}

void vn_paintAllPolygonFlags(int button, vn_PaintTool tool)
{
    if (tool == VN_PAINT_TAG && vn_paintSession->previewsVertices)
        return;
    inOneStep([=] {
        bool isAny = false;
        for (vn_ViewPoly &polygon : vn_viewpolys) {
            if (tool != VN_PAINT_TAG) {
                isAny |= setFlag(&polygon, button, tool);
                continue;
            }
            // Tags are limited to selected polygons unless takesAllPolygons is set. Selecting and
            // highlighting reach every polygon.
            const bool isMeant = polygon.isSelected || vn_paintSession->takesAllPolygons;
            for (vn_ViewVertex &vertex : polygon.vertices)
                isAny |= isMeant && setTag(&vertex, newFlag(vertex.isTagged, button));
        }
        return isAny;
    });
}

// ---- Polygons of a clip

void vn_paintFlagClipPolygons(int button)
{
    if (button == VN_buttonRight)
        return;
    inOneStep([=] {
        bool isAny = false;
        for (vn_ViewPoly &polygon : vn_viewpolys) {
            // Both flags are replaced on each polygon. With the left button, those that show the
            // clip become selected, the others deselected, and all highlights go; the middle
            // button does the reverse.
            const bool shows = vn_paintPolygonShowsClip(polygon), selects = button == VN_buttonLeft;
            isAny |= setFlags(&polygon, selects && shows, !selects && shows);
        }
        return isAny;
    });
}

void vn_paint3DTexturePick(int button)
{
    const vn_PaintHit hit = vn_polygonRayDetect(gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    if (!hit)
        return;

    // If the polygon doesn't show the current clip, its own clip takes the place of the texture
    // that was hit.
    const __VN_LclMap *texture = hit.texture;
    if (hit.polygon && !vn_paintPolygonShowsClip(*hit.polygon))
        texture = vn_paintClipOfPolygon(*hit.polygon);
    vn_PaintClip *clip = vn_paintClipWith(texture);
    // The clip must change before the flags are set, because they depend on the current clip. With
    // the right button only the clip changes, as vn_paintFlagClipPolygons ignores that button.
    if (clip && clip != vn_paintSession->clip) {
        vn_paintClipActivate(clip);
        vn_paintElemDraw();
    }
    vn_paintFlagClipPolygons(button);
}
