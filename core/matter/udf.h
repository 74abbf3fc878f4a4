#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_Elem;
struct custom_value_struct;
struct fcurve;
struct VN_ChapInfo;
struct VN_CustomShader;
struct VN_ElemDict;
struct VN_Textlist;

// A shader instance: one use of a shader written for the external ray tracer, by a material, texture, light or by
// the scene. The shader's description (matter/shader.h) is shared by all its uses; the instance holds the
// parameters of one. It is an element of one of the nine shader chapters, whose files keep it (".shd").
//
// VN_udfAllocate and VN_udfCopy make one; only VN_udfDispose frees it. A process-wide table holds them all, so that
// a pointer to one that is gone does no harm there.
struct __VN_UDF {
    char *name; // instance and element name
    // id of its shader chapter = row of the chapter table, 21 to 29; compare with VN_cid, not with
    // numbers
    int32_t chapterId;
    int32_t elemIndex;  // = -1, while it is no element
    int16_t active;     // takes part in rendering; file code 2; the tracer's translator wants exactly 1
    int32_t dirty;      // changed since its file was read or written
    int16_t internal;   // no element file of its own, refused by most operations; file code 3, UDF_INTERNAL
    int32_t order;      // in its owner's array, from 1
    int32_t shaderType; // below
    char *version;      // for the file; borrowed
    char *database;     // shader library
    VN_CustomShader *shader; // counted reference
    char *description;
    // The parameters in one of two forms: as stored text, from a read to their first use, or as lists, one value
    // for each item of the shader's dialog, and the animated ones. All owned
    custom_value_struct *values, *dataValues;
    char *valuesText;
    char *headerText; // written in place of the file's usual header block
};

enum VN_ShaderType : int32_t {
    VN_SHADERTYPE_MATERIAL = 1,
    VN_SHADERTYPE_VOLUME,
    VN_SHADERTYPE_TEXTURE2D,
    VN_SHADERTYPE_TEXTURE3D,
    VN_SHADERTYPE_LIGHT,
    VN_SHADERTYPE_CAMERA,
    VN_SHADERTYPE_ENVIRON,
    VN_SHADERTYPE_SHADOW = 9,
    VN_SHADERTYPE_OUTPUT
};

// What files hold the shader descriptions of a chapter
struct VN_ShaderChapInfo {
    const VN_ChapInfo *chapter; // a row of VN_chapInfo
    const char *suffix;
    uint32_t tag; // four letters
    int32_t type; // VN_ShaderType
};

VN_ShaderChapInfo *vn_shdChapInfoFromChapId(int chapter); // null for any chapter without shaders
const char *VN_getCustomSuffix(int chapter);              // "mat", "len" ...; "???" for others

// one shader row of a dialog, the caller's
struct VN_UdfUiControls {
    int32_t activeItem, nameItem, selectItem, editItem, removeItem; // -1 = none
    __VN_UDF **udfSlot;                                             // the owner's field
    const int32_t *chapter;                                         // chapter id
    __VN_Elem *element;                                             // may be null
};

// ---- Life

__VN_UDF *VN_udfAllocate(); // new, in the global table; null out of memory

// loads an instance (.shd) or shader file; 0 failed: dispose it
int VN_udfInitialize(__VN_UDF *instance, const char *name, const char *fileName, int chapter);
__VN_UDF *VN_udfCopy(__VN_UDF *instance); // new; null for null, an internal one or out of memory

// The same into an instance that there is, whose own contents go. 0 refused: an internal one or out of memory
int VN_udfInitializeUdf(__VN_UDF *destination, const __VN_UDF *source);

int VN_udfDispose(__VN_UDF *instance); // 1 freed, or null; 0 not in the table, nothing done
void VN_udfDisposeAll();               // of all scenes: no owner may keep a pointer

// An owner's instance was edited as a copy, which takes its place: `former` is disposed of. Its element stays, with what is
// tied to it, while the shader is still the same. Both may be null; the owner's field is the caller's. Owners as for
// VN_edAddUDF
void vn_udfSettle(void *owner, int ownerChapter, __VN_UDF *former, __VN_UDF *edited);

// The same for the field of the owner and that of an editor, in which another copy stays behind
void vn_udfHandOver(void *owner, int ownerChapter, __VN_UDF **field, __VN_UDF **edited);

// internal flag, order and active flag of a scene file's placeholder
void VN_udfInitializeFromDummy(__VN_UDF *instance, __VN_UDF *placeholder);

// 1 written; 0 refused or not whole, an older file still stands then
int VN_udfWrite(__VN_UDF *instance, const char *path, int chapter, float version);

// ---- Names and marks. A null instance is fine

const char *VN_udfGetName(__VN_UDF *instance);           // may be null
int VN_udfSetName(__VN_UDF *instance, const char *name); // copies; always 1
const char *VN_udfGetDatabase(__VN_UDF *instance);       // its shader library, or null
int VN_udfGetOrder(__VN_UDF *instance);                  // from 1

// function name in the scene text; 0 none
int VN_udfGetShaderName(__VN_UDF *instance, char *buffer, int size);
int VN_udfGetDescName(__VN_UDF *instance, char *buffer, int size); // the description's file name; 0 none
int VN_udfIsActive(__VN_UDF *instance);                            // the user's switch; 0 for null
void VN_udfSetActive(__VN_UDF *instance, int active); // counts the description's users when it changes
int VN_udfIsInternal(__VN_UDF *instance);             // 0 for null
int VN_udfIsEnabled(__VN_UDF *instance);              // active, and its description marked for this run
int VN_udfUseDefault(__VN_UDF *instance);             // 1 = takes the standard parameter block
void VN_udfResetActive();                             // clears the run marks of all descriptions
void VN_udfSetAsSelected(__VN_UDF *instance);         // marks its description for the run
void vn_udfSetDirty(__VN_UDF *instance, int dirty);   // with its element
void vn_udfCurveChanged(const fcurve *curve);         // marks the one whose parameter it drives, if any

// ---- Parameters

int VN_udfEditParms(__VN_UDF *instance);            // parameter dialog; 0 when there is none
void VN_udfAttachArrayElements(__VN_UDF *instance); // binds array parameters to the elements they name
void VN_makeUDFArrayRelations();                    // binds them for all instances of the scene

// from one form to the other; 0 without a description that can be read
int vn_udfParseValues(__VN_UDF *instance);  // text to lists
int vn_udfValuesToText(__VN_UDF *instance); // lists to text; they stay

// ---- The ray tracer's scene text

int VN_udfGenerateCodes();    // writes the "code" lines of the marked shaders to the scene text; 0 failed
int VN_udfGenerateLinks();    // "link" lines
int VN_udfGenerateDeclares(); // "declare" statements
int VN_udfGenerateIncludes(FILE *stream);

// compiler and linker words of the marked shaders, appended to the caller's list; 0 out of memory
int VN_udfGenerateCcomp(char ***words, int *count);
int VN_udfGenerateCflags(char ***words, int *count);
int VN_udfGenerateLDflags(char ***words, int *count);

// picture parameters; null = all enabled instances; always 1
int VN_udfGenerateTextureDefs(int frame, __VN_UDF *instance);

// its parameters, without the closing parenthesis; always 0
int VN_udfOutputToMI(VN_ElemDict *dict, __VN_UDF *instance, int frame);
int VN_udfGetOutputBufferFlags(__VN_UDF *instance); // `outputFlags` of an enabled output shader, else 0

// ---- Arrays of instances: everywhere __VN_UDF ** and an int32_t count beside it, null and 0 when empty

// appends; 0 out of memory, unchanged
int VN_udflistAdd(__VN_UDF ***array, int *count, __VN_UDF *instance);

// takes it out, does not dispose it; 0 bad index
int VN_udflistDelete(__VN_UDF ***array, int *count, int index);
int VN_udflistMoveup(__VN_UDF **array, int count, int index); // changes places with the one before
int VN_udflistModify(__VN_UDF **array, int count, int index, __VN_UDF *instance); // disposes the old one
int VN_udflistCompact(__VN_UDF ***array, int *count); // drops null entries; 1 when there were any
int VN_udflistReorder(__VN_UDF **array, int count);   // `order` = 1, 2 ...; 0 at a null entry

// The lines of a dialog's list: one for each instance, and one more, to add. Null out of memory; VN_textListDispose.
// The instances stay their owner's
VN_Textlist *VN_shdlistFill(__VN_UDF **instances, int count);
int VN_shdlistAdd(VN_Textlist *list, __VN_UDF *instance);                // before the last line; 0 refused
int VN_shdlistDelete(VN_Textlist *list, int index);                      // 0 no such line
void VN_shdlistMoveup(VN_Textlist *list, int index);                     // changes places with the one before
void VN_shdlistModify(VN_Textlist *list, int index, __VN_UDF *instance); // another instance, or another name

// ---- For the files of this kind

// the instances in the order of their places in the table, from place on; null after the last
__VN_UDF *vn_udfNext(int *place);

// number of its place in the table: no other instance has it while this one lives
uint32_t vn_udfNumber(const __VN_UDF *instance);

// Puts another description in place of its own, with the count of active users. Takes the reference over
void vn_udfSetShader(__VN_UDF *instance, VN_CustomShader *shader);

// The description of that name, loaded or new, as a reference for the caller. Null when the name leads out of
// the library
VN_CustomShader *vn_udfFindShader(const char *name, const char *library, VN_ShaderChapInfo *info);

void vn_udfDropValues(__VN_UDF *instance); // both lists

// from a parameter file; 0 with a message or a trace
int vn_udfReadFile(__VN_UDF *instance, const char *path, VN_ShaderChapInfo *info);

void VN_udfDump(__VN_UDF *instance, FILE *file);
void VN_udfDumpAll(FILE *file);
