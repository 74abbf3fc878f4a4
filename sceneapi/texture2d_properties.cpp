/*
 * Defines the functions declared in texture2d_properties.h, as a table with one macro row for each
 * property. A row ties the name used in the API to an attribute identifier and a short label, and
 * property_table.h turns it into functions. VALUE and VALUE_PAIR rows give a getter and a setter;
 * ANIMATED and ANIMATED_VECTOR rows also give the functions that create and find curves.
 */
#include "sceneapi/texture2d_properties.h"

#include "sceneapi/property_table.h"
#include "sceneapi/texture.h"

// The type in a row must match the header: with short in place of int, the row would define an
// overload, and the declared function would stay undefined at link time. VALUE_PAIR names two
// attributes, while ANIMATED_VECTOR names only that of x and a label for each axis.
VALUE(texture2D, Mapping, int, VN_FCV_TEXTURE2D_MAPPING, "t2mapt")
ANIMATED(texture2D, UScale, float, VN_FCV_TEXTURE2D_U_SCALE, "t2uscl")
ANIMATED(texture2D, VScale, float, VN_FCV_TEXTURE2D_V_SCALE, "t2vscl")
ANIMATED(texture2D, UOffset, float, VN_FCV_TEXTURE2D_U_OFFSET, "t2uoff")
ANIMATED(texture2D, VOffset, float, VN_FCV_TEXTURE2D_V_OFFSET, "t2voff")
ANIMATED(texture2D, Ambient, float, VN_FCV_TEXTURE2D_AMBIENT, "t2amb")
ANIMATED(texture2D, Diffuse, float, VN_FCV_TEXTURE2D_DIFFUSE, "t2diff")
ANIMATED(texture2D, Specular, float, VN_FCV_TEXTURE2D_SPECULAR, "t2spec")
ANIMATED(texture2D, Blending, float, VN_FCV_TEXTURE2D_BLENDING, "t2bld")
ANIMATED(texture2D, Transparency, float, VN_FCV_TEXTURE2D_TRANSPARENCY, "t2trsp")
ANIMATED(texture2D, Reflection, float, VN_FCV_TEXTURE2D_REFLECTION, "t2refl")
ANIMATED(texture2D, Roughness, float, VN_FCV_TEXTURE2D_ROUGHNESS, "t2roug")
ANIMATED(texture2D, RefMap, float, VN_FCV_TEXTURE2D_REFLECT_MAP, "t2refm")
ANIMATED(texture2D, Rotation, float, VN_FCV_TEXTURE2D_ROTATION, "t2rot")
ANIMATED_VECTOR(texture2D, SRotation, VN_FCV_TEXTURE2D_SUPPORT_ROTATION_X, "t2Srt", "x", "y", "z")
ANIMATED_VECTOR(texture2D, SScaling, VN_FCV_TEXTURE2D_SUPPORT_SCALING_X, "t2Ssl", "x", "y", "z")
ANIMATED_VECTOR(texture2D, STranslat, VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_X, "t2Str", "x", "y", "z")
VALUE(texture2D, Interpolate, short, VN_FCV_TEXTURE2D_INTERPOLATE, "t2pixi")
VALUE_PAIR(texture2D, CropMin, int, VN_FCV_TEXTURE2D_CROP_U_MINIMUM, "tcrumn",
           VN_FCV_TEXTURE2D_CROP_V_MINIMUM, "tcrvmn")
VALUE_PAIR(texture2D, CropMax, int, VN_FCV_TEXTURE2D_CROP_U_MAXIMUM, "tcrumx",
           VN_FCV_TEXTURE2D_CROP_V_MAXIMUM, "tcrvmx")
VALUE_PAIR(texture2D, Repeats, int, VN_FCV_TEXTURE2D_REPEATS_U, "t2urep", VN_FCV_TEXTURE2D_REPEATS_V,
           "t2vrep")
VALUE(texture2D, UVSwap, short, VN_FCV_TEXTURE2D_SWAP, "t2swap")
VALUE_PAIR(texture2D, Alternate, short, VN_FCV_TEXTURE2D_ALTERNATE_U, "t2alth", VN_FCV_TEXTURE2D_ALTERNATE_V,
           "t2altv")
VALUE(texture2D, Anim, int, VN_FCV_TEXTURE2D_ANIMATION, "t2anim")
