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
// has at most one, and so has a material, but one texture may serve many of them.
//
// VN_texture3DAllocate, VN_texture3DCopy and VN_txt3dCopy make one, VN_txt3dFree frees it. What is marked as derived
// is made by VN_updTxt3dTurb, which has to follow each change.
struct __VN_Texture3D {
    char *name;
    int32_t kind;         // VN_SolidPattern; 16 bits in files
    float frequency;      // = 1; file code 5
    float angle;          // of veins and rings, radians
    float turbulence;     // = 1; file code 4
    int32_t nbIter;       // = 1, 1..8 octaves of turbulence; 16 bits in files
    float exponent;       // = 1; the larger, the weaker the finer octaves
    int16_t alphaMapping; // = 3; blend by 1 alpha, 2 intensity, else constant; file code 32
    float blending;       // = 1; file code 31
    int16_t
        effectMapping; // = 1; reflection, transparency, roughness by 2 intensity, else alpha; file code 33
    VN_RGBA colors[5]; // = grey ramp 0 to 1; alpha 0
    float fct1, fct2, fct3; // = .25 .5 .75; where on the ramp the middle three colours stand, in order
    VN_Txt3d *txt3d;        // owned, derived: what the renderers read
    VN_Vector scale;        // = 1 1 1
    VN_Vector rotation;     // radians
    VN_Vector translation;
    float tform[4][4];       // derived from scale, rotation and translation: from the object into the pattern
    int32_t effectFlags[10]; // derived, as __VN_LclMap::effectOn
    float ambient;           // = .75
    float diffuse;           // = 1
    float specular, reflection, transparency, spareFactorA, roughness;
    float spareFactorB;      // = 1 (0 in the template)
    float renderFactors[8];  // frame: the eight above, in this order
    __VN_UDF *udf;           // owned, a single instance
    int16_t displacement;    // file code 35
    __VN_UserNode *userData; // owned
    int32_t leftAlone;       // 1: only a deleted model or its material still has it, and frees it in the end
};

extern __VN_Texture3D VN_defaultTxt3d; // template, read only

// ---- Life

// new, with defaults; null out of memory; call VN_updTxt3dTurb before use
__VN_Texture3D *VN_texture3DAllocate();
void VN_texture3DInitialize(__VN_Texture3D *texture);     // defaults into a record; builds and frees nothing
__VN_Texture3D *VN_texture3DCopy(__VN_Texture3D *source); // new, for the file readers' working record

// new, to duplicate one in a scene; own name, shader instance, built object
__VN_Texture3D *VN_txt3dCopy(__VN_Texture3D *source);
void VN_copyT3DShader(__VN_Texture3D *texture, __VN_UDF *shader); // as VN_copyT2DShader

// Settings and name; rebuilds. The destination's own user data are not freed: they are the caller's from now on
void VN_txt3dTransfer(__VN_Texture3D *source, __VN_Texture3D *destination, VN_ShaderCopyType copyType);

// record and contents; the caller's pointer stays: null it; model is not read
void VN_txt3dFree(__VN_Model *model, __VN_Texture3D *texture);

int vn_texture3DEqual(const __VN_Texture3D *a, const __VN_Texture3D *b); // 1 when both look the same

// ---- After a change of settings

void VN_updTxt3dTurb(__VN_Texture3D *texture);
void VN_texture3DSetDirty(__VN_Texture3D *texture); // to be saved; redisplay of it, its models and materials

// Setters that check
int VN_validTxt3dNbIter(__VN_Texture3D *texture, int count);    // 1..8
int VN_validTxt3dFct1(__VN_Texture3D *texture, float position); // 0 to fct2
int VN_validTxt3dFct2(__VN_Texture3D *texture, float position); // fct1 to fct3
int VN_validTxt3dFct3(__VN_Texture3D *texture, float position); // fct2 to 1

// ---- On models and materials

int VN_texture3DStillUsed(__VN_Texture3D *texture); // 1 while a model or material has it

// put on a model or material, with the relation: 1 done, 0 with a message when it has one already
int vn_texture3Dgassociate(__VN_Model *model, __VN_Texture3D *texture);
int vn_texture3Dlassociate(__VN_Material *material, __VN_Texture3D *texture);

// 1 taken off; relax 0 leaves the relation to the caller
int VN_texture3Dgdisassociate(__VN_Model *model, __VN_Texture3D *texture, int relax);
int VN_texture3Dldisassociate(__VN_Material *material, __VN_Texture3D *texture, int relax);
