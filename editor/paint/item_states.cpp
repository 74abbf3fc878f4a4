// Updates which items of the paint dialog are available, and their check marks. A clip is a picture that can be painted

#include <stdio.h>

#include <algorithm>
#include <initializer_list>

#include "core/dialog/dialog.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/dialog.h"
#include "editor/paint/effects.h"
#include "editor/paint/items.h"
#include "editor/paint/model_view.h"

using enum dialogs::texture_paint::Item;

// Sets each mark from the session instead of toggling it, so the dialog can't drift from the real
// state. Pairs such as PAINT_PICTURE and PAINT_VERTICES get opposite values of one flag, so
// exactly one of them is marked.
static void showMarks(const vn_PaintSession &session)
{
    const struct {
        int item;
        bool isOn;
    } marks[] = {{LIVE, session.updatesModel},
                 {PAINT_PICTURE, !session.paintsVertices},
                 {PAINT_VERTICES, session.paintsVertices},
                 {PREVIEW, session.previewsVertices},
                 {COINCIDENT, session.takesCoincident},
                 {ALL_POLYGONS, session.takesAllPolygons},
                 {FLAGGED_POLYGONS, !session.takesAllPolygons},
                 {PASTE_PLACES, session.pastesCoordinates},
                 {PASTE_COLOURS, session.pastesColours},
                 {SHOW_HANDLES, session.showsHandles},
                 {FEATHERED, session.isFeathered},
                 {SHOW_GRID, session.grid.isShown},
                 {SNAP, session.grid.snaps},
                 {CROP, session.isCropping}};
    for (const auto &[item, isOn] : marks)
        VN_setStateItem(session.dialog, item, isOn);
    // Needs the four channel items to be numbered in a row, in the order of session.channels.
    for (int i = 0; i < 4; ++i)
        VN_setStateItem(session.dialog, CHANNELS + i, session.channels[size_t(i)]);
    VN_setPopMenuSel(session.dialog, MODE, /*menuId=*/1, session.clip->mode);

    // Long enough for any two numbers: 6 characters, twice up to 11 for an int, the x and the
    // final zero make 30.
    char title[40];
    snprintf(title, sizeof title, "Grid: %dx%d", session.grid.columns, session.grid.rows);
    VN_setItemTitle(session.dialog, GRID, title);
}

static bool hasUV(const __VN_LclMap *texture)
{
    return texture && texture->method == VN_T2D_UV;
}

// Returns whether exactly one polygon is flagged, and it is selected and has attributes to copy.
static bool canCopyAttributes(const __VN_Model &model)
{
    // The size is tested first, as polygons[0] exists only if something is flagged.
    if (vn_listTagged.polygons.size() != 1 || !vn_listTagged.polygons[0]->isSelected)
        return false;
    const vn_ViewPoly &polygon = *vn_listTagged.polygons[0];
    // The material number is checked against the model's list before it is used as an index.
    // Either vertex colours or UV coordinates are enough for copying.
    const bool hasColours = polygon.material >= 0 && polygon.material < model.nbMtrl &&
                            model.mtrl[polygon.material]->shadingModel == VN_SHADING_VERTEX_COLOUR;
    return hasColours || hasUV(vn_paintClipOfPolygon(polygon));
}

// Sorts the items by what they need: an editable mesh, a texture, or a picture that isn't a dummy.
// The flags are worked out once, and each call of allow then sets its items to available or grey,
// whatever they were before.
static void greyItems(const vn_PaintSession &session)
{
    const __VN_Model *model = session.model;
    const vn_PaintClip &clip = *session.clip;
    // The model is tested for null in each flag that reads it. As editsMesh includes isMesh, the
    // model can be used without another test wherever editsMesh is true.
    const bool isMesh = model && model->type == VN_MODELTYPE_MESH, hasMaterial = model && model->nbMtrl > 0,
               editsMesh = session.showsModel && isMesh && hasMaterial, hasTexture = clip.texture,
               hasIndexes = clip.mode == VN_PAINT_INDEXES,
               showsRealPicture = !clip.isDummy && session.showsPicture,
               pastes = session.pastesCoordinates || (session.pastesColours && !session.previewsVertices),
               hasSelected = std::ranges::any_of(vn_listTagged.polygons, &vn_ViewPoly::isSelected);

    const auto allow = [&](std::initializer_list<int> items, bool isAllowed) {
        for (const int item : items)
            VN_setStateGhost(session.dialog, item, !isAllowed);
    };
    allow({PAINT_PICTURE}, session.showsModel && hasMaterial && hasTexture);
    allow({PAINT_VERTICES, COINCIDENT, ALL_POLYGONS, FLAGGED_POLYGONS}, editsMesh);
    // Stays available during a preview even without flagged vertices, so that the preview can be
    // switched off again.
    allow({PREVIEW}, editsMesh && (session.previewsVertices || !vn_listTagged.vertices.empty()));
    allow({KEEP_PREVIEW}, editsMesh && session.previewsVertices);
    allow({PASTE_PLACES, PASTE_COLOURS}, editsMesh && hasSelected);
    // Needs something to turn: coordinates, or colours outside a preview.
    allow({ROTATE, MIRROR}, editsMesh && hasSelected && pastes);
    allow({PASTE}, editsMesh && hasSelected &&
                       vn_paintPolygonAttribCanPaste(session.pastesCoordinates, session.pastesColours));
    // The order matters, as *model may only be used once editsMesh has shown that there is a
    // model.
    allow({COPY}, editsMesh && canCopyAttributes(*model));
    allow({LIVE, SHADING}, session.showsModel);
    allow({SHOW_HANDLES}, hasMaterial && hasTexture);

    allow({FEATHERED}, !clip.isDummy && !hasIndexes);
    allow({CROP}, hasTexture && session.showsPicture);
    allow({SHOW_GRID, EFFECTS, MODE}, showsRealPicture);
    allow({SNAP, SAVE_PICTURE, CLIPBOARD_MENU, GRID}, !clip.isDummy);
    // A mesh is enough for the brush, even if the clip is a dummy.
    allow({BRUSH, BRUSH_ARROWS, BRUSH_SLIDER}, !clip.isDummy || isMesh);

    // Each tool has two items, at the same distance from TOOLS and TOOL_KEYS, which are greyed
    // together.
    const auto allowTool = [&](int tool, bool isAllowed) {
        allow({TOOLS + tool, TOOL_KEYS + tool}, isAllowed);
    };
    // Indexes limit the painting of pictures only; vertices take colours in any case.
    const bool worksOnColours = !hasIndexes || session.paintsVertices;
    allowTool(VN_PAINT_PEN, isMesh || showsRealPicture);
    // With indexes and the picture hidden, these two are grey while the model's picture is
    // painted, but available on a mesh once vertices are painted.
    for (const vn_PaintTool tool : {VN_PAINT_SPRAY, VN_PAINT_LUMINANCE})
        allowTool(tool, (isMesh || showsRealPicture) && (session.showsPicture || worksOnColours));
    // Both need a picture with real colours. In the model view they also need a mesh, and they
    // don't work on vertices.
    for (const vn_PaintTool tool : {VN_PAINT_SMEAR, VN_PAINT_BLUR})
        allowTool(tool, !clip.isDummy && !hasIndexes &&
                            (session.showsPicture || (isMesh && !session.paintsVertices)));
    // Relies on these tools being neighbours in vn_PaintTool, from the line to the column fill.
    // They all need the picture view.
    for (int tool = VN_PAINT_LINE; tool <= VN_PAINT_COLUMN_FILL; ++tool)
        allowTool(tool, showsRealPicture);
}

// The clip and the model have separate histories, so undo for one can be grey while it is
// available for the other.
static void greySteps(vn_PaintSession &session)
{
    const auto allow = [&](int item, bool isAllowed) { VN_setStateGhost(session.dialog, item, !isAllowed); };
    allow(UNDO, VN_isUndo(&session.clip->history));
    allow(REDO, VN_isRedo(&session.clip->history));
    // During a preview the polygon steps are blocked, whatever the model's history holds.
    allow(UNDO_POLYGONS, !session.previewsVertices && VN_isUndo(&session.modelHistory));
    allow(REDO_POLYGONS, !session.previewsVertices && VN_isRedo(&session.modelHistory));
}

static void greyEntries(const vn_PaintSession &session)
{
    // Callers count entries from 0 but the menu counts from 1, so PASTE with the value 2 greys
    // entry 3. In this function PASTE means that entry, as the local enum hides the dialog item of
    // the same name.
    const auto allow = [&](int menu, int entry, bool isAllowed) {
        VN_setPopMenuGhost(session.dialog, menu, entry + 1, !isAllowed);
    };
    // entries of the clipboard's menu, then those of the palette's menu
    enum { PASTE = 2, NEW_CLIP, APPLY_DITHERED = 2, APPLY, REDUCE };
    const vn_PaintClip &clip = *session.clip;
    const bool hasIndexes = clip.mode == VN_PAINT_INDEXES,
               isMesh = session.model && session.model->type == VN_MODELTYPE_MESH;
    for (const int entry : {PASTE, NEW_CLIP})
        allow(CLIPBOARD_MENU, entry, bool(session.clipboard));
    allow(PALETTE_MENU, APPLY_DITHERED, hasIndexes);
    allow(PALETTE_MENU, APPLY, hasIndexes);
    allow(PALETTE_MENU, REDUCE, !hasIndexes && !clip.isDummy);
    const auto isThere = [](const vn_PainterlyEffect &effect) { return !effect.path().empty(); };
    // One effect with a path is enough to make the entry available.
    allow(EFFECTS, VN_PEFFECT_PAINTERLY, std::ranges::any_of(vn_paintEffectList(), isThere));
    allow(EFFECTS, VN_PEFFECT_TO_RGBA, hasIndexes);
    // Offered only for a texture that uses another method, as there is nothing to convert if it
    // already has UV coordinates.
    allow(EFFECTS, VN_PEFFECT_TO_UV, isMesh && clip.texture && !hasUV(clip.texture));
}

// Call this after a change to the session, clip, model or selection that the dialog should
// reflect. The session must have a clip, which is read without a null test, while the model may be
// missing.
void vn_paintGhostItems()
{
    showMarks(*vn_paintSession);
    greyItems(*vn_paintSession);
    greySteps(*vn_paintSession);
    greyEntries(*vn_paintSession);
}
