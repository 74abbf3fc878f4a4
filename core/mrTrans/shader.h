#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/opensyst/custom_dialog.h"

enum VN_ShaderTokenKind : int32_t;
struct VN_CustomDialog;
struct VN_CustomShader;
struct VN_ShaderChapInfo;
struct custom_value_struct;
struct vn_ShaderDecl;
struct vn_ShaderLink;

// Shader descriptions of the external ray tracer: a text file for each shader with its parameters, its dialog, and how
// it is compiled and linked. Instances in the scene (matter/udf.h) share them.

// a shader description shared by shader instances, in a global table. VN_shaderAllocate makes it,
// VN_shaderCopy and VN_shaderFind add a holder, VN_shaderDispose releases one and frees at 0
struct VN_CustomShader {
    VN_ShaderChapInfo *chapterInfo; // not owned
    int32_t loaded;                 // the file was read (lazily, by VN_shaderGetDialog)
    int32_t refCount;               // = 1
    int32_t outputFlags;            // 1 depth, 2 tags, 4 normals, 8 RGBA16, 16 float RGBA
    int32_t activeCount;            // above 0: written into the scene text
    int32_t useDefault;
    char *name;    // file path relative to the library, suffix included
    char *library; // database name, may be null
    char *description;
    vn_ShaderDecl *declarations;        // in file order
    vn_ShaderLink **links;              // null-terminated; the entries are shared by all shaders
    VN_CustomDialog dialog;             // kind 6; its value list is lent to one instance at a time
    custom_value_struct *defaultValues; // constants of the data block
    char *previewer;                    // raw text
};

// a line of the declaration section
struct vn_ShaderDecl {
    int32_t kind; // token kind
    char *name, *second;
    int32_t level; // block depth
    vn_ShaderDecl *next;
};

// a build item; one global list; equal = same parameter, library and kind
struct vn_ShaderLink {
    int32_t kind; // = 22 to 27
    char *parameter;
    char *library; // a copy
    int32_t refCount, activeCount;
    vn_ShaderLink *next;
};

// token kinds; the words of the file in capitals
enum VN_ShaderTokenKind : int32_t {
    VN_SHTOKEN_DECLARE = 1,
    VN_SHTOKEN_BOOLEAN,
    VN_SHTOKEN_INTEGER,
    VN_SHTOKEN_SCALAR,
    VN_SHTOKEN_STRING,
    VN_SHTOKEN_VECTOR,
    VN_SHTOKEN_COLOR,
    VN_SHTOKEN_TRANSFORM,
    VN_SHTOKEN_SCALAR_TEXTURE,
    VN_SHTOKEN_VECTOR_TEXTURE,
    VN_SHTOKEN_COLOR_TEXTURE,
    VN_SHTOKEN_LIGHT,
    VN_SHTOKEN_ARRAY,
    VN_SHTOKEN_STRUCT_BEGIN,
    VN_SHTOKEN_STRUCT_END,
    VN_SHTOKEN_ABSSTR_BEGIN,
    VN_SHTOKEN_ABSSTR_END,
    VN_SHTOKEN_DEFAULT_BEGIN,
    VN_SHTOKEN_DEFAULT_END,
    VN_SHTOKEN_IMAGE_MAP,
    VN_SHTOKEN_IMAGE_SEQ,
    VN_SHTOKEN_LINK,
    VN_SHTOKEN_CODE,
    VN_SHTOKEN_INCLUDE,
    VN_SHTOKEN_CFLAGS,
    VN_SHTOKEN_LDFLAGS,
    VN_SHTOKEN_CCOMP,
    VN_SHTOKEN_MODEL,
    VN_SHTOKEN_RGBA
};

// Component of a symbol: R, X 1; G, Y 2; B, Z 3; A 4; none 0. Type of a parameter: a token kind, 0
// not declared

VN_CustomShader *VN_shaderAllocate(); // new, one holder, in the global table; null out of memory

// 0 without name or info; the file is read later; library may be null
int VN_shaderInitialize(VN_CustomShader *shader, const char *name, const char *library,
                        VN_ShaderChapInfo *info);

// one holder more; null unknown; the type is not compared
VN_CustomShader *VN_shaderFind(const char *name, const char *library, int type);
VN_CustomShader *VN_shaderCopy(VN_CustomShader *shader); // the same record, one holder more
int VN_shaderDispose(VN_CustomShader *shader);           // one holder less, freed at 0

// reads the file at the first call; null unreadable; the shader's
VN_CustomDialog *VN_shaderGetDialog(VN_CustomShader *shader);
int VN_shaderGetName(VN_CustomShader *shader, char *buffer, int size); // characters copied, 0 none

// its name in the scene text; characters copied, 0 none
int VN_shaderGetFuncName(VN_CustomShader *shader, char *buffer, int size);

// token kind, 0 not declared; value may be null, else a new text or null
int VN_shaderGetSymbolType(VN_CustomShader *shader, const char *symbol, int *component, char **value);
int VN_shaderUseDefault(VN_CustomShader *shader); // 1 = standard parameter block first
int VN_shaderIsActive(VN_CustomShader *shader);   // 1 = goes into the scene text

// counts up or down; 0 for a shader without build lines: it never gets active
int VN_shaderSetActive(VN_CustomShader *shader, int active);
void VN_shaderResetActive(); // all counts to 0

// "code" lines, null = all active; 0 no library folder
int VN_shaderGenerateCodes(VN_CustomShader *shader);
int VN_shaderGenerateLinks(VN_CustomShader *shader); // "link" lines, null = all active; 0 no library folder
int VN_shaderGenerateDeclares();                     // "declare" statements of all active
int VN_shaderGenerateIncludes(FILE *stream);         // a comment line only

// They append words for the compiler and linker to the caller's list (VN_strListMerge); 0 out of memory
int VN_shaderGenerateCcomp(char ***words, int *count);
int VN_shaderGenerateCflags(char ***words, int *count);
int VN_shaderGenerateLDflags(char ***words, int *count);
