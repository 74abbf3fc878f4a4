#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"
#include "editor/paint/session.h"

struct VN_Irect;

// The 3D view of the paint dialog: the painted model with its textures, as they are painted. Pictures can be painted through
// it on all surfaces. The polygons of a mesh can also be selected and highlighted and their vertices tagged, for the commands
// that change where they lie in the texture, and their colours.
//
// All these changes are in the model at once. A session that is discarded takes them back: vn_paintMappingRestore.

struct vn_ViewVertex {
    int polygon, index; // its place: in the view's polygons, and in that one's vertices
    int corner;         // of the mesh's polygon, which has separators between its loops
    VN_Vector position; // in the world
    VN_Vector markEnd;  // of the line that shows its tag, inside the polygon
    float u, v;         // its place in the texture: the corner's own, or that of a projection
    uint32_t colour;    // red in the low byte
    bool isTagged;
    bool endsLoop; // a hole of the polygon follows
};

struct vn_ViewPoly {
    int index;
    int material; // of the model
    VN_Vector normal;
    bool isSelected, isHighlighted;
    bool ownsPlaces; // in the texture: no projection gives them, so they can be changed
    std::vector<vn_ViewVertex> vertices;
};
extern std::vector<vn_ViewPoly>
    vn_viewpolys; // of a mesh: its polygons in their order; empty for other models

// What is flagged and tagged of them; vn_paintTaggedBuild gathers it anew after changes
struct vn_TaggedList {
    std::vector<vn_ViewPoly *> polygons;
    std::vector<vn_ViewVertex *> vertices;
};
extern vn_TaggedList vn_listTagged;
void vn_paintTaggedBuild();

// ---- Life
bool vn_3Dopen(const VN_Irect &area); // in the current window, counted from its corner
void vn_3Dmodel();                    // reads the model
void vn_3Drelease();

void vn_paintElemDraw();
void vn_paintClipTexture3D(const vn_PaintClip &clip); // its picture has changed
void vn_paintAllTextures3D();
void vn_paintShadingDialog(); // how it is drawn
void vn_initCamera();         // fits it to the model
void vn_paintFrameModel();    // and draws it
void vn_paintCameraManip();   // while a button is held

// ---- Picking. Places are on the screen
struct vn_PaintHit {
    vn_ViewPoly *polygon = nullptr;  // of a mesh
    vn_ViewVertex *vertex = nullptr; // its nearest one
    VN_Vector point = {};            // in the world
    __VN_LclMap *texture = nullptr;  // that is seen there; null: none
    int x = 0, y = 0;                // the pixel of its picture
    float step = 0;                  // pixels of the picture from here to the next one of the screen, at most
    bool isHit = false;              // else nothing is there

    explicit operator bool() const { return isHit; }
};
vn_PaintHit vn_polygonRayDetect(int x, int y);

// ---- Which clip is where
__VN_LclMap *vn_paintClipOfPolygon(const vn_ViewPoly &polygon);
void vn_paintFlagClipPolygons(int button);

// ---- Painting and flags, while a button is held
void vn_paint3DStroke();
void vn_paintVertexBrush();
void vn_paint3DPolygonFlags(int button, vn_PaintTool tool);
void vn_paintAllPolygonFlags(int button, vn_PaintTool tool);
void vn_paint3DVertexTags(int button);
void vn_paint3DTexturePick(int button);

// ---- Colours of tagged vertices
void vn_paintVertexPreviewOn();
void vn_paintVertexPreviewOff();
void vn_paintVertexPreviewColour(); // the drawing colour is another
void vn_paintVertexPreviewApply();

// ---- Handles: the vertices of selected polygons, in the picture view
void vn_paintUVOutlinesDraw();
void vn_paintTagHandles();
void vn_paintTransformHandles(); // scales, rotates or translates the tagged ones, by the tool
void vn_paintCentrePosition(int button);
void vn_paintCentreReset(int button);
void vn_paintUVHandleDrag(int button);
void vn_paintUVConvertCommand();

// ---- Commands for the selected polygons
bool vn_paintPolygonAttribCanPaste(bool places, bool colours);
void vn_paintPolygonAttribCopy();
void vn_paintPolygonAttribPaste(bool places, bool colours);
void vn_paintPolygonAttribRotate(int button);
void vn_paintPolygonAttribMirror(int button);

// A mesh without materials has one while it is painted
void vn_paintTempMaterialMake();
void vn_paintTempMaterialEnd(bool keeps);
