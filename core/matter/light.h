#pragma once

#include <stdint.h>

#include "core/matter/jitter.h"
#include "core/matter/light_types.h"
#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct __VN_Model;
struct __VN_UDF;
struct __VN_UserNode;
struct VN_Jitter;
struct VN_RGBA;
struct VN_SunData;
struct VN_Vector;

// Lights: points, spots, infinite ones and the sun. Fields marked "frame" are set up for each frame that is rendered.

// Made by VN_lightAllocate, VN_newLight or VN_lightCopy
struct light {
    char name[30];  // = "default"
    int16_t type;   // VN_LightType
    VN_RGBA colour; // = 1 1 1 0
    // The default depends on the kind. If vn_lightIsFar: the direction that the light comes from
    VN_Vector position;
    VN_Vector renPosition; // frame
    VN_Vector direction;   // frame; unit, towards the light
    VN_Vector interest;
    VN_Vector spotDir;                            // frame
    float cone;                                   // = 0.5235980
    float spread;                                 // radians, full angles
    float innerCos, outerCos, cosSpan;            // frame
    float start, end;                             // = 10000; start 10000 = no fall-off
    int32_t falloffOn;                            // frame
    int16_t shadowType;                           // = VN_SHADOW_NONE
    float umbra;                                  // = .75; light left in shadow
    float depthMatrix[4][4], mapProjection[4][4]; // frame
    float **map;                                  // frame: the shadow map, in the arena
    int32_t mapSize;                              // frame: mapResolution, or less if the picture shows less
    int32_t mapResolution;                        // = 500; at least 1; 16 bits in files
    int32_t filterSize;                           // = 10; width of the blur in the map; 16 bits in files
    int32_t filterRadius, frameStep;              // frame: used in the shadow map
    int32_t filterStep;                           // = 2; at least 1; 16 bits in files
    float penumbra;                               // = .5
    float filterFactor;                           // = 1; frame (4 x penumbra), yet file code 21 holds it
    VN_Jitter jitter;
    light *next;                             // render list of the sequence
    __VN_Model *positionPath, *interestPath; // borrowed
    int32_t pathFlag;                        // = 1
    float pathValues[2];
    int32_t pathFlag2; // reset by file readers, unread
    int32_t selective;
    int32_t include; // = 1; 0 = all but those of the list
    int32_t selectiveCount;
    int32_t *selectiveList;             // owned, by the index of the model's element
    VN_SunData *sun;                    // owned; of VN_LIGHT_SUN only
    int32_t elemIndex;                  // = -1
    int32_t dirty;                      // = 1; GL definition stale
    int32_t visible;                    // = 1
    __VN_UDF *shader;                   // owned
    int16_t area;                       // only if vn_lightHasPosition
    int32_t areaType;                   // = VN_AREA_NOT_CHOSEN
    int32_t areaSamplesU, areaSamplesV; // = 3
    float areaShape[12];                // rectangle 4 corners; sphere radius; disk axis vector and radius
    int16_t areaRelative;               // spot: the area moves and turns with the light
    VN_Vector areaScaling;              // = 1 1 1; x = radius
    VN_Vector areaRotation;             // radians
    int16_t areaSelected;               // the user has selected the area itself, file code 39
    float areaMatrix[4][4];             // = identity
    __VN_UserNode *userData;            // owned
};

struct VN_SunData {
    char *location;              // = "Location"
    int32_t latitude, longitude; // minutes of arc, north and east positive
    int16_t sunFlag;             // = 1; unread
    int64_t time;                // seconds, local calendar; file 32; = 1 Feb 1993 12:00 local
};

// Infinite lights and the sun shine from one direction everywhere
inline bool vn_lightIsFar(const light *light)
{
    return light->type == VN_LIGHT_INFINITE || light->type == VN_LIGHT_SUN;
}

// Point and spot lights shine from their position: they may have an area and a fall-off
inline bool vn_lightHasPosition(const light *light)
{
    return light->type == VN_LIGHT_POINT || light->type == VN_LIGHT_SPOT;
}

// The record that new lights are copied from, which drawing and renderers read too: a point light at (100, 100, 100).
// It owns nothing
extern light VN_defaultLight;

light *VN_lightAllocate(int kind);               // new, not in the scene; null out of memory
light *VN_newLight(int kind);                    // new, with graph node and element; null out of memory
void vn_lightInitialize(light *light, int kind); // sets the defaults; a VN_LIGHT_SUN also gets `sun`
void vn_initSunDefault(light *light);            // sets the defaults of `sun`, which is allocated if null

// Returns a new light that isn't in the scene, without shader and selective list: call VN_copyLightShader once it has
// an element
light *VN_lightCopy(light *source);

// Gives the light a registered copy of the shader. The old shader isn't freed; a null shader changes nothing
void VN_copyLightShader(light *light, __VN_UDF *shader);
void VN_lightDispose(light *light);            // frees the light and all that it owns
VN_GrafType VN_lightGetGrafType(light *light); // of the light's node

// A point 20 units from the origin towards the sun; (1, 1, 1) without `sun`
void VN_lightSunGetPosition(light *light, VN_Vector *position);

// These return 0: done, or 4: refused
int VN_lightSunValidateDateTime(light *light); // after a change of `sun`: sets `position`
// After `selective` was stored; if it is 0, list and relations are dropped
int VN_lightValidateSelective(light *light);
int VN_lightValidateAreaLight(light *light);           // after `area` was stored: adds a missing shape
int VN_lightValidateAreaType(light *light);            // after `areaType`: computes the shape
int VN_lightValidateAreaRotation(light *light);        // after `areaRotation`: matrix and outline
int VN_lightValidateAreaScaling(light *light);         // after `areaScaling`
int VN_validLightAreaType(light *light, int type);     // SETS a rectangle, sphere or disk
int VN_validLightShadowType(light *light, int type);   // SETS it; maps only for spots
int VN_validLightMapRes(light *light, int resolution); // SETS it, at least 1
int VN_validLightFilterStep(light *light, int step);   // SETS it, at least 1

// The rows are the axes of the light, which shines along -Z, and its position
void vn_lightPlacementMatrix(const light *light, float matrix[4][4]);

// Moves `position`; delta counts in the light's axes while translateMode is VN_MANIP_LCL
void VN_addLigTrans(light *light, const VN_Vector *delta);
void VN_addLitTrans(light *light, const VN_Vector *delta); // moves `interest`, in the same axes

// Turns the light about its position, in radians: the interest moves
void vn_addLigRot(light *light, const VN_Vector *angles);

// The parts of vn_lightPlacementMatrix; the rotation is in radians
void VN_getLigTransformations(light *light, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation);
void VN_setLigModel(light *light); // places VN_lightIcon
void VN_setBlbModel(light *light); // places VN_bulbIcon

// Whether the list of a selective light has the model
bool vn_lightHasListed(const light *light, const __VN_Model *model);

// Adds the model to the list or removes it. False: the light isn't selective
bool vn_lightSetListed(light *light, __VN_Model *model, bool isListed);

// Area lights
void VN_setAreaRect(light *source);           // computes the area's corners from its scale and matrix
void VN_setAreaDisk(light *source);           // computes the disk's axis
bool vn_areaFollowsSpot(const light *source); // true: the area's matrix counts in the spot's own axes
