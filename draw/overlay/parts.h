#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Lattice;
struct VN_NurbsSrf;

// The parts of an overlay, drawn in the present colour unless a comment says otherwise.

// Control points, in colours of their own if the node is selected
void vn_drawPoints(const __VN_GrafNode &node, __VN_Model *model);
void vn_drawPoints(const __VN_GrafNode &node, const VN_Lattice &lattice);
void vn_drawPickedParameter(const __VN_Model *model); // the parameter that is marked on a NURBS curve

// Lines between control points, and handles, in the colours of the points
void vn_drawHull(__VN_Model *model, bool selected);

void vn_drawNormals(__VN_Model *model);

// Mesh edges in the colours of their marks; on other models the starts of U and V, or of the curve
void vn_drawDirections(__VN_Model *model);
void vn_drawModifiedArea(__VN_Model *model);

void vn_drawSelectedPolygons(const __VN_Model *model);
void vn_drawPolygonCentres(const __VN_Model *model);

// Trim curves, or their preview, and the lines at a picked parameter
void vn_drawCurvesOnSurface(const VN_NurbsSrf &surface);
void vn_drawPickedLines(const VN_NurbsSrf &surface);
