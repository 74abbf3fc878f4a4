#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_ShaderCopyType : int32_t;
struct __VN_Material;
struct __VN_Model;
struct __VN_UDF;
struct __VN_UserNode;
struct VN_RGBA;
struct VN_Txt3d;
struct VN_Vector;

// A solid texture is a pattern that fills space: marble, wood or clouds, coloured by a ramp of five colours. A model
// has at most one, and so has a material, but several of them may share a texture.
//
// VN_texture3DAllocate, VN_texture3DCopy and VN_txt3dCopy make one, VN_txt3dFree frees it. VN_updTxt3dTurb computes the
// fields marked as derived, and must be called after each change.
struct __VN_Texture3D {
    char *name;
    int32_t kind;         // VN_SolidPattern; 16 bits in files
    float frequency;      // = 1; file code 5
    float angle;          // of veins and rings, radians
    float turbulence;     // = 1; file code 4
    int32_t nbIter;       // = 1, 1..8 octaves of turbulence; 16 bits in files
    float exponent;       // = 1; the larger, the weaker the finer octaves
    int16_t alphaMapping; // = VN_MASK_NONE: what scales `blending`; file code 32
    float blending;       // = 1; file code 31
    // = VN_MASK_ALPHA: what scales reflection, transparency and roughness; file code 33
    int16_t effectMapping;
    VN_RGBA colors[5];      // = grey ramp 0 to 1; alpha 0
    float fct1, fct2, fct3; // = .25 .5 .75; positions of the middle colours on the ramp, in ascending order
    VN_Txt3d *txt3d;        // owned, derived: the pattern in the form that the renderers read
    VN_Vector scale;        // = 1 1 1
    VN_Vector rotation;     // radians
    VN_Vector translation;
    float tform[4][4];       // derived from the three above: from the model's axes into the pattern's
    int32_t effectFlags[10]; // derived, like __VN_LclMap::effectOn
    float ambient;           // = .75
    float diffuse;           // = 1
    float specular, reflection, transparency, spareFactorA, roughness;
    float spareFactorB;      // = 1 (0 in VN_defaultTxt3d)
    float renderFactors[8];  // frame: by vn_TextureEffect
    __VN_UDF *udf;           // owned, a single instance
    int16_t displacement;    // file code 35
    __VN_UserNode *userData; // owned
    int32_t leftAlone;       // 1: only a deleted model or its material still has it, and frees it in the end
};

extern __VN_Texture3D VN_defaultTxt3d; // the defaults, read only

// ---- Life

// Returns a new texture with defaults, null out of memory. Call VN_updTxt3dTurb before it is used
__VN_Texture3D *VN_texture3DAllocate();
void VN_texture3DInitialize(__VN_Texture3D *texture);     // sets the defaults; builds and frees nothing
__VN_Texture3D *VN_texture3DCopy(__VN_Texture3D *source); // new, for the working record of file readers

// Returns a new texture for a duplicate in a scene, with its own name, shader instance and pattern
__VN_Texture3D *VN_txt3dCopy(__VN_Texture3D *source);
void VN_copyT3DShader(__VN_Texture3D *texture, __VN_UDF *shader); // like VN_copyT2DShader

// Copies settings and name, and builds the pattern. The old user data of the destination aren't freed: the caller owns
// them now
void VN_txt3dTransfer(__VN_Texture3D *source, __VN_Texture3D *destination, VN_ShaderCopyType copyType);

// Frees the record and what it owns; the caller must null its pointer. `model` is ignored
void VN_txt3dFree(__VN_Model *model, __VN_Texture3D *texture);

int vn_texture3DEqual(const __VN_Texture3D *a, const __VN_Texture3D *b); // 1 when both look the same

// ---- After a change of settings

void VN_updTxt3dTurb(__VN_Texture3D *texture); // builds all derived fields: pattern, matrix and effects

// Marks it as unsaved, and redraws it with its models and materials
void VN_texture3DSetDirty(__VN_Texture3D *texture);

// Checked setters, which return 0
int VN_validTxt3dNbIter(__VN_Texture3D *texture, int count);    // 1..8
int VN_validTxt3dFct1(__VN_Texture3D *texture, float position); // 0 to fct2
int VN_validTxt3dFct2(__VN_Texture3D *texture, float position); // fct1 to fct3
int VN_validTxt3dFct3(__VN_Texture3D *texture, float position); // fct2 to 1

// ---- On models and materials

int VN_texture3DStillUsed(__VN_Texture3D *texture); // 1 while a model or material uses it

// Give a model or material a solid texture, with the relation. 1: done; 0, with a message: it has one already
int vn_texture3Dgassociate(__VN_Model *model, __VN_Texture3D *texture);
int vn_texture3Dlassociate(__VN_Material *material, __VN_Texture3D *texture);

enum vn_TextureRelation : int32_t { VN_KEEP_RELATION, VN_END_RELATION }; // for `relax`

// Remove the texture from a model or material and return 1
int VN_texture3Dgdisassociate(__VN_Model *model, __VN_Texture3D *texture, int relax);
int VN_texture3Dldisassociate(__VN_Material *material, __VN_Texture3D *texture, int relax);
