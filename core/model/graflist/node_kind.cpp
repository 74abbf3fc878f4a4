/*
 * Translates the type of a node into what other code needs to know about it: its chapter, its
 * names in the interface and the place where its position is stored. The first two are plain
 * lookups by type, while the position also needs the object, which is read as a camera or a light
 * according to the type. Nothing is stored here, and a type without an answer gives VN_NO_KIND,
 * empty names or null. A new type must be considered in each of the three.
 */
#include "core/model/graflist/node_kind.h"

#include "core/database/chapters.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/graflist.h"

// Camera and spotlight interests share the chapter of their object, so commands by kind treat both
// nodes alike.
VN_ChapKind vn_kindOfNode(VN_GrafType type)
{
    switch (type) {
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return VN_CHAP_MODELS;
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
        return VN_CHAP_CAMERAS;
    case VN_GRAF_SPOT:
    case VN_GRAF_SPOT_INTEREST:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
    case VN_GRAF_SUN:
        return VN_CHAP_LIGHTS;
    case VN_GRAF_WAVE:
        return VN_CHAP_WAVES;
    case VN_GRAF_SELECTION:
        return VN_CHAP_NSELECTIONS;
    case VN_GRAF_MATERIAL:
        return VN_CHAP_MATERIALS;
    case VN_GRAF_TEXTURE2D:
        return VN_CHAP_TEXTURES2D;
    case VN_GRAF_TEXTURE3D:
        return VN_CHAP_TEXTURES3D;
    case VN_GRAF_PICTURE:
        return VN_CHAP_PICTURES;
    case VN_GRAF_ANIMATION:
        return VN_CHAP_ANIMATION;
    // Splines, Fcurves, the scanner, sub-scenes and VN_GRAF_ANY end here. A new type does too,
    // without an error of the build, unless it gets a case above.
    default:
        return VN_NO_KIND;
    }
}

// Makes it an error of the build if a type has no line here.
#pragma GCC diagnostic push
#pragma GCC diagnostic error "-Wswitch"
vn_NodeNames vn_namesOfNode(VN_GrafType type)
{
    // Must stay without a default, which would silence the check for missing types.
    switch (type) {
    case VN_GRAF_ANY:
        return {"", "Null objects"};
    case VN_GRAF_SPLINE:
        return {"SPLINE", "Splines"};
    case VN_GRAF_MODEL:
        return {"MODEL", "Models"};
    case VN_GRAF_SUBMODEL:
        return {"SUB-MODEL", "Sub-models"};
    case VN_GRAF_CAMERA:
        return {"CAMERA", "Cameras"};
    case VN_GRAF_CAMERA_INTEREST:
        return {"CAMERA", "Camera interest"};
    case VN_GRAF_SPOT:
        return {"SPOTLIGHT", "Spotlights"};
    case VN_GRAF_SPOT_INTEREST:
        return {"SPOTLIGHT", "Spotlight"};
    case VN_GRAF_POINT:
        return {"POINT LIGHT", "Light bulbs"};
    case VN_GRAF_FCURVE:
        return {"FCURVE", "Fcurves"};
    case VN_GRAF_SCANNER:
        return {"SCANNER", "Scanner"};
    case VN_GRAF_WAVE:
        return {"WAVE", "Waves"};
    case VN_GRAF_SELECTION:
        return {"SELECTION", "Selections"};
    case VN_GRAF_SCENE:
        return {"SUB-SCENE", "Sub-scenes"};
    case VN_GRAF_MATERIAL:
        return {"MATERIAL", "Materials"};
    case VN_GRAF_TEXTURE2D:
        return {"2D TEXTURE", "2D textures"};
    case VN_GRAF_TEXTURE3D:
        return {"3D TEXTURE", "3D textures"};
    case VN_GRAF_PICTURE:
        return {"2D IMAGE", "Images"};
    case VN_GRAF_ANIMATION:
        return {"ANIMATION", "Animations"};
    case VN_GRAF_INFINITE:
        return {"INFINITE LIGHT", "Infinite lights"};
    case VN_GRAF_SUN:
        return {"SUN", "Suns"};
    }
    // Reached just for a number that is no enumerator, such as one cast from an integer.
    return {"", ""};
}
#pragma GCC diagnostic pop

// The result points into the object itself: writing through it changes the position, and it is
// valid as long as the object lives.
VN_Vector *vn_placeOfNode(void *object, VN_GrafType type)
{
    // The type chooses the field, since a camera and its interest are two nodes of the same
    // object. VN_GRAF_CAMERA gives the position, VN_GRAF_CAMERA_INTEREST the interest; spotlights
    // work the same way below.
    if (VN_Camera *camera = vn_cameraOf(object, type))
        return type == VN_GRAF_CAMERA_INTEREST ? &camera->interest : &camera->position;
    if (light *lamp = vn_lightOf(object, type))
        return type == VN_GRAF_SPOT_INTEREST ? &lamp->interest : &lamp->position;
    return nullptr;
}
