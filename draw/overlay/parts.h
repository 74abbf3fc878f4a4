#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Lattice;
struct VN_NurbsSrf;

// The parts of an overlay. Where nothing else is said they are drawn in the present colour.

// Control points, in colours of their own if the node is selected
void vn_drawPoints(const __VN_GrafNode &node, __VN_Model *model);
void vn_drawPoints(const __VN_GrafNode &node, const VN_Lattice &lattice);
void vn_drawPickedParameter(const __VN_Model *model); // marked on a NURBS curve

// Lines from control point to control point, and handles, coloured as the points are
void vn_drawHull(__VN_Model *model, bool selected);

void vn_drawNormals(__VN_Model *model);

// Edges of a mesh in the colours of their marks; elsewhere where U and V, or a curve, begin
void vn_drawDirections(__VN_Model *model);
void vn_drawModifiedArea(__VN_Model *model);

void vn_drawSelectedPolygons(const __VN_Model *model);
void vn_drawPolygonCentres(const __VN_Model *model);

// Trim curves, or their preview; and the lines at a picked place
void vn_drawCurvesOnSurface(const VN_NurbsSrf &surface);
void vn_drawPickedLines(const VN_NurbsSrf &surface);
