#pragma once

#include <vector>

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct VN_Mesh;

// Pictures are projected from the box round the model that shows them, and hang on materials that others may wear. Commands
// that only reorganise leave all models as they look: by these they make new models of others, and change their points.

// ---- New models look like those that they were made from

// One of the materials that a model shows, null: the default one. It may inherit that, and what lies over all materials
struct vn_Look {
    __VN_Material *material;
    __VN_Model *shown;   // the model
    __VN_Model *wearer;  // who has the material,
    __VN_Model *painted; // the pictures over it,
    __VN_Model *filled;  // and the solid texture; null: nobody

    bool operator==(const vn_Look &other) const; // copies of one can serve both
};

// By the numbers of its polygons, at least one
std::vector<vn_Look> vn_looksOf(__VN_Model *model);

enum vn_LookCopy {
    VN_LOOKS_OF_NOW,    // without their animation
    VN_LOOKS_MOVING,    // with it
    VN_LOOKS_BY_CORNERS // as well, where the new model has another box, or looks of several
};

// The model, in its place, gets copies of them. BY_CORNERS: what was projected lies by coordinates that each part of a mesh was
// given before, in the axes and with the points of `model`, by the looks of the one that it will show
void vn_copyLooks(const std::vector<vn_Look> &looks, __VN_Model *made, vn_LookCopy how);
void vn_meshTakeProjections(VN_Mesh *part, const __VN_Model *model, __VN_Model *shown);

// Of its pictures that lie by own coordinates, a piece of a surface shows the part from first to last (0 to 1) along u or v. They
// are its own. Beyond 1: the surface was closed
void vn_showPart(__VN_Model *piece, bool alongV, float first, float last);

// A model that has left this father, or is a copy of his son: what it no longer shows of him it wears itself
void vn_keepInherited(__VN_Model *model, __VN_Model *father, bool copies);

// ---- Points change, and the textures go along

// Before a command does this to all points, in the model's own axes; null: it bends them. Projections turn with them, or become
// own coordinates of a mesh. The user is told of what can't go along. Others who show the same textures go on doing so
void vn_carryLooks(__VN_Model *model, const float change[4][4]);

// A copy that took its shape from what deforms the source
void vn_keepProjections(__VN_Model *copy, __VN_Model *source);

// A projected picture lies by the corners of the edited mesh from now on, as it did; it keeps its window, repeats and their keys.
// So it does on other models where it can, and else they go on with a copy. On an edited surface it lies by u and v
void vn_layByCorners(__VN_LclMap *picture, __VN_Model *edited);

// Round pictures close, and own coordinates don't: behind the seam lies another copy, and more where a curve moves the picture
struct vn_Unrolled {
    float start, size; // of the part of u in which corners have it in all frames
    int rounds;        // copies
    bool isWhole;      // false: something else drives it, and it will end somewhere
};
vn_Unrolled vn_unrolled(__VN_LclMap *picture);

// On which it can be seen, inherited or not
std::vector<__VN_Model *> vn_modelsWithTexture(const __VN_LclMap *picture);

// While it lives, models whose textures change alike share the copies
class vn_SharedLooks
{
  public:
    vn_SharedLooks();
    ~vn_SharedLooks();
    vn_SharedLooks(const vn_SharedLooks &) = delete;
};
