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
// the scene. The shader's description (matter/shader.h) is shared by all its instances; an instance holds its own
// parameters. It is an element of one of the nine shader chapters, whose files store it (".shd").
//
// VN_udfAllocate and VN_udfCopy make an instance; only VN_udfDispose frees it. A process-wide table holds them all, so
// that it can recognize pointers to instances that have been freed.
struct __VN_UDF {
    char *name; // instance and element name
    // Id of its shader chapter, which is a row of the chapter table, 21 to 29. Compare it with VN_cid, not with
    // numbers
    int32_t chapterId;
    int32_t elemIndex;       // = -1, while it isn't an element
    int16_t active;          // takes part in rendering; file code 2; the tracer's translator accepts only 1
    int32_t dirty;           // changed since its file was read or written
    int16_t internal;        // has no element file, and most operations refuse it; file code 3, UDF_INTERNAL
    int32_t order;           // position in its owner's array, from 1
    int32_t shaderType;      // VN_ShaderType
    char *version;           // for the file; borrowed
    char *database;          // shader library
    VN_CustomShader *shader; // counted reference
    char *description;
    // The parameters have one of two forms: the text that was read, until they are first used, or lists with a value
    // for each item of the shader's dialog, and the animated ones. All are owned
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

// The files with the shader descriptions of a chapter
struct VN_ShaderChapInfo {
    const VN_ChapInfo *chapter; // a row of VN_chapInfo
    const char *suffix;
    uint32_t tag; // four letters
    int32_t type; // VN_ShaderType
};

VN_ShaderChapInfo *vn_shdChapInfoFromChapId(int chapter); // null for a chapter without shaders
const char *VN_getCustomSuffix(int chapter);              // "mat", "len" ...; "???" for others

// The row of a dialog in which the user chooses a shader; owned by the caller
struct VN_UdfUiControls {
    int32_t activeItem, nameItem, selectItem, editItem, removeItem; // -1 = none
    __VN_UDF **udfSlot;                                             // the owner's field
    const int32_t *chapter;                                         // chapter id
    __VN_Elem *element;                                             // may be null
};

// ---- Life

__VN_UDF *VN_udfAllocate(); // new, in the global table; null out of memory

// Loads an instance (.shd) or a shader's description. 0: it failed, and the instance must be disposed
int VN_udfInitialize(__VN_UDF *instance, const char *name, const char *fileName, int chapter);
__VN_UDF *VN_udfCopy(__VN_UDF *instance); // new; null for null or an internal instance, or out of memory

// Copies `source` into an existing instance, whose own contents are freed. 0: an internal instance, or out of memory
int VN_udfInitializeUdf(__VN_UDF *destination, const __VN_UDF *source);

int VN_udfDispose(__VN_UDF *instance); // 1: freed, or null; 0: not in the table, and nothing is done
void VN_udfDisposeAll();               // frees the instances of all scenes: no owner may keep a pointer

// Replaces an owner's instance by a copy that was edited, and disposes of `former`. If both have the same shader, the
// element of `former` stays, with its relations and animation. Both may be null. The caller updates the owner's field.
// Owners are given as for VN_edAddUDF
void vn_udfReplace(void *owner, int ownerChapter, __VN_UDF *former, __VN_UDF *edited);

// vn_udfReplace for an editor: the edited instance moves into the owner's field, and the editor's field gets a new copy
void vn_udfHandOver(void *owner, int ownerChapter, __VN_UDF **field, __VN_UDF **edited);

// Takes internal flag, order and active flag from the placeholder that a scene file holds
void VN_udfInitializeFromDummy(__VN_UDF *instance, __VN_UDF *placeholder);

// 1: written; 0: refused, or not written completely, and then an older file is still there
int VN_udfWrite(__VN_UDF *instance, const char *path, int chapter, float version);

// ---- Names and marks. The instance may be null

const char *VN_udfGetName(__VN_UDF *instance);           // may be null
int VN_udfSetName(__VN_UDF *instance, const char *name); // copies; always 1
const char *VN_udfGetDatabase(__VN_UDF *instance);       // its shader library, or null
int VN_udfGetOrder(__VN_UDF *instance);                  // from 1

// The function's name in the scene text; 0: none
int VN_udfGetShaderName(__VN_UDF *instance, char *buffer, int size);
int VN_udfGetDescName(__VN_UDF *instance, char *buffer, int size); // the description's file name; 0 none
int VN_udfIsActive(__VN_UDF *instance);                            // the user's switch; 0 for null
void VN_udfSetActive(__VN_UDF *instance, int active); // also counts the active users of the description
int VN_udfIsInternal(__VN_UDF *instance);             // 0 for null
int VN_udfIsEnabled(__VN_UDF *instance);              // 1: active, and its description is marked for this run
int VN_udfUseDefault(__VN_UDF *instance);             // 1: it also takes the standard parameter block
void VN_udfResetActive();                             // clears the run marks of all descriptions
void VN_udfSetAsSelected(__VN_UDF *instance);         // marks its description for the run
void vn_udfSetDirty(__VN_UDF *instance, int dirty);   // also marks its element
void vn_udfCurveChanged(const fcurve *curve);         // marks the instance whose parameter the curve drives

// ---- Parameters

void VN_udfAttachArrayElements(__VN_UDF *instance); // relates it to the elements that array parameters name
void VN_makeUDFArrayRelations();                    // does so for all instances of the scene

// Lets the array parameters of a copy name the elements of its source, so that VN_edAddUDF relates it to them
void vn_udfTakeElements(__VN_UDF *copy, __VN_UDF *source);

// Convert the parameters. 0: the description can't be read
int vn_udfParseValues(__VN_UDF *instance);  // text to lists
int vn_udfValuesToText(__VN_UDF *instance); // lists to text; the lists stay

// ---- The ray tracer's scene text

int VN_udfGenerateCodes();    // writes the "code" lines of the marked shaders to the scene text; 0 failed
int VN_udfGenerateLinks();    // "link" lines
int VN_udfGenerateDeclares(); // "declare" statements
int VN_udfGenerateIncludes(FILE *stream);

// Appends compiler and linker words of the marked shaders to the caller's list; 0 out of memory
int VN_udfGenerateCcomp(char ***words, int *count);
int VN_udfGenerateCflags(char ***words, int *count);
int VN_udfGenerateLDflags(char ***words, int *count);

// Writes the definitions of the pictures that parameters name; null = for all enabled instances. Always returns 1
int VN_udfGenerateTextureDefs(int frame, __VN_UDF *instance);

// Writes the parameters of an instance, without the closing parenthesis; always returns 0
int VN_udfOutputToMI(VN_ElemDict *dict, __VN_UDF *instance, int frame);
int VN_udfGetOutputBufferFlags(__VN_UDF *instance); // VN_ShaderOutput of an enabled output shader, else 0

// ---- Arrays of instances: an __VN_UDF ** with an int32_t count beside it, null and 0 when empty

// Appends an instance; 0: out of memory, and nothing has changed
int VN_udflistAdd(__VN_UDF ***array, int *count, __VN_UDF *instance);

// Removes an instance from the array without disposing of it; 0: bad index
int VN_udflistDelete(__VN_UDF ***array, int *count, int index);
int VN_udflistMoveup(__VN_UDF **array, int count, int index); // swaps it with the instance before
int VN_udflistModify(__VN_UDF **array, int count, int index, __VN_UDF *instance); // disposes of the old one
int VN_udflistCompact(__VN_UDF ***array, int *count); // removes null entries; 1 if there were any
int VN_udflistReorder(__VN_UDF **array, int count);   // sets `order` to 1, 2 ...; 0 at a null entry

// Returns the lines of a dialog's list: one for each instance, and an empty one for adding another. Null out of memory;
// free it by VN_textListDispose. The instances still belong to their owner
VN_Textlist *VN_shdlistFill(__VN_UDF **instances, int count);
int VN_shdlistAdd(VN_Textlist *list, __VN_UDF *instance);                // before the last line; 0: refused
int VN_shdlistDelete(VN_Textlist *list, int index);                      // 0: no such line
void VN_shdlistMoveup(VN_Textlist *list, int index);                     // swaps it with the line before
void VN_shdlistModify(VN_Textlist *list, int index, __VN_UDF *instance); // shows another one, or its new name

// ---- For the files of shader instances

// Iterates over all instances in the order of the table, beginning at *cursor; null after the last one
__VN_UDF *vn_udfNext(int *cursor);

// The index of an instance in the table: unique while the instance exists
uint32_t vn_udfNumber(const __VN_UDF *instance);

// Replaces the description of an instance, and updates the count of active users. Takes over the caller's reference
void vn_udfSetShader(__VN_UDF *instance, VN_CustomShader *shader);

// Returns a reference to the description with that name, which is loaded if needed. Null if the name leads out of the
// library
VN_CustomShader *vn_udfFindShader(const char *name, const char *library, VN_ShaderChapInfo *info);

void vn_udfDropValues(__VN_UDF *instance); // frees both lists

// Reads an instance from a parameter file; false with a message or a trace
bool vn_udfReadFile(__VN_UDF *instance, const char *path, VN_ShaderChapInfo *info);

void VN_udfDump(__VN_UDF *instance, FILE *file);
void VN_udfDumpAll(FILE *file);
