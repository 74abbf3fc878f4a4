#pragma once

#include <array>
#include <stdint.h>
#include <vector>

#include "core/matter/appearance_copy.h"
#include "core/matter/own_looks.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Texture3D;

// What the sources behind own_looks.h share

namespace looks
{

using Pictures = std::vector<__VN_LclMap *>;
using Materials = std::vector<__VN_Material *>;

Pictures chainOf(__VN_LclMap *first);
Pictures operator+(Pictures a, const Pictures &b);
void warnOfUnadaptedTextures();

// ---- Inherited looks. A model without materials shows those of its nearest ancestor that has some; the same holds
// for pictures and for the solid texture

enum LookKind { MATERIALS, PICTURES, SOLID };
using LookOwners = std::array<const __VN_Model *, 3>; // of each kind; null: none

bool has(const __VN_Model *model, LookKind kind);

// Returns the model whose materials or textures `model` shows, or null. `instances` are those already visited: a master
// may be a descendant of its own instance.
__VN_Model *lookOwnerOf(__VN_Model *model, LookKind kind, std::vector<const __VN_Model *> instances = {});

// Whether a model inherits from its father. An instance looks like its master, and inherits only if neither has a
// material
bool inherits(__VN_Model *model, LookKind kind);
std::vector<__VN_Elem *> instancesOf(const __VN_Model *master);
Materials materialsOf(const __VN_Model *model);
Pictures picturesOf(const __VN_Model *model);

void assign(__VN_Model *model, const Materials &materials);
void assign(__VN_Model *model, const Pictures &pictures);
void assign(__VN_Model *model, __VN_Texture3D *solid);
void useCopies(__VN_Model *model, const __VN_Model *lookOwner, LookKind kind, vn_CopyExtent extent);

// Find all owners before this call: an instance that has got a material no longer inherits the rest.
void useLooksOf(__VN_Model *model, const LookOwners &lookOwners, bool copies);

// ---- Projections and own coordinates

bool isRound(const __VN_LclMap &picture);
bool isProjected(const __VN_LclMap *picture);
bool areSame(const VN_Vector &a, const VN_Vector &b);

// A corner has only one pair of texture coordinates. Pictures can share them if they have the same projection; their
// windows may differ
bool fitTogether(const __VN_LclMap *a, const __VN_LclMap *b);

// Of the pictures on the same polygons, those that can lie by texture coordinates taken from the first one's projection
Pictures fitForCorners(const Pictures &pictures);

// Texture coordinates aren't periodic. So a periodic picture, which goes on behind its end, is replaced by several
// copies of itself side by side
void layCopiesSideBySide(int times, float &scale, int16_t &repeat, int16_t &alternate);

// Whether keys or a formula drive an attribute: they would overwrite a new value
bool isDriven(const __VN_Elem *texture, int first, int last);
bool isDriven(__VN_LclMap *picture, int attribute);
bool isProjectionDriven(__VN_LclMap *picture);

// Whether a picture looks different by texture coordinates: animation of its projection ends, and a picture that is
// wider than the way round the model no longer overlaps itself.
bool changesByCorners(__VN_LclMap *picture);

// Whether a polygon lies across the axis of a round picture, like the top of a box: its corners say nothing about its
// middle.
bool isAnyAcross(const __VN_LclMap *round, const VN_Mesh *mesh, int material);

// Stores a projection in the texture coordinates of the model's first shape. False: a part of it, or an instance, will
// look different
bool storeProjection(__VN_Model *model, __VN_Model *source, __VN_LclMap *picture, int material);

// Lets the picture lie by texture coordinates in place of its projection. Its window stays.
void useTextureCoordinates(__VN_LclMap *picture);

// ---- Positions of textures

// The position of a texture: pictures use the first two fields, solid textures the last three
struct TexturePosition {
    int method;
    VN_Vector rotation, scale, translation;

    bool operator==(const TexturePosition &other) const
    {
        return method == other.method && areSame(rotation, other.rotation) && areSame(scale, other.scale) &&
               areSame(translation, other.translation);
    }
};
using TexturePositions = std::vector<TexturePosition>;

TexturePosition positionOf(const __VN_LclMap *picture);
TexturePosition positionOf(const __VN_Texture3D *solid);
TexturePositions texturePositionsOf(const __VN_Material *material);
void setPosition(__VN_LclMap *picture, const TexturePosition &position);
void setPosition(__VN_Texture3D *solid, const TexturePosition &position);
void setPosition(__VN_Material *material, const TexturePositions &positions);

// Splits a matrix into unit axes and their lengths. False: the matrix skews or mirrors
bool splitIntoAxes(float axes[4][4], float (&size)[3]);

// Solid textures fill a space, so they must show in the new space what they show in the old one, to which `back` leads.
// Returns false if the texture can't follow, because `back` skews or something drives it
bool findPosition(__VN_Texture3D *solid, const float back[4][4], TexturePosition *position);

} // namespace looks
