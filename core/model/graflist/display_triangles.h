#pragma once

#include <span>
#include <stdint.h>

#include "core/model/model_types.h"

enum VN_GeomType : int32_t;
struct __VN_Model;
struct VN_GraphicProps;

// The triangles and vertex arrays with which models are drawn. They are kept until they are removed, or until the data
// from which they are made changes.

// Brings the arrays of a model's surface up to date (display_record.h). Returns VN_DrawAnswer
int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props);

// Makes the arrays of many small models that were never drawn, on all cores at once, before VN_modelGlist needs them.
// Each model may occur only once. Returns VN_DrawAnswer
int vn_makeGlistsAhead(std::span<__VN_Model *const> models, VN_GraphicProps *props);

// Makes the render triangles of one shape. A precision above 0 replaces that of patches and NURBS surfaces. Returns
// VN_DRAW_DONE, or VN_DRAW_NO_SHAPE if there is no model
int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision);

void VN_mdlRemoveTmesh(__VN_Model *model); // frees the arrays for drawing
// Frees all triangles, also those for renders. recurse 1: of the whole branch
void VN_removeTriangle(__VN_Model *model, int recurse);
void VN_cleanUpGlist(int onlySelected);    // frees the arrays for drawing of the scene's models
void VN_cleanUpTriangle(int onlySelected); // frees all triangles of the scene's models
