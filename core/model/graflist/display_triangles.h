#pragma once

#include <span>
#include <stdint.h>

enum VN_GeomType : int32_t;
struct __VN_Model;
struct VN_GraphicProps;

// The triangles and vertex arrays by which models are shown. They stay for all pictures until somebody frees them, or what they
// are made from changes.

// Brings what is shown of a surface up to date (display_record.h). 0 done, 23 no model, VN_DRAW_STOPPED
int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props);

// The same ahead of it, for those of many models that were never shown and are small: all cores make them side by side. Each
// model comes once
int vn_modelGlistsAhead(std::span<__VN_Model *const> models, VN_GraphicProps *props);

// Render triangles of one of its shapes. precision above 0 replaces that of patches and NURBS surfaces. 0 done, 9 no model
int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision);

void VN_mdlRemoveTmesh(__VN_Model *model);              // frees what is shown
void VN_removeTriangle(__VN_Model *model, int recurse); // and the render triangles; 1: of all below it, too
void VN_cleanUpGlist(int onlySelected);                 // both for the models of the current scene
void VN_cleanUpTriangle(int onlySelected);
