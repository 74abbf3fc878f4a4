#pragma once

#include <functional>

#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "editor/paint/model_view.h"

struct VN_Mesh;

// What the files of the 3D view share.

struct vn_ModelView {
    int window = -1; // of the drawing layer; -1: closed
    VN_Camera camera = {};
    VN_GraphicProps look = {}; // with a shared part of its own
    VN_GpropsGbl shared = VN_gpropsGblDef;
};
extern vn_ModelView vn_modelView;

void vn_closeModelView();

// Loads what its camera sees into the view's window, which stays current for as long as this lives. The current clip is seen
// wherever it lies
class vn_InModelView
{
  public:
    vn_InModelView();
    ~vn_InModelView();
    vn_InModelView(const vn_InModelView &) = delete;

  private:
    const int before;
};

const float (*vn_modelPlace(const __VN_Model *model))[4]; // the matrix that takes its geometry into the world

// The meshes of all its shapes: their polygons and corners are the same, their points may differ
void vn_eachPaintedMesh(const std::function<void(VN_Mesh *)> &visit);

// Into the model, after a change of the view
void vn_paintShowVertex(const vn_ViewVertex &vertex); // place and colour, as far as they are seen
void vn_paintShowPolygon(const vn_ViewPoly &polygon); // its material
void vn_paintSetShading(int material, int model);     // VN_ShadingModel

void vn_refreshPlaces();                     // of the vertices, when another clip is shown
void vn_takeOwnPlaces(vn_ViewPoly *polygon); // those that its corners keep while a projection gives others
bool vn_showsVertexColours(int material);    // of the model
int vn_formerShading(int material);          // before it was painted

// What the pointer passes over: between two places of it nothing is left out
class vn_PointerWay
{
  public:
    vn_PointerWay();
    std::vector<vn_PaintHit> next(); // since the last time, up to where it is now

  private:
    int x, y;
};

void vn_forgetCopiedPolygon(); // it is of the model that was painted

// Those that a brush works on when it hits one: of polygons that it may change
std::vector<vn_ViewVertex *> vn_verticesWith(vn_ViewVertex &hit, bool withCoincident);

// Before a change. Places in the texture, and the materials that go with them, are undone with the clip's picture, all else
// with the polygons: a step of that history is open
void vn_rememberPlace(const vn_ViewVertex &vertex);
void vn_rememberMaterial(const vn_ViewPoly &polygon);
void vn_rememberColour(const vn_ViewVertex &vertex);
void vn_rememberTag(const vn_ViewVertex &vertex);
void vn_rememberFlags(const vn_ViewPoly &polygon);
void vn_rememberShading(int material);

bool vn_paintPolygonShowsClip(const vn_ViewPoly &polygon); // the current one
