#pragma once

#include <stdint.h>

#include "core/database/chapters.h"

struct QLN_AttributeValue;
struct QLN_Elem;
struct QLN_PlayControl;
struct QLN_Scene;
struct QLN_SceneTable;
struct VN_Camera;
struct VN_ChapIds;
struct VN_Manipulation;
struct VN_ParticleStatus;
struct VN_RenControl;
struct VN_ScenePreferences;
struct VN_UpdList;
struct __VN_UDF;
struct _vn_Chns;

// The core works on one scene, the current one, whose state lies in its globals: dictionary, graph lists, render and
// play control, camera, settings. The scene API holds as many as its clients ask for. Each has a slot for that state
// while another one is current, and every function makes its scene current for as long as it runs:
//
//     QLN_Init(resources, 1);
//     QLN_Scene scene;
//     QLN_sceneCreate(&scene);
//     QLN_sceneLoad(&database, "shot", &scene);
//     QLN_sceneRender(&scene);
//
// One call at a time; it may come from any thread.

// handle of a scene; the client's. -1 in the first three fields: destroyed
struct QLN_Scene {
    int32_t dictIndex;    // in VN_elemDicts, and the scene's slot below
    int32_t grafIndex;    // in VN_grafLists, what the 3D views show
    int32_t fcvGrafIndex; // the f-curve editor's list, at which VN_scngl points while the scene is current
    VN_ChapIds chapIds;   // copied into VN_cid when it becomes current
};

// the frame globals of a scene that is not current
struct QLN_PlayControl {
    int32_t start, end, step, current, pause;
    float rate;
};

// one in the process, made by QLN_sceneInitInternal, shared with effects through
// VN_customInitDataSet, never freed. Its arrays are owned, have nbScenes entries and only grow. A
// slot is stale while its scene is current
struct QLN_SceneTable {
    QLN_Scene defaultScene; // the core's own, which can't be destroyed
    int32_t nbScenes;
    VN_UpdList *updateLists; // never swapped into the core
    VN_RenControl *
        *renControls; // copied whole: the texts belong to the live copy only. null once the scene is gone
    QLN_PlayControl *playControls;
    _vn_Chns **channelSetups;
    int32_t nbCameras;
    VN_Camera **cameras; // adds a new camera for each slot
    VN_Manipulation *manipSettings;
    VN_ScenePreferences *preferences;
    VN_ParticleStatus *particles;
};

// --- start

// Brings the whole core up, before any other call. Again in the same process, it only looks whether the versions fit.
// loadDatabases 1 reads the list of databases
int QLN_Init(const char *resourcePath, int loadDatabases);

// The same with the version of the kit that the client was built with, or null
int QLN_InitInternal(const char *resourcePath, int loadDatabases, const char *sdkVersion);
int QLN_sceneInit(); // the scenes alone, for a client inside a running system
int QLN_sceneInitInternal(const char *sdkVersion);
int QLN_versionCheck(const char *releaseTitle); // below 0 an older core than ours, above 0 a newer one

// --- scenes

int QLN_sceneCreate(QLN_Scene *scene);  // new and empty, not current
int QLN_sceneDestroy(QLN_Scene *scene); // not the current one, nor the core's own
int QLN_sceneGetNb(int *nbScenes);
int QLN_sceneGet(int nbScenes, QLN_Scene *scenes);

int QLN_sceneGetCurrent(QLN_Scene *scene); // its slot is up to date afterwards
int QLN_sceneSetCurrent(const QLN_Scene *scene);
int QLN_sceneReset(); // back to the core's own

// To a scene for a while: (&scene, &saved, &swapped). Back, if swapped: (&saved, null, &swapped). in_scene.h does both
int QLN_sceneSwap(const QLN_Scene *scene, QLN_Scene *saved, int *swapped);

int qln_sceneVerify(const QLN_Scene *scene); // 71 no such scene

// The scene's slots, borrowed, good until the next scene is created. Null: no such scene
VN_UpdList *qln_sceneGetUpdateList(const QLN_Scene *scene);
VN_RenControl *qln_sceneGetRenCtrl(const QLN_Scene *scene);
QLN_PlayControl *qln_sceneGetPlayCtrl(const QLN_Scene *scene);
VN_Camera *qln_sceneGetCamera(const QLN_Scene *scene);

int qln_sidCameraReallocate(int forCameraCreate); // new slots get a camera

// Between a scene's slot and the core's globals. Get: what the core has now is the scene's; Set: the core goes on with
// what the scene has
void qln_playCtrlGetCurrent(const QLN_Scene *scene);
void qln_playCtrlSetCurrent(const QLN_Scene *scene);
void qln_renCtrlGetCurrent(const QLN_Scene *scene);
void qln_renCtrlSetCurrent(const QLN_Scene *scene);
void qln_playCtrlInit(QLN_PlayControl *control); // start values

// The frame globals alone, of another scene than the current one; its element lists stay away
int qln_playCtrlSwapIn(const QLN_Scene *scene);
int qln_playCtrlSwapOut(const QLN_Scene *scene);

// --- a scene in a database

// "shot" and "shot.dsc" are the latest version, "shot.3-0" and "shot.3-0.dsc" that one. What the scene holds already stays:
// QLN_sceneClear first, unless both are wanted
int QLN_sceneLoad(const int *dbase, const char *name, const QLN_Scene *scene);
int QLN_sceneSave(const int *dbase, const QLN_Scene *scene);

// Under another name, which the scene in memory doesn't take; 117 there is such a scene
int QLN_sceneSaveAs(const int *dbase, const QLN_Scene *scene, const char *name);
int QLN_sceneDelete(const int *dbase, const char *name,
                    int sceneOnly); // 0: with the files that no other scene uses

// The scene, or one element of it. An element may also go to a path, without database
int qln_saveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file);

// --- what it holds

int QLN_sceneClear(const QLN_Scene *scene); // the handle stays good

// All animation and deformation goes; what the deformations show now is the models' own geometry afterwards
int QLN_sceneFreeze(const QLN_Scene *scene);

// Texts go into buffers of `size` bytes, the length and one more; 4 too small, the buffer is empty then
int QLN_sceneGetPrefixLength(const QLN_Scene *scene, int *length);
int QLN_sceneGetPrefix(const QLN_Scene *scene, int size, char *prefix);
int QLN_sceneSetPrefix(const QLN_Scene *scene, const char *prefix);
int QLN_sceneGetNameLength(const QLN_Scene *scene, int *length);
int QLN_sceneGetName(const QLN_Scene *scene, int size, char *name);
int QLN_sceneSetName(const QLN_Scene *scene, const char *name);

// Its elements of one kind. nb: how many the caller expects; 75 there are more or fewer, what fits is filled in. A
// camera or light and its interest count as one
int QLN_sceneGetNbModels(const QLN_Scene *scene, int *nb);
int QLN_sceneGetModels(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbMaterials(const QLN_Scene *scene, int *nb);
int QLN_sceneGetMaterials(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbTexture2D(const QLN_Scene *scene, int *nb);
int QLN_sceneGetTexture2D(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbTexture3D(const QLN_Scene *scene, int *nb);
int QLN_sceneGetTexture3D(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbLights(const QLN_Scene *scene, int *nb);
int QLN_sceneGetLights(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbCameras(const QLN_Scene *scene, int *nb);
int QLN_sceneGetCameras(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbWaves(const QLN_Scene *scene, int *nb);
int QLN_sceneGetWaves(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbClusters(const QLN_Scene *scene, int *nb);
int QLN_sceneGetClusters(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbExpressions(const QLN_Scene *scene, int *nb);
int QLN_sceneGetExpressions(const QLN_Scene *scene, int nb, QLN_Elem *els);

int QLN_sceneRender(const QLN_Scene *scene); // 4: some pictures are missing, which was told

// texts are borrowed
int QLN_sceneGetAttribute(const QLN_Scene *scene, int track, QLN_AttributeValue *value);

// 3: written, but converted
int QLN_sceneSetAttribute(const QLN_Scene *scene, int track, const QLN_AttributeValue *value);
int QLN_seconds2Frame(const QLN_Scene *scene, float seconds, int *frame); // the nearest
int QLN_frame2Seconds(const QLN_Scene *scene, int frame, float *seconds);

// VN_ScalingMethod of its hierarchies, which take it at once
int QLN_sceneGetScalingType(const QLN_Scene *scene, int *method);
int QLN_sceneSetScalingType(const QLN_Scene *scene, int method);

// --- what is there twice

// Textures that show the same picture share one in the drawing layer, until one of them changes. Gives the number of
// pictures left and that of textures without one of their own, and the bytes. 98 a picture can't be read
int QLN_sceneOptimizeTexture2D(const QLN_Scene *scene, int *pictures, int *merged, int *memory);
int QLN_sceneOptimizeMaterials(const QLN_Scene *scene, int *merged); // equal ones become one; how many went

// --- shaders of the external ray tracer that are the scene's own (shader.h). chapter: the atmosphere, of which there is
// one, is in VOLUME_SHADERS, lenses are in CAMERA_SHADERS, what works on the finished picture in OUTPUT_SHADERS

int QLN_sceneMRShaderCreate(const QLN_Scene *scene, const int *shaderDb, int chapter, const char *name,
                            QLN_Elem *shader);
int QLN_sceneMRShaderGetNb(const QLN_Scene *scene, int chapter, int *nb);
int QLN_sceneMRShaderGet(const QLN_Scene *scene, int chapter, int nb,
                         QLN_Elem *shaders);  // 75 there are more or fewer
int qln_sceneShaderDestroy(__VN_UDF *shader); // out of the settings of the current scene
