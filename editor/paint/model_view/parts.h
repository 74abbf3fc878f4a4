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
    VN_GraphicProps look = {}; // refers to `shared`
    VN_GpropsGbl shared = VN_gpropsGblDef;
};
extern vn_ModelView vn_modelView;

void vn_closeModelView();

// Makes the view's window current and loads the camera, for as long as this object lives. The current clip is shown
// even where another texture would cover it.
class vn_InModelView
{
  public:
    vn_InModelView();
    ~vn_InModelView();
    vn_InModelView(const vn_InModelView &) = delete;

  private:
    const int before;
};

// The matrix from the model's geometry to the world
const float (*vn_paintedModelMatrix(const __VN_Model *model))[4];

// Visits the meshes of all the model's shapes. They share polygons and corners, but their points can differ.
void vn_eachPaintedMesh(const std::function<void(VN_Mesh *)> &visit);

// Write a change of the view into the model
void vn_paintWriteVertex(const vn_ViewVertex &vertex); // texture coordinates and colour, if they are visible
void vn_paintWritePolygon(const vn_ViewPoly &polygon); // material
void vn_paintSetShading(int material, int model);      // VN_ShadingModel

void vn_refreshCoordinates();                    // reads coordinates again after another clip is shown
void vn_useOwnCoordinates(vn_ViewPoly *polygon); // the mesh's coordinates, not those of a projection
bool vn_showsVertexColours(int material);        // number of a material of the model
int vn_formerShading(int material);              // of a material, before the session

// Finds what the pointer passes over, without gaps between two of its positions.
class vn_PointerTrail
{
  public:
    vn_PointerTrail();
    std::vector<vn_PaintHit> next(); // everything since the last call

  private:
    int x, y;
};

void vn_forgetCopiedPolygon(); // a copy is only valid for the painted model

// Returns the vertices that a brush changes when it hits this one. Polygons that it may not change are left out.
std::vector<vn_ViewVertex *> vn_verticesWith(vn_ViewVertex &hit, bool withCoincident);

// Save the state for undo, before a change. Texture coordinates and materials are saved with the clip's picture,
// everything else with the polygons. A step of that history must be open.
void vn_rememberCoordinates(const vn_ViewVertex &vertex);
void vn_rememberMaterial(const vn_ViewPoly &polygon);
void vn_rememberColour(const vn_ViewVertex &vertex);
void vn_rememberTag(const vn_ViewVertex &vertex);
void vn_rememberFlags(const vn_ViewPoly &polygon);
void vn_rememberShading(int material);

bool vn_paintPolygonShowsClip(const vn_ViewPoly &polygon); // whether it shows the current clip
