#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"
#include "editor/paint/session.h"

struct VN_Irect;

// The 3D view of the paint dialog: the painted model with its textures as they are painted. Pictures can be painted
// through the view on all surfaces. Polygons of a mesh can also be selected and highlighted and their vertices tagged,
// for commands that change their texture coordinates and colours.
//
// All changes are made in the model at once. If the session is discarded, vn_paintMappingRestore undoes them.

struct vn_ViewVertex {
    int polygon, index; // index in vn_viewpolys, and in the polygon's vertices
    int corner;         // index in the mesh polygon, which has separators between its loops
    VN_Vector position; // in the world
    VN_Vector markEnd;  // end of the line that marks a tagged vertex, inside the polygon
    float u, v;         // texture coordinates: the corner's own or those of a projection
    uint32_t colour;    // red in the low byte
    bool isTagged;
    bool endsLoop; // a hole of the polygon follows
};

struct vn_ViewPoly {
    int index;
    int material; // number of the model's material
    VN_Vector normal;
    bool isSelected, isHighlighted;
    bool ownsCoordinates; // can change its texture coordinates: no projection sets them
    std::vector<vn_ViewVertex> vertices;
};
// The polygons of a mesh, in their order; empty for other models
extern std::vector<vn_ViewPoly> vn_viewpolys;

// The flagged polygons and tagged vertices. Call vn_paintTaggedBuild after changes.
struct vn_TaggedList {
    std::vector<vn_ViewPoly *> polygons;
    std::vector<vn_ViewVertex *> vertices;
};
extern vn_TaggedList vn_listTagged;
void vn_paintTaggedBuild();

// ---- Opening and closing
bool vn_3Dopen(const VN_Irect &area); // area: relative to the current window
void vn_3Dmodel();                    // reads the model's polygons into vn_viewpolys
void vn_3Drelease();                  // closes the view and frees its polygons

void vn_paintElemDraw();                              // draws the 3D view
void vn_paintClipTexture3D(const vn_PaintClip &clip); // gives the view the clip's changed picture
void vn_paintAllTextures3D();
void vn_paintShadingDialog(); // asks for the shading of the view
void vn_initCamera();         // fits the camera to the model
void vn_paintFrameModel();    // fits the camera and redraws
void vn_paintCameraManip();   // moves the camera while a button is held

// ---- Picking. Positions are on the screen
struct vn_PaintHit {
    vn_ViewPoly *polygon = nullptr;  // only for meshes
    vn_ViewVertex *vertex = nullptr; // the polygon's nearest vertex
    VN_Vector point = {};            // in the world
    __VN_LclMap *texture = nullptr;  // the texture that is visible there, or null
    int x = 0, y = 0;                // the pixel in the texture's picture
    float step = 0;     // largest distance in the picture between this and the next screen pixels
    bool isHit = false; // false: there is no surface

    explicit operator bool() const { return isHit; }
};
vn_PaintHit vn_polygonRayDetect(int x, int y);

// ---- Clips on polygons
__VN_LclMap *vn_paintClipOfPolygon(const vn_ViewPoly &polygon);
void vn_paintFlagClipPolygons(
    int button); // flags those that show the current clip. Left: selects; middle: highlights

// ---- Painting and flagging while a button is held
void vn_paint3DStroke();
void vn_paintVertexBrush();
void vn_paint3DPolygonFlags(int button, vn_PaintTool tool);
void vn_paintAllPolygonFlags(int button, vn_PaintTool tool);
void vn_paint3DVertexTags(int button);
void vn_paint3DTexturePick(int button);

// ---- Colours of tagged vertices
void vn_paintVertexPreviewOn();
void vn_paintVertexPreviewOff();
void vn_paintVertexPreviewColour(); // after the drawing colour has changed
void vn_paintVertexPreviewApply();

// ---- Handles: the vertices of selected polygons, shown in the picture view
void vn_paintUVOutlinesDraw();
void vn_paintTagHandles();
void vn_paintTransformHandles(); // scales, rotates or translates the tagged handles, depending on the tool
void vn_paintCentrePosition(int button);
void vn_paintCentreReset(int button);
void vn_paintUVHandleDrag(int button);
void vn_paintUVConvertCommand();

// ---- Commands for the selected polygons
bool vn_paintPolygonAttribCanPaste(bool coordinates, bool colours);
void vn_paintPolygonAttribCopy();
void vn_paintPolygonAttribPaste(bool coordinates, bool colours);
void vn_paintPolygonAttribRotate(
    int button); // left: each corner takes the next one's values; middle: the last one's
void vn_paintPolygonAttribMirror(int button); // left: about the top edge; middle: about the edge before it

// Gives a mesh without materials one for the time of the session.
void vn_paintTempMaterialMake();
void vn_paintTempMaterialEnd(bool keeps);
