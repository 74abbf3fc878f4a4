// Handles a press in the picture or on the model: held keys take precedence over the tool

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/system/event.h"
#include "editor/paint/clips.h"
#include "editor/paint/dialog.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"

// Both views ask this: isFastPick() leaves the right button alone while one of these keys is held,
// and the model view hands the whole press to vn_paintCameraManip().
static bool movesCamera(int mode)
{
    return mode == VN_KEYMODE_ORBIT || mode == VN_KEYMODE_DOLLY || mode == VN_KEYMODE_ZOOM;
}

// Other tools use the right button themselves.
static bool isFastPick(const vn_PaintSession &session, int button)
{
    // The comparison depends on the order of vn_PaintTool: every tool declared up to
    // VN_PAINT_RECTANGLE gets the quick pick, so the place of a new tool in the enumeration
    // decides what its right button does.
    return button == VN_buttonRight && session.tool <= VN_PAINT_RECTANGLE && !session.isCropping &&
           !movesCamera(session.heldMode);
}

// ---- The picture

// Draws with the colour of the button.
static void draw(void (*tool)(), int button)
{
    // The tool gets no button, so the colour has to be set before it starts; if that is refused,
    // nothing is drawn.
    if (vn_paintCurColSet(button))
        tool();
    // Runs after a refusal too, so that the colour of the left button is the current one between
    // presses.
    vn_paintCurColSet(VN_buttonLeft);
}

// Only the right button fills with the background; the middle one picks a colour instead of
// filling.
static void fill(void (*tool)(bool toBackground), int button)
{
    if (button == VN_buttonMiddle)
        vn_paintPickColor2D(button);
    else
        tool(button == VN_buttonRight);
}

static void useTool(vn_PaintTool tool, int button)
{
    switch (tool) {
    case VN_PAINT_PEN:
    case VN_PAINT_LUMINANCE:
        return draw(vn_paintPenStroke, button);
    case VN_PAINT_SPRAY:
        return draw(vn_paintSprayStroke, button);
    case VN_PAINT_LINE:
        return draw(vn_paintLineTool, button);
    case VN_PAINT_ELLIPSE:
        return draw(vn_paintEllipseTool, button);
    case VN_PAINT_RECTANGLE:
        return draw(vn_paintRectangleTool, button);
    case VN_PAINT_SMEAR:
        return vn_paintSmearStroke();
    case VN_PAINT_BLUR:
        return vn_paintBlurStroke();
    case VN_PAINT_FLOOD_FILL:
        return fill(vn_paintFloodFillTool, button);
    case VN_PAINT_ROW_FILL:
        // A lambda without captures turns into the plain function pointer that fill() takes; with
        // a capture it would not compile.
        return fill([](bool toBackground) { vn_paintLineFillTool(/*isRow=*/true, toBackground); }, button);
    case VN_PAINT_COLUMN_FILL:
        return fill([](bool toBackground) { vn_paintLineFillTool(/*isRow=*/false, toBackground); }, button);
    case VN_PAINT_ZOOM:
        return vn_paintZoomTool(button);
    case VN_PAINT_PASTE:
        return vn_paintPasteTool(button);
    default:
        return;
    }
}

static bool hasHandles(const vn_PaintSession &session)
{
    const __VN_LclMap *texture = session.clip->texture;
    return texture && texture->method == VN_T2D_UV && session.showsHandles && session.showsModel;
}

void vn_paintPictureViewEvent(const VN_Event &event)
{
    vn_PaintSession &session = *vn_paintSession;
    const int button = event.value;
    // Tested before the held keys, so with a tool up to VN_PAINT_RECTANGLE a right press reaches
    // the switch below only while a camera key is held.
    if (isFastPick(session, button))
        return vn_paintFastColourPick(button);
    // The crop box takes every button in every mode but zoom, which stays usable while cropping.
    if (session.isCropping && session.heldMode != VN_KEYMODE_ZOOM)
        return vn_paintCropBoxDrag();

    switch (session.heldMode) {
    case VN_KEYMODE_ROTATION:
    case VN_KEYMODE_SCALE:
    case VN_KEYMODE_TRANSLATION:
        // Without handles the press is dropped; it doesn't fall back to the tool.
        if (!hasHandles(session))
            return;
        return button == VN_buttonLeft     ? vn_paintTransformHandles()
               : button == VN_buttonMiddle ? vn_paintCentrePosition(button)
                                           : vn_paintCentreReset(button);
    case VN_KEYMODE_MOVE:
        if (hasHandles(session))
            vn_paintUVHandleDrag(button);
        return;
    case VN_KEYMODE_TAG:
        return vn_paintTagHandles();
    case VN_KEYMODE_SELECT:
        return button == VN_buttonRight ? vn_paintSelectRectangle() : vn_paintPickColor2D(button);
    case VN_KEYMODE_ZOOM:
        return vn_paintZoomTool(button);
    default:
        return useTool(session.tool, button);
    }
}

// ---- The model

void vn_paint3DViewEvent(const VN_Event &event)
{
    vn_PaintSession &session = *vn_paintSession;
    const int button = event.value;
    if (isFastPick(session, button))
        return vn_paintFastColourPick(button);
    if (movesCamera(session.heldMode))
        return vn_paintCameraManip();

    switch (session.heldMode) {
    case VN_KEYMODE_SELECT:
        return session.paintsVertices ? vn_paintPickVertexColor(button) : vn_paintPickColor3D(button);
    case VN_KEYMODE_RAYCASTPOLYGON:
    case VN_KEYMODE_HIGHLIGHTPOLYGON:
        return vn_shiftHeld() ? vn_paintAllPolygonFlags(button, session.tool)
                              : vn_paint3DPolygonFlags(button, session.tool);
    case VN_KEYMODE_TAG:
        // With Shift the tag key acts on polygon flags, as in the two modes above; vertex tags are
        // for a press without it.
        return vn_shiftHeld() ? vn_paintAllPolygonFlags(button, session.tool) : vn_paint3DVertexTags(button);
    case VN_KEYMODE_SLOPE:
        return vn_paint3DTexturePick(button);
    default:
        // The tool isn't looked at here: useTool() serves the picture only, and these two strokes
        // get neither the tool nor the button.
        session.paintsVertices ? vn_paintVertexBrush() : vn_paint3DStroke();
    }
}
