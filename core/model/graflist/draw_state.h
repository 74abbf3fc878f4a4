#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct __VN_Model;
struct VN_GraphicProps;

// Valid only during one drawing or picking pass, on the thread that draws:

// VN_DisplayType of the view being drawn; VN_setGrafport. 0, 2, 3 colour index with masks, 4, 5
// RGB, 1, 6 no overlays
extern int32_t VN_currentDisplayType;

// Brings what is shown of a surface up to date (display_record.h); 0, 23 null model, 97 stopped
int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props);

// Render triangles of one of its shapes. precision above 0 replaces that of patches and NURBS surfaces. 0, 9 null model
int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision);
void VN_mdlRemoveTmesh(__VN_Model *model); // frees the display record
void VN_cleanUpTriangle(int onlySelected); // frees triangles of the current scene's models
void VN_cleanUpGlist(int onlySelected);    // frees only their display records

// frees `renVrt`, `renTri`, `tcoord`, `tmesh`; recurse 1 = children too
void VN_removeTriangle(__VN_Model *model, int recurse);
