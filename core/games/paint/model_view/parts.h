#pragma once

#include <stdint.h>

#include <functional>

#include "core/games/paint/model_view.h"
#include "core/graphic/gprops.h"
#include "core/matter/camera.h"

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

vn_PaintArea vn_paintShownPart(const vn_PaintPicture &picture,
                               const __VN_LclMap &texture); // within its crop window

void vn_refreshPlaces();            // of the vertices, when another clip is shown
int vn_formerShading(int material); // before it was painted

vn_PaintClip *vn_paintClipWith(const __VN_LclMap *texture); // null: none
