#pragma once

#include <stdint.h>
#include <stdio.h>

// Types that all of the scene API uses. Scenes are handles of QLN_Scene, elements are handles of QLN_Elem, databases
// are numbers from 1

struct QLN_DVector {
    double x, y, z, w; // w is the weight of a NURBS point, else 1
};
struct QLN_Vector {
    float x, y, z, w; // w isn't used
};

// Values of settings that settings.h takes as int
enum QLN_AntiAliasType : int32_t {
    QLN_ANTIALIAS_OFF = -1,
    QLN_ANTIALIAS_BARTLETT,
    QLN_ANTIALIAS_ADAPTIVE,
    QLN_ANTIALIAS_HARDWARE
};
enum QLN_MRAntiAliasFilterType : int32_t {
    QLN_MRFILTER_NONE = 1,
    QLN_MRFILTER_GAUSS,
    QLN_MRFILTER_BOX = 4,
    QLN_MRFILTER_TRIANGLE = 8
};

// Every function returns 0, or the number of the first failure, which it has also reported. These numbers come on top
// of those of core/system/errors.h
enum QLN_Error : int32_t {
    QLN_ERR_SCENE = 71,
    QLN_ERR_OTHER_SCENE, // the element belongs to another scene
    QLN_ERR_ELEMENT_KIND,
    QLN_ERR_ROOT,       // the model has no parent
    QLN_ERR_COUNT,      // there are more or fewer items than the caller expects; as many as fit are done
    QLN_ERR_LIGHT_TYPE, // no VN_LightType
    QLN_ERR_SUBELEMENT = 78,
    QLN_ERR_NO_TEXTURE,   // the material has no texture, or the handle names none
    QLN_ERR_NO_TRIANGLES, // triangles were never made, or are cleared
    QLN_ERR_LINES_ONLY,   // curves have no triangles
    QLN_ERR_NO_GEOMETRY,
    QLN_ERR_NO_MATERIAL,
    QLN_ERR_NO_MODEL_TEXTURE, // the model has no texture of its own
    QLN_ERR_POINT_ORDER = 92, // the numbers of points aren't in ascending order
    QLN_ERR_PICTURE = 98,     // a texture's picture can't be read
    QLN_ERR_OLD_CORE = 114,   // the core is older than the scene API
    QLN_ERR_OLD_API,          // the core is newer than the scene API
    QLN_ERR_NEW_CLIENT,       // the client was built with a newer scene API
    QLN_ERR_NO_SHAPES = 122,
    QLN_ERR_NO_CLUSTER_KEYS
};

// Every function refuses null arguments. It takes time to check in every call that a handle belongs to the scene and is
// of the right kind. So these checks are off at the start, and each kind has a bit that turns them on.
enum QLN_VerifyBit : int32_t {
    QLN_VERIFY_MODELS = 0x1, // and their geometry
    QLN_VERIFY_MATERIALS = 0x2,
    QLN_VERIFY_LIGHTS = 0x4,
    QLN_VERIFY_TEXTURES2D = 0x8,
    QLN_VERIFY_TEXTURES3D = 0x10,
    QLN_VERIFY_ELEMENTS = 0x20, // whether elements belong to the scene; the bits of kinds include this check
    QLN_VERIFY_FCURVES = 0x40,
    QLN_VERIFY_DATABASES = 0x80,
    QLN_VERIFY_CAMERAS = 0x100,
    QLN_VERIFY_SHADERS = 0x400,
    QLN_VERIFY_EXPRESSIONS = 0x800
};

void QLN_verifyFlagInitialize();           // adds the bits of the environment variable QLN_VERIFY_OPTIONS, a decimal number
int QLN_verifyFlagGet(int bits, int *val); // *val is 1 if any of the bits is set
int QLN_verifyFlagSet(int bits, int on);   // always 0
int qln_verifyFlagGet(int bits);           // 1 if any of the bits is set
void qln_verifyFlagSet(int bits);
void qln_verifyFlagClear(int bits);

// A value that is only kept for clients. VN_errorSetFilter decides what the system reports
using QLN_ErrorFilter = uint32_t;
void qln_errorSetFilter(QLN_ErrorFilter filter);
QLN_ErrorFilter qln_errorGetFilter();

// Opens the file for appending a dump, and the caller closes it. Without a name it gives standard error
int qln_dumpFileOpen(const char *name, FILE **file);
