#pragma once

#include <stdint.h>

#include "core/matter/jitter.h"
#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct __VN_UserNode;
struct VN_ElemDict;
struct VN_GrafList;
struct VN_Jitter;
struct VN_PowEntry;
struct VN_RGBA;

// A material says how a surface takes light. Models list theirs: the first is the global one, which every polygon shows
// that has no other, and polygons of a mesh name theirs by its place in the list. Textures change its terms from point
// to point, shaders replace them in the external ray tracer.

// what the renderer works on for each sample
struct VN_MatSample {
    VN_RGBA lit; // ambient x scene ambience
    VN_RGBA ambient, diffuse, specular;
    float reflect, opacity;
    float refraction;   // = 1
    float blurFraction; // = 1
};

// VN_materialAllocate and VN_materialCopy make one; VN_materialDispose frees what it owns, the record itself stays with
// its element. "Frame" marks what the renderer works out for each frame
struct __VN_Material {
    char name[30];        // = "default"
    int16_t shadingModel; // = 4
    int32_t smoothing;    // = 2; 1 = faceted; not in files
    float scale;          // = 1; attribute 390
    int16_t fileShort;
    float fileFloat;                // file codes 14 and 15; copied, unread
    VN_RGBA ambient;                // = .5 .5 .5 0
    VN_RGBA diffuse;                // = .7 .7 .7 0
    VN_RGBA specular;               // = 1 1 1 0
    float exponent;                 // = 50
    VN_PowEntry specularTable[200]; // frame: models 4 and 5
    float reflect;                  // 0..1
    VN_Jitter reflectBlur;          // amount: VN_FCV_MATERIAL_REFLECTION_BLUR, file code 10
    float transp;                   // 0..1; opacity is 1 - transp
    VN_Jitter transpBlur;           // amount: VN_FCV_MATERIAL_TRANSPARENCY_BLUR, file code 8
    float refraction;               // = 1
    uint32_t renderFlags;           // frame: bits below
    __VN_Material *next, *former;   // chain of the graph list
    int32_t nbTexture2D;            // every link and unlink keeps it; recounted per frame
    __VN_LclMap *texture2D;         // first of the owned chain
    __VN_LclMap *lastTexture2D;     // the CURRENT local texture, not the last
    __VN_LclMap *reflectionMap;     // frame: borrowed from the chain
    __VN_Texture3D *texture3D;      // may be shared: VN_texture3DStillUsed before freeing
    VN_MatSample work;              // scratch, saved and put back as one block
    int16_t staticBlur;             // blur switch
    float blurWidth;                // = 1
    float blurDecay;                // = 3
    VN_PowEntry decayTable[200];    // frame
    int32_t flags;                  // = 1; 0x80 replaced by an effect's transfer
    int32_t glId;                   // = -1; index of its element; the GL material is glId + 2
    int32_t dirty;                  // = 1; GL definition is stale; dirty lists want exactly 1
    __VN_UDF *materialShader, *volumeShader, *shadowShader; // owned; in this order in files
    float alpha;             // = 1; GL alpha; 0 in the static default until set
    __VN_UserNode *userData; // owned
    int32_t deletedUsers;    // models that are deleted, but list it until the undo history ends them
};

// 2 not in editors; 7: file code 2 holds 1 for it, code 0x0218 the 7
enum VN_ShadingModel : int32_t {
    VN_SHADING_CONSTANT = 1,
    VN_SHADING_FACE_DIFFUSE,
    VN_SHADING_LAMBERT,
    VN_SHADING_PHONG,
    VN_SHADING_BLINN,
    VN_SHADING_SHADOW_ONLY,
    VN_SHADING_VERTEX_COLOUR
};

// Render flags, one set for material, model (__VN_Model) and triangle: 0x2 smooth normals; 0x4
// textured; 0x10 reflective through a map of method 8; 0x20 reflective, traced; 0x40 static blur;
// 0x100 transparent; 0x200 transparent and refractive; 0x400 a texture drives diffuse or
// transparency; 0x800 met by this shadow ray (triangle); 0x1000 hidden from eye rays (triangle);
// 0x2000 hidden from traced rays, casts shadows (triangle, shading model 6); 0x4000 one-sided;
// 0x8000 degenerate (triangle).

// the defaults, alpha 0; prototype of copies, drawn for models without one, never freed
extern __VN_Material VN_defaultMaterial;

// ---- Life

// new, with defaults; null out of memory; `free` after VN_materialDispose
__VN_Material *VN_materialAllocate();
void VN_materialInitialize(__VN_Material *material); // defaults into a record

// new, in the scene's chain, WITHOUT textures, shader instances still the source's: call
// VN_copyMaterialShaders next
__VN_Material *VN_materialCopy(__VN_Material *source);

// both, for a material that is to stand in the scene, with element and node
__VN_Material *vn_materialCopyInScene(__VN_Material *source);

// copies, registered in the dictionary; the old slots of `to` are overwritten, not disposed (shared
// after a copy)
void VN_copyMaterialShaders(__VN_Material *to, __VN_Material *from);

// settings, user data; rename 0 shares the shader instances, 1 copies them and makes the name
// unique. The destination's own user data are not freed: they are the caller's from now on
void VN_materialTransfer(__VN_Material *source, __VN_Material *destination, int rename);

// the settings alone: what the surface looks like without textures and shaders
void vn_materialTakeLook(const __VN_Material *source, __VN_Material *destination);

// registers its shader instances in the dictionary
void VN_connectMaterialShaders(__VN_Material *material);
void VN_deleteMaterialShaders(__VN_Material *material); // unregisters and frees them

// frees what it owns, unlinks it, nulls the pointer. The record itself stays: keep its address to `free` it;
// model, whose triangles go too, may be null
void VN_materialDispose(__VN_Model *model, __VN_Material **material);
void vn_materialEnterChain(VN_GrafList *list, __VN_Material *material); // at its head; list null: stays alone

// 1 when one could stand for the other. Names and user data aren't compared; a material never
// equals itself, nor one with a shader
int vn_materialEqual(const __VN_Material *a, const __VN_Material *b);

// ---- After a change of settings

// flags: VN_CHANGED_MATERIALS, and it is to be saved; VN_CHANGED_TEXTURES, its textures. Its models are drawn again
void VN_materialSetDirty(__VN_Material *material, int flags);
int VN_validMaterialBlurWidth(__VN_Material *material, float width); // setters: at least 0
int VN_validMaterialBlurDecay(__VN_Material *material, float decay);

// ---- On models

// Puts it on a model, or makes it current when it is there. 1 changed. A mesh that has materials takes a further one
// for its selected polygons only: without any 0, unless force. When the material's texture lies by the polygons' own
// coordinates, these are made from the projection; 4 keeps them, askProjection 1 asks the user
int VN_materialAssociate(__VN_Model *model, __VN_Material *material, int force, int askProjection,
                         int projection);

// 1 taken off; 0 for the first of several. relax 1 also drops the relation, askReset 1 asks before the polygons lose
// their coordinates
int VN_materialDisassociate(__VN_Model *model, __VN_Material *material, int relax, int askReset);
int VN_materialSetCurrent(__VN_Model *model, __VN_Material *material); // selects its polygons; 0 not there

// 1 appended a copy of the default one and made it current; 0 for null or a metaball
int VN_mdlAddDefaultMaterial(__VN_Model *model);

// copies or shares the materials as VN_glbDuplic says
void VN_materialCopyShareSetup(__VN_Model *source, __VN_Model *target);

int VN_materialStillUsed(__VN_Material *material); // 1 while a model has it

// 1 may go; 0 with a message while a model has it as first of several
int VN_materialDeleteCheck(__VN_GrafNode *node);
int VN_materialOptimize(VN_ElemDict *dict, int selectedOnly); // merges equal materials; how many went

// ---- For the editors and commands

// counts, chain and pointers of the textures, not the textures; source null clears them
void vn_materialCopyTextureLinks(const __VN_Material *source, __VN_Material *destination);

// The shaders of an editor's working material go to the edited one, with their elements; copies stay behind
void vn_materialMoveShaders(__VN_Material *destination, __VN_Material *source);

// 1 something of either type is selected that can take part; else 0 with a message
int vn_materialOpCheck(VN_GrafType typeA, VN_GrafType typeB);
