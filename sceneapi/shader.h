#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;
struct __VN_UDF;
struct custom_value_struct;

// Shaders of the external ray tracer. Each is an element of one of nine chapters, which tells its kind, and belongs to
// one material, texture or light, or to the scene. QLN_elementMRShaderCreate (element.h) makes it from a file of a
// database, usually a library of shaders, and gives it to its owner. QLN_elementDestroy removes it.

int QLN_mrshaderGetNameLength(const QLN_Scene *scene, const QLN_Elem *shader, int *length);
int QLN_mrshaderGetName(const QLN_Scene *scene, const QLN_Elem *shader, int size, char *buffer);
int QLN_mrshaderGetActive(const QLN_Scene *scene, const QLN_Elem *shader, short *active);
// 0: renders leave it out
int QLN_mrshaderSetActive(const QLN_Scene *scene, const QLN_Elem *shader, short active);

// The first entry of the list of its parameters (core/opensyst/custom_dialog.h). The shader keeps the list
int QLN_mrshaderGetCustomValueList(const QLN_Scene *scene, const QLN_Elem *shader,
                                   custom_value_struct **cusvals);

// The curve of a parameter that is a number, or of one component of a colour: "tint.g". VN_ERR_SYMBOL_NOT_FOUND: no
// such parameter; VN_ERR_SYMBOL_TYPE: it is neither a number nor a colour; VN_ERR_FCURVE_EXISTS: it has a curve. Get
// gives `elemid` -1 if there is no curve
int QLN_mrshaderFcurveCreate(const QLN_Scene *scene, const QLN_Elem *shader, const char *name,
                             QLN_Elem *fcurve);
int QLN_mrshaderFcurveGet(const QLN_Scene *scene, const QLN_Elem *shader, const char *name, QLN_Elem *fcurve);

// Parameters that are lists of models or of lights. `chapter` is that of the listed elements, `arrayid` the number
// that the shader's dialog gives the list. VN_ERR_BAD_ARGUMENT: no such list; QLN_ERR_COUNT: there are more or fewer
// elements, and as many as fit are filled in
int QLN_mrshaderGetArrayNbElements(const QLN_Scene *scene, const QLN_Elem *shader, int chapter, int arrayid,
                                   int *nb);
int QLN_mrshaderGetArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int chapter, int arrayid,
                                 int nb, QLN_Elem *elements);
int QLN_mrshaderAddArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int arrayid, int nb,
                                 const QLN_Elem *elements);
int QLN_mrshaderRemoveArrayElements(const QLN_Scene *scene, const QLN_Elem *shader, int arrayid, int nb,
                                    const QLN_Elem *elements);

// ---- Inside the scene API

bool qln_isShaderChapter(int chapter); // one of the nine chapters of shaders

// QLN_ERR_ELEMENT_KIND: no shader, if shaders are checked. shaderGetData checks nothing but the record;
// VN_ERR_ELEMENT: there is none
int shaderVerify(const QLN_Scene *scene, const QLN_Elem *shader);
int shaderGetData(const QLN_Elem *shader, __VN_Elem **elem, __VN_UDF **instance);

// The element and its record, checked whatever the verification flags say
int qln_shaderGet(const QLN_Scene *scene, const QLN_Elem *shader, __VN_Elem **elem, __VN_UDF **instance);

// ---- The curves of a shader's parameters. Each value has four slots, for the components of a colour; other values use
// the first. The handle's `groupid` is the number of the slot: 4 x place of the value + slot

constexpr int qln_curveChapterOffset = 180; // handles of a shader's curves have its chapter plus this
constexpr int qln_curvesOfValue = 4;

// Checks whatever the verification flags say
int qln_shaderFcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve);
int qln_shaderFcurveQLN2VN(const QLN_Elem *fcurve, __VN_Elem **elem, custom_value_struct **value, int *slot);
int qln_shaderFcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve); // resets the handle to -1

// ---- Creating and destroying shaders. shaderDb: number of the database; chapter: the kind of shader

// Creates a shader for the owner's record, in the field or the list for shaders of that kind
int qln_shaderCreate(const QLN_Scene *scene, void *owner, int ownerChapter, const int *shaderDb, int chapter,
                     const char *name, __VN_UDF **slot, int *count, __VN_UDF ***list, QLN_Elem *shader);
int qln_mrshaderDestroy(const QLN_Scene *scene, QLN_Elem *shader); // removes it from its owner and frees it
__VN_Elem *qln_shaderOwner(__VN_Elem *shader, int *chapter);       // the material, texture, light or scene

// For the handle of an owner: create a shader, count those of a kind, and list them
int qln_materialShaderCreate(const QLN_Scene *scene, const QLN_Elem *owner, const int *shaderDb, int chapter,
                             const char *name, QLN_Elem *shader);
int qln_materialShaderGetNb(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int *count);
int qln_materialShaderGet(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int count,
                          QLN_Elem *shaders);
int qln_texture2DShaderCreate(const QLN_Scene *scene, const QLN_Elem *owner, const int *shaderDb, int chapter,
                              const char *name, QLN_Elem *shader);
int qln_texture2DShaderGetNb(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int *count);
int qln_texture2DShaderGet(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int count,
                           QLN_Elem *shaders);
int qln_texture3DShaderCreate(const QLN_Scene *scene, const QLN_Elem *owner, const int *shaderDb, int chapter,
                              const char *name, QLN_Elem *shader);
int qln_texture3DShaderGetNb(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int *count);
int qln_texture3DShaderGet(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int count,
                           QLN_Elem *shaders);
int qln_lightShaderCreate(const QLN_Scene *scene, const QLN_Elem *owner, const int *shaderDb, int chapter,
                          const char *name, QLN_Elem *shader);
int qln_lightShaderGetNb(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int *count);
int qln_lightShaderGet(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int count,
                       QLN_Elem *shaders);
