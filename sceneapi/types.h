#pragma once

#include <stdint.h>
#include <stdio.h>

// What the parts of the scene API share. Scenes are handles of QLN_Scene, elements of QLN_Elem, databases numbers from 1

struct QLN_DVector {
    double x, y, z, w; // w is the weight of a NURBS point, else 1
};
struct QLN_Vector {
    float x, y, z, w; // w is not read
};

// Values of settings.h, which takes them as int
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

// Every function gives 0, or the number of the first failure, which it has reported. Numbers of the scene API beside
// those of core/system/errors.h
enum QLN_Error : int32_t {
    QLN_ERR_SCENE = 71,
    QLN_ERR_OTHER_SCENE, // an element of another scene
    QLN_ERR_ELEMENT_KIND,
    QLN_ERR_COUNT = 75, // not as many as there are; what fits is done
    QLN_ERR_LIGHT_TYPE, // none of VN_LightType
    QLN_ERR_SUBELEMENT = 78,
    QLN_ERR_NO_TEXTURE,   // a material without, or a handle of none
    QLN_ERR_NO_TRIANGLES, // they were never made, or cleared
    QLN_ERR_NO_GEOMETRY = 82,
    QLN_ERR_NO_MATERIAL,
    QLN_ERR_PICTURE = 98,   // a texture's can't be read
    QLN_ERR_OLD_CORE = 114, // the core is older than the scene API,
    QLN_ERR_OLD_API,        // newer than it,
    QLN_ERR_NEW_CLIENT      // the client was built with a newer one
};

// Every function of the scene API refuses null arguments. The deeper checks of a handle, whether it belongs to the
// scene and is of the kind that the function needs, take time at every call: each kind has a bit that turns them on,
// all are off at the start.
enum QLN_VerifyBit : int32_t {
    QLN_VERIFY_MODELS = 0x1, // and their geometry
    QLN_VERIFY_MATERIALS = 0x2,
    QLN_VERIFY_LIGHTS = 0x4,
    QLN_VERIFY_TEXTURES2D = 0x8,
    QLN_VERIFY_TEXTURES3D = 0x10,
    QLN_VERIFY_ELEMENTS = 0x20, // the other kinds check the element too
    QLN_VERIFY_FCURVES = 0x40,
    QLN_VERIFY_DATABASES = 0x80,
    QLN_VERIFY_CAMERAS = 0x100,
    QLN_VERIFY_SHADERS = 0x400,
    QLN_VERIFY_EXPRESSIONS = 0x800
};

void QLN_verifyFlagInitialize();           // adds the bits of QLN_VERIFY_OPTIONS, a decimal number
int QLN_verifyFlagGet(int bits, int *val); // *val 1: any is set
int QLN_verifyFlagSet(int bits, int on);   // always 0
int qln_verifyFlagGet(int bits);           // 1 any is set
void qln_verifyFlagSet(int bits);
void qln_verifyFlagClear(int bits);

// A word that is kept for clients. What the system reports goes by VN_errorSetFilter
using QLN_ErrorFilter = uint32_t;
void qln_errorSetFilter(QLN_ErrorFilter filter);
QLN_ErrorFilter qln_errorGetFilter();

// Where a dump goes: the end of that file, which the caller closes; for no name standard error
int qln_dumpFileOpen(const char *name, FILE **file);
