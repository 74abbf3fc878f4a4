#pragma once

#include <stdint.h>
#include <stdio.h>
#include <string>
#include <string_view>
#include <vector>

#include "core/dialog/value_dialog.h"

struct custom_value_struct;
struct VN_CustomDialog;
struct vn_ShaderBuild;
struct VN_ShaderChapInfo;
struct vn_ShaderDecl;

// Shader descriptions of the external ray tracer: a text file for each shader with its parameters, its dialog, and how
// it is compiled and linked. Instances in the scene (matter/udf.h) share them.

struct VN_CustomShader {
    VN_ShaderChapInfo *chapterInfo; // borrowed; the chapter of its kind
    int32_t loaded;                 // whether the file was read; VN_shaderGetDialog reads it on first use
    int32_t refCount;               // = 1
    int32_t outputFlags;            // bits of VN_ShaderOutput
    int32_t activeCount;            // above 0: written into the scene text
    int32_t useDefault;             // the tracer's own parameters for its kind come first
    char *name;                     // path of its file within the library, suffix included
    char *library;                  // database name, may be null
    char *description;
    std::vector<vn_ShaderDecl> declarations; // in file order
    std::vector<vn_ShaderBuild> builds;      // in file order
    VN_CustomDialog dialog;                  // its list of values is lent to one instance at a time
    custom_value_struct *defaultValues;      // constants of the data block
    char *previewer;                         // raw text
    bool missesLibrary;                      // the user was told that the library is missing
};

// The buffers that an output shader needs beside the colours
enum VN_ShaderOutput : int32_t {
    VN_SHADEROUT_DEPTH = 1,
    VN_SHADEROUT_TAGS = 2,
    VN_SHADEROUT_NORMALS = 4,
    VN_SHADEROUT_RGBA16 = 8,
    VN_SHADEROUT_RGBA_FLOAT = 16
};

// A line of the declaration section: a parameter, or the beginning or end of a block of them
struct vn_ShaderDecl {
    int32_t kind;             // VN_ShaderTokenKind
    std::string name, second; // "" = none
    int32_t level;            // block depth
};

// A part that the shader is built from: a source, object or library file, or a word for the compiler or linker
struct vn_ShaderBuild {
    int32_t kind; // VN_SHTOKEN_LINK to VN_SHTOKEN_CCOMP
    std::string parameter;
};

// Kinds of tokens, named by the keywords of the file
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

// ---- Descriptions. Instances that name the same file share one, and count their references

VN_CustomShader *VN_shaderAllocate(); // new, with one reference

// Returns 0 without name or info. The file is read later; library may be null
int VN_shaderInitialize(VN_CustomShader *shader, const char *name, const char *library,
                        VN_ShaderChapInfo *info);

// Adds a reference and returns the description, null if it is unknown. The type isn't compared
VN_CustomShader *VN_shaderFind(const char *name, const char *library, int type);
VN_CustomShader *VN_shaderCopy(VN_CustomShader *shader); // adds a reference and returns the same record
int VN_shaderDispose(VN_CustomShader *shader);           // removes a reference; the last frees it. 0: unknown

// Descriptions name code that is compiled, linked and run. So scenes and descriptions may only name files inside their
// library
bool vn_isInsideLibrary(std::string_view name);

// ---- The contents of a description. The first call reads the file

VN_CustomDialog *VN_shaderGetDialog(VN_CustomShader *shader); // null: unreadable. The shader owns the dialog

// Returns the number of characters copied, 0 if there is no name
int VN_shaderGetName(VN_CustomShader *shader, char *buffer, int size);
// The name of the shader's function in the scene text
int VN_shaderGetFuncName(VN_CustomShader *shader, char *buffer, int size);

int VN_shaderGetType(const VN_CustomShader *shader); // VN_ShaderType, 0 = unknown
int VN_shaderUseDefault(VN_CustomShader *shader);    // 1: it also takes the standard parameter block

// Returns the token kind of the parameter that a symbol sets, 0 if it isn't declared. component: 1 to 4 for symbols
// that end in .R or .X to .A, 0 for the whole parameter. *value gets a new text or null; value may be null
int VN_shaderGetSymbolType(VN_CustomShader *shader, const char *symbol, int *component, char **value);

// ---- Shaders in use. Active shaders are written into the scene text

int VN_shaderIsActive(VN_CustomShader *shader);

// Counts the active instances up or down. Returns 0 for a shader whose description can't be read: it never becomes
// active
int VN_shaderSetActive(VN_CustomShader *shader, int active);
void VN_shaderResetActive(); // sets all counts to 0

// ---- Statements of the scene text

// Writes "code" and "link" lines; null = for all active shaders. 0: there is no library folder
int VN_shaderGenerateCodes(VN_CustomShader *shader);
int VN_shaderGenerateLinks(VN_CustomShader *shader);
int VN_shaderGenerateDeclares(); // "declare" statements of all active shaders
void vn_shaderGenerateDeclare(VN_CustomShader *shader);
int VN_shaderGenerateIncludes(FILE *stream); // writes a comment line only

// Append words for the compiler and linker to the caller's list (VN_strListMerge); 0 out of memory
int VN_shaderGenerateCcomp(char ***words, int *count);
int VN_shaderGenerateCflags(char ***words, int *count);
int VN_shaderGenerateLDflags(char ***words, int *count);
