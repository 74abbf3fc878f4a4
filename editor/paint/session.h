#pragma once

#include <array>
#include <list>
#include <stdint.h>
#include <string>
#include <vector>

#include "core/picture/palette.h"

struct __VN_Dialog;
struct __VN_Elem;
struct __VN_LclMap;
struct __VN_Model;

// The state of the paint tool. There is one session at a time, from the opening of the dialog to its end.
//
// A clip is a picture that can be painted: the picture of a texture, of a file, or a piece of another picture. The
// tools change the current clip, in the picture view and through the model in the 3D view.
//
// A press calls the function of the held key or the current tool (dispatch.cpp). On the model, it paints the pixel of
// the picture that a render shows at that point (model_view/picking.cpp). The tool paints while the button is held, and
// saves the pixels that it replaces: a stroke is one undo step (history.h). "OK" saves the pictures and makes the
// textures use the new files; "Discard" restores the model's look.

enum vn_PaintMode { VN_PAINT_RGBA, VN_PAINT_ALPHA, VN_PAINT_INDEXES }; // INDEXES: in colours of the palette

enum vn_PaintTool {
    VN_PAINT_PEN,
    VN_PAINT_SPRAY,
    VN_PAINT_LUMINANCE,
    VN_PAINT_SMEAR,
    VN_PAINT_BLUR,
    VN_PAINT_LINE,
    VN_PAINT_ELLIPSE,
    VN_PAINT_RECTANGLE,
    VN_PAINT_FLOOD_FILL,
    VN_PAINT_ROW_FILL,
    VN_PAINT_COLUMN_FILL,
    VN_PAINT_ZOOM,
    VN_PAINT_PICK, // a colour; the right button selects a rectangle
    VN_PAINT_PASTE,
    VN_PAINT_SELECT, // polygons
    VN_PAINT_HIGHLIGHT,
    VN_PAINT_TAG, // vertices: their texture coordinates are handles in the picture view
    VN_PAINT_SCALE,
    VN_PAINT_ROTATE,
    VN_PAINT_TRANSLATE,
    VN_PAINT_MOVE,
    VN_PAINT_PICK_TEXTURE
};

// Pixels of a picture; x1 and y1 are included
struct vn_PaintArea {
    int x0 = 0, y0 = 0, x1 = -1, y1 = -1;
    bool operator==(const vn_PaintArea &) const = default;

    bool isEmpty() const { return x1 < x0 || y1 < y0; }
    bool holds(int x, int y) const { return x >= x0 && x <= x1 && y >= y0 && y <= y1; }
    int width() const { return x1 - x0 + 1; }
    int height() const { return y1 - y0 + 1; }
    vn_PaintArea within(const vn_PaintArea &other) const
    {
        return {std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1),
                std::min(y1, other.y1)};
    }
    vn_PaintArea ordered() const // if the corners are in any order
    {
        return {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)};
    }
    vn_PaintArea widened(int by) const { return {x0 - by, y0 - by, x1 + by, y1 + by}; }
};

struct vn_PaintPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels; // the lowest row first; red in the low byte, alpha in the high one
    float ratio = 1;              // width / height of a pixel; saved in the file

    explicit operator bool() const { return !pixels.empty(); }
    uint32_t &at(int x, int y) { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    uint32_t at(int x, int y) const { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    vn_PaintArea area() const { return {0, 0, width - 1, height - 1}; }
};

struct vn_PaintCrop { // of a texture: columns and rows, counted from the top
    int16_t isOn = 0, u[2] = {}, v[2] = {};
};

struct vn_PaintClip { // a picture that can be painted
    std::string name;
    __VN_LclMap *texture = nullptr; // null: the clip isn't on a model
    bool isGlobal = false;          // the texture is on the whole model, not on one material
    int material = -1;              // the number of a local texture's material in the model
    vn_PaintMode mode = VN_PAINT_RGBA;

    vn_PaintPicture picture;
    // With VN_PAINT_INDEXES: the picture before it was reduced to the palette, same size
    vn_PaintPicture unreduced;
    vn_PaletteWork colours; // the palette and, with VN_PAINT_INDEXES, the indexed picture
    VN_UndoList history;    // of picture and palette

    vn_PaintCrop formerCrop; // of the texture when the session began
    bool isDummy = false;    // stands in for the picture of a model without textures
    struct {
        uint64_t state = 0; // hash of the picture in the file; 0: no file has it
        int width = 0, height = 0;
        bool isMirrored = false; // since then, left-right
        int quarters = 0;        // quarter turns after that, counter-clockwise: 0 to 3
    } saved;
    bool isOffset = false; // by half the size; the next offset undoes it
};

struct vn_PaintGrid {
    int columns = 16, rows = 16; // pixels between the lines
    enum Origin { BOTTOM_LEFT, BOTTOM_RIGHT, TOP_LEFT, TOP_RIGHT, OFFSETS } origin = BOTTOM_LEFT;
    int xOffset = 0, yOffset = 0;
    bool isShown = false, snaps = false;
};

struct vn_PaintSession {
    __VN_Dialog *dialog = nullptr;
    __VN_Elem *element = nullptr; // of the model
    __VN_Model *model = nullptr;  // null: only pictures are painted
    bool showsModel = false;      // the 3D view is open

    std::list<vn_PaintClip> clips; // starts with a dummy
    vn_PaintClip *clip = nullptr;  // the current one
    vn_PaintPicture clipboard;
    vn_IndexedPicture clipboardIndexes; // in colours of clipboardPalette; can be empty
    vn_Palette clipboardPalette;
    VN_UndoList modelHistory; // changes of polygons and vertices

    vn_PaintTool tool = VN_PAINT_PEN;
    int heldMode = 0;                       // VN_KEYMODE_... of a held key that changes the tool, or 0
    vn_PaintTool toolBefore = VN_PAINT_PEN; // returns when that key is released
    std::array<uint8_t, 4> colour = {};     // drawing colour, multiplied by its alpha
    int colourEntry = 0;                    // its entry in the palette
    int radius = 4;                         // of the brush, 0 to 30
    bool isFeathered = true;                // soft edge of the pen
    std::array<bool, 4> channels = {true, true, true, false}; // channels that tools may change
    std::vector<uint8_t> covered; // by pixel: how far the current stroke has covered it, 0 to 255

    bool hasSelection = false;
    vn_PaintArea selection;
    vn_PaintGrid grid;
    bool isCropping = false;

    bool showsPicture = true; // false: shows the list of clips
    bool showsHandles = false;
    bool updatesModel = false; // during a stroke

    // Painting in the 3D view
    bool paintsVertices = false; // the vertices' colours, not the picture
    bool previewsVertices = false;
    bool takesCoincident = true;  // tools change all vertices at the same place
    bool takesAllPolygons = true; // false: only selected ones
    bool pastesCoordinates = false,
         pastesColours = false;     // texture coordinates and vertex colours of polygons
    float centre[2] = {0.5f, 0.5f}; // for scaling and rotating handles
};
extern vn_PaintSession *vn_paintSession; // null: none
