#pragma once

// The items of the paint dialog, and the entries of its menus
enum vn_PaintItem : int {
    VN_PITEM_OK = 1,
    VN_PITEM_DISCARD,
    VN_PITEM_PICTURE,
    VN_PITEM_MODEL,
    VN_PITEM_CLIPS, // the list, in the place of the picture
    VN_PITEM_SIZE,
    VN_PITEM_MAPPING,
    VN_PITEM_UV_LABELS, // two
    VN_PITEM_UV = 10,   // of the pointer, two
    VN_PITEM_XY_LABELS = 12,
    VN_PITEM_XY = 14,
    VN_PITEM_TOOLS = 17, // the first eleven of vn_PaintTool
    VN_PITEM_LAST_TOOL = 27,
    VN_PITEM_TOOL_KEYS = 30,
    VN_PITEM_SHOW_HANDLES = 41,
    VN_PITEM_PASTE_PLACES,
    VN_PITEM_PASTE_COLOURS,
    VN_PITEM_MIRROR, // these four are for attributes of polygons
    VN_PITEM_ROTATE,
    VN_PITEM_COPY,
    VN_PITEM_PASTE,
    VN_PITEM_BRUSH = 51, // its radius + 1
    VN_PITEM_BRUSH_ARROWS,
    VN_PITEM_BRUSH_SLIDER,
    VN_PITEM_BRUSH_PREVIEW,
    VN_PITEM_GRID,
    VN_PITEM_CROP,
    VN_PITEM_SHOW_GRID,
    VN_PITEM_SNAP,
    VN_PITEM_FEATHERED,
    VN_PITEM_UNDO_POLYGONS,
    VN_PITEM_REDO_POLYGONS,
    VN_PITEM_SAVE_PICTURE,
    VN_PITEM_LOAD_PICTURE,
    VN_PITEM_NEW_CLIP,
    VN_PITEM_UNDO,
    VN_PITEM_REDO,
    VN_PITEM_CLIP_LIST, // and back to the picture
    VN_PITEM_CLIPBOARD, // shows it
    VN_PITEM_SHADING,
    VN_PITEM_CHANNELS = 117, // four
    VN_PITEM_LAST_CHANNEL = 120,
    VN_PITEM_COINCIDENT,
    VN_PITEM_ALL_POLYGONS,
    VN_PITEM_FLAGGED_POLYGONS,
    VN_PITEM_PAINT_PICTURE = 128, // in the 3D view
    VN_PITEM_PAINT_VERTICES,
    VN_PITEM_PREVIEW,
    VN_PITEM_KEEP_PREVIEW,
    VN_PITEM_LIVE = 135,
    VN_PITEM_MODE,
    VN_PITEM_EFFECTS,
    VN_PITEM_CLIPBOARD_MENU = 140,
    VN_PITEM_PALETTE_MENU
};

constexpr int vn_paintToolItem(int tool)
{
    return VN_PITEM_TOOLS + tool;
}

enum vn_PaintEffect {
    VN_PEFFECT_LEFT, // turns
    VN_PEFFECT_RIGHT,
    VN_PEFFECT_OFFSET,
    VN_PEFFECT_MIRROR_X,
    VN_PEFFECT_MIRROR_Y,
    VN_PEFFECT_PAINTERLY,
    VN_PEFFECT_TO_RGBA,
    VN_PEFFECT_RESIZE,
    VN_PEFFECT_TO_UV
};
