#pragma once

#include <vector>

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct VN_Mesh;

// Pictures are projected from the bounding box of the model that shows them, and belong to materials that other models
// may share. By these functions, commands that only reorganise a scene keep the look of all models when they make new
// models from others, or change points.

// ---- New models look like those that they were made from

// A material that a model shows, with the textures over it. The model may inherit each of them
struct vn_Look {
    __VN_Material *material;
    __VN_Model *shown;        // the model that shows the material
    __VN_Model *owner;        // the model that has the material
    __VN_Model *pictureOwner; // the model that has the global pictures over the material; null: none
    __VN_Model *solidOwner;   // the model that has the global solid texture; null: none

    bool operator==(const vn_Look &other) const; // true: one copy can serve both
};

// The looks of a model, in the order in which its polygons number its materials; at least one
std::vector<vn_Look> vn_looksOf(__VN_Model *model);

enum vn_LookCopy {
    VN_LOOKS_OF_NOW,    // without animation
    VN_LOOKS_MOVING,    // with animation
    VN_LOOKS_BY_CORNERS // with animation; for a model with another bounding box, or looks of several models
};

// Gives `made`, which is already in its place, copies of these looks. With VN_LOOKS_BY_CORNERS, texture coordinates
// take the place of projections: call vn_meshTakeProjections for each part of the mesh before. The part has the axes
// and points of `model`, and takes the coordinates from the looks of `shown`
void vn_copyLooks(const std::vector<vn_Look> &looks, __VN_Model *made, vn_LookCopy how);
void vn_meshTakeProjections(VN_Mesh *part, const __VN_Model *model, __VN_Model *shown);

// After a surface was cut: pictures that are placed by the surface's own coordinates show, on the piece, their part
// from first to last (0 to 1) along u or v. No other model may share the pictures. last >= first + 1: a closed
// surface was opened
void vn_fitPicturesToPiece(__VN_Model *piece, bool alongV, float first, float last);

// After a model has left `father`, or as a copy of one of its sons: gives the model materials and textures of its own
// for those that it no longer inherits. Without `copies` it shares materials and solid textures
void vn_keepInherited(__VN_Model *model, __VN_Model *father, bool copies);

// ---- Points change, and textures move along

// Call it before a command applies `change` to all points of a model, in its own axes; null: the command deforms them.
// Projections turn along, or become texture coordinates of a mesh, and the user is told of textures that can't follow.
// Other models with the same textures keep their look
void vn_carryLooks(__VN_Model *model, const float change[4][4]);

// For a copy whose rest shape is the deformed shape of its source: its pictures stay where the source shows them
void vn_keepProjections(__VN_Model *copy, __VN_Model *source);

// From now on a projected picture lies by the texture coordinates of the edited mesh, in the same place as before, and
// keeps its window, repeats and their keys. Other models follow if they can, else they get a copy of the former
// picture. On an edited surface the picture lies by u and v
void vn_useTextureCoordinates(__VN_LclMap *picture, __VN_Model *edited);

// A projection round the model is periodic, and texture coordinates aren't. So copies of the picture lie side by side:
// one more behind the seam, and further ones if a curve moves the picture
struct vn_Unrolled {
    float start, size; // the part of u in which corners find the picture in all frames
    int rounds;        // number of copies
    bool isWhole;      // false: something else drives the picture, and its end will show in some frames
};
vn_Unrolled vn_unrolled(__VN_LclMap *picture);

// The models on which the picture can be seen, inherited or not
std::vector<__VN_Model *> vn_modelsWithTexture(const __VN_LclMap *picture);

// While an object of this class lives, models whose textures change in the same way share the changed copies
class vn_ScopedLookSharing
{
  public:
    vn_ScopedLookSharing();
    ~vn_ScopedLookSharing();
    vn_ScopedLookSharing(const vn_ScopedLookSharing &) = delete;
};
