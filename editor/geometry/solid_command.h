#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_GrafNode;
struct __VN_Model;

// Functions shared by the commands that extrude and revolve the selected contours

// ---- Kind of geometry: polygons, or a surface of the contour's own kind, with splines or NURBS

enum vn_SolidKind { VN_SOLID_MESH, VN_SOLID_PATCH, VN_SOLID_NURBS };

struct vn_SolidChoice {
    int kind = VN_SOLID_MESH;
    int patchType = 0, degree = 2; // index of the button

    // Changes the choice to polygons if the contour can't become such a surface
    void fit(bool isNurbs);
    int16_t isSurface() const { return kind != VN_SOLID_MESH; }
    int32_t surfaceType(int32_t other) const; // as relations store it; for polygons, returns `other`
};

// The buttons for the choice in a dialog. Types and degrees have three buttons each, next to each other
struct vn_SolidButtons {
    int mesh, patch, nurbs, patchTypes, degrees;

    void show(__VN_Dialog *dialog, const vn_SolidChoice &choice) const;
    bool click(int item, vn_SolidChoice *choice) const; // false: the item is none of them
};

// ---- The selected models

// Returns false and tells the user if the contour has too few points to be drawn
bool vn_contourIsDrawn(const __VN_Model *contour);

// Adds a new solid to the scene and selects it. It gets a copy of the contour's first material
__VN_GrafNode *vn_addSolid(__VN_Model *solid, __VN_Model *contour);

// Warns at the end if solids couldn't be made. why: the reason; "": all were made
void vn_warnOfSolids(const char *why);
