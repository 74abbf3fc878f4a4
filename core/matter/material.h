#pragma once

#include <stdint.h>

#include "core/matter/jitter.h"
#include "core/matter/texture2d_types.h"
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

// A material says how a surface reflects light. A model has a list of materials: the first is the global one, which all
// polygons show that have no other, and the polygons of a mesh store the index of theirs. Textures change the terms of
// a material from point to point, shaders replace them in the external ray tracer.

// The terms of a material that the renderer changes for each sample
struct VN_MatSample {
    VN_RGBA litAmbient; // ambient x scene ambience
    VN_RGBA ambient, diffuse, specular;
    float reflect, opacity;
    float refraction;   // = 1
    float blurFraction; // = 1
};

// VN_materialAllocate and VN_materialCopy make a material. VN_materialDispose frees what it owns, but not the record,
// which its element still refers to. "frame" marks values that the renderer computes for each frame
struct __VN_Material {
    char name[30];        // = "default"
    int16_t shadingModel; // = VN_SHADING_PHONG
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
    uint32_t renderFlags;           // frame: VN_RenderFlag (core/render/render_flags.h)
    __VN_Material *next, *former;   // chain of the graph list
    int32_t nbTexture2D;            // each link and unlink updates it; recounted for each frame
    __VN_LclMap *texture2D;         // first of the owned chain
    __VN_LclMap *lastTexture2D;     // the CURRENT local texture, not the last
    __VN_LclMap *reflectionMap;     // frame: borrowed from the chain
    __VN_Texture3D *texture3D;      // may be shared: VN_texture3DStillUsed before freeing
    VN_MatSample work;              // scratch, saved and restored as one block
    int16_t staticBlur;             // blur switch
    float blurWidth;                // = 1
    float blurDecay;                // = 3
    VN_PowEntry decayTable[200];    // frame
    int32_t flags;                  // = 1; 0x80 replaced by an effect's transfer
    int32_t glId;                   // = -1; index of its element; the GL material is glId + 2
    int32_t dirty;                  // = 1; GL definition is outdated; only 1 counts in lists of changes
    __VN_UDF *materialShader, *volumeShader, *shadowShader; // owned; in this order in files
    float alpha;             // = 1; GL alpha; 0 in the static default until set
    __VN_UserNode *userData; // owned
    int32_t deletedUsers;    // deleted models that the undo history still keeps with this material
};

// Editors don't offer VN_SHADING_FACE_DIFFUSE. Files hold VN_SHADING_VERTEX_COLOUR under code 0x0218, and under code
// 2 VN_SHADING_CONSTANT in its place
enum VN_ShadingModel : int32_t {
    VN_SHADING_CONSTANT = 1,
    VN_SHADING_FACE_DIFFUSE,
    VN_SHADING_LAMBERT,
    VN_SHADING_PHONG,
    VN_SHADING_BLINN,
    VN_SHADING_SHADOW_ONLY,
    VN_SHADING_VERTEX_COLOUR
};

// A material with the defaults, but alpha 0. New materials are copied from it, and models without one are drawn with
// it; never freed
extern __VN_Material VN_defaultMaterial;

// ---- Life

// Returns a new material with defaults, null out of memory. Call `free` after VN_materialDispose
__VN_Material *VN_materialAllocate();
void VN_materialInitialize(__VN_Material *material); // sets the defaults

// Returns a new material in the scene's chain, WITHOUT textures; its shader instances still belong to the source: call
// VN_copyMaterialShaders next
__VN_Material *VN_materialCopy(__VN_Material *source);

// VN_materialCopy and VN_copyMaterialShaders for a material of the scene, with element and node
__VN_Material *vn_materialCopyInScene(__VN_Material *source);

// Gives `to` registered copies of the shaders of `from`. The old instances of `to` are overwritten and not disposed,
// since after VN_materialCopy they belong to the source
void VN_copyMaterialShaders(__VN_Material *to, __VN_Material *from);

// Copies settings and user data. rename 0 shares the shader instances, 1 copies them and makes the name unique. The old
// user data of the destination aren't freed: the caller owns them now
void VN_materialTransfer(__VN_Material *source, __VN_Material *destination, int rename);

// Copies only the settings of the surface itself, not its textures and shaders
void vn_materialTakeLook(const __VN_Material *source, __VN_Material *destination);

// Registers the material's shader instances in the dictionary
void VN_connectMaterialShaders(__VN_Material *material);
void VN_deleteMaterialShaders(__VN_Material *material); // unregisters and frees them

// Frees what the material owns, unlinks it and nulls the pointer, but keeps the record: remember its address to `free`
// it. The triangles of `model` are freed too; it may be null
void VN_materialDispose(__VN_Model *model, __VN_Material **material);

// Inserts it at the head of the chain. Without a list it does nothing
void vn_materialEnterChain(VN_GrafList *list, __VN_Material *material);

// Returns 1 if one material can replace the other. Names and user data aren't compared. 0 for a material and itself,
// and for materials with shaders
int vn_materialEqual(const __VN_Material *a, const __VN_Material *b);

// ---- After a change of settings

// Redraws the material's models. VN_CHANGED_MATERIALS marks the material as unsaved, VN_CHANGED_TEXTURES its textures
void VN_materialSetDirty(__VN_Material *material, int flags);
int VN_validMaterialBlurWidth(__VN_Material *material, float width); // SETS it, at least 0; returns 0
int VN_validMaterialBlurDecay(__VN_Material *material, float decay); // SETS it, at least 0; returns 0

// ---- On models

// Adds a material to a model, or makes it current if the model has it; returns 1 if something changed. On a mesh that
// has materials, a further one is for the selected polygons: without a selection it returns 0, unless `force` is set.
// If a texture of the material uses the polygons' own coordinates, these are computed by the given projection;
// VN_T2D_UV keeps them. So does askProjection 1, for commands that ask the user next
int VN_materialAssociate(__VN_Model *model, __VN_Material *material, int force = 1, int askProjection = 0,
                         int projection = 0);

// Adds a material whatever is selected. The polygons keep their texture coordinates
inline int vn_modelAddMaterial(__VN_Model *model, __VN_Material *material)
{
    return VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
}

// Whether the material has a texture that lies by the polygons' own coordinates
bool vn_hasUvTexture(const __VN_Model *model, const __VN_Material *material);
// Computes these coordinates by a VN_T2D_ projection. Does nothing for any other number
void vn_projectUvTexture(__VN_Model *model, const __VN_Material *material, int projection);

// Removes a material from a model and returns 1; 0 for the first of several. relax 1 also removes the relation,
// askReset 1 asks the user before the polygons lose their texture coordinates
int VN_materialDisassociate(__VN_Model *model, __VN_Material *material, int relax, int askReset);

// Makes a material current, and selects its polygons. 0: it isn't on the model
int VN_materialSetCurrent(__VN_Model *model, __VN_Material *material);

// Appends a copy of the default material, makes it current and returns 1; 0 for null or a metaball
int VN_mdlAddDefaultMaterial(__VN_Model *model);

// Copies or shares the source's materials, as VN_glbDuplic says
void VN_materialCopyShareSetup(__VN_Model *source, __VN_Model *target);

int VN_materialStillUsed(__VN_Material *material); // 1 while a model uses it

// Returns 1 if the user may delete the material; 0, with a message, while it is the first of several on a model
int VN_materialDeleteCheck(__VN_GrafNode *node);
int VN_materialOptimize(VN_ElemDict *dict, int selectedOnly); // merges equal materials; returns how many went

// ---- For the editors and commands

// Copies the counts, chain and pointers of the textures, but not the textures; a null source clears them
void vn_materialCopyTextureLinks(const __VN_Material *source, __VN_Material *destination);

// Moves the shaders of an editor's working material to the edited one, with their elements; the working material keeps
// copies
void vn_materialMoveShaders(__VN_Material *destination, __VN_Material *source);

// Returns 1 if something of either type is selected that the operation can use; else 0, with a message
int vn_materialOpCheck(VN_GrafType typeA, VN_GrafType typeB);
