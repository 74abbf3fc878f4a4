#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_GrafNode;
struct __VN_Model;

// What the commands that extrude and revolve the selected contours have in common.

// ---- What they make: polygons, or surfaces as the contour is one of splines or of NURBS

enum vn_SolidKind { VN_SOLID_MESH, VN_SOLID_PATCH, VN_SOLID_NURBS };

struct vn_SolidChoice {
    int kind = VN_SOLID_MESH;
    int patchType = 0, degree = 2; // buttons, from 0

    // What such contours can't become are polygons.
    void fit(bool isNurbs);
    int16_t isSurface() const { return kind != VN_SOLID_MESH; }
    int32_t surfaceType(int32_t other) const; // as the relations store it; of polygons `other`
};

// The buttons of a dialog for it; the types are three each, next to each other
struct vn_SolidButtons {
    int mesh, patch, nurbs, patchTypes, degrees;

    void show(__VN_Dialog *dialog, const vn_SolidChoice &choice) const;
    bool click(int item, vn_SolidChoice *choice) const; // false: none of them
};

// ---- The selected models

// 0, and the user knows why: the contour has too few points to be drawn
bool vn_contourIsDrawn(const __VN_Model *contour);

// A new solid joins the scene, selected, with a copy of its contour's first material.
__VN_GrafNode *vn_addSolid(__VN_Model *solid, __VN_Model *contour);

// What wasn't made, at the end; empty: all is well
void vn_warnOfSolids(const char *why);
