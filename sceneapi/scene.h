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

// The core works on one scene, the current one. The state of that scene lies in the core's globals: dictionary, graph
// lists, render and play control, camera, settings. The scene API holds as many scenes as its clients create. Each has
// a slot for its state while another scene is current, and every function makes its scene current for as long as it
// runs:
//
//     QLN_Init(resources, 1);
//     QLN_Scene scene;
//     QLN_sceneCreate(&scene);
//     QLN_sceneLoad(&database, "shot", &scene);
//     QLN_sceneRender(&scene);
//
// Calls may come from any thread, but only one at a time.

// The handle of a scene, owned by the client. -1 in the first three fields: destroyed
struct QLN_Scene {
    int32_t dictIndex;    // index in VN_elemDicts, and of the scene's slot
    int32_t grafIndex;    // index in VN_grafLists of the list that the 3D views show
    int32_t fcvGrafIndex; // the f-curve editor's list, at which VN_scngl points while the scene is current
    VN_ChapIds chapIds;   // copied into VN_cid when the scene becomes current
};

// The frame globals of a scene that isn't current
struct QLN_PlayControl {
    int32_t start, end, step, current, pause;
    float rate;
};

// The slots of all scenes. There is one such table in the process, made by QLN_sceneInitInternal and never freed.
// Effects share it through VN_customInitDataSet. Its arrays are owned, have nbScenes entries and only grow. While a
// scene is current, its slot is out of date
struct QLN_SceneTable {
    QLN_Scene defaultScene; // the core's own, which can't be destroyed
    int32_t nbScenes;
    VN_UpdList *updateLists; // never swapped into the core
    // Whole copies, whose texts belong to the control in use. null once the scene is gone
    VN_RenControl **renControls;
    QLN_PlayControl *playControls;
    _vn_Chns **channelSetups;
    int32_t nbCameras;
    VN_Camera **cameras; // one for each slot
    VN_Manipulation *manipSettings;
    VN_ScenePreferences *preferences;
    VN_ParticleStatus *particles;
};

// --- start

// Starts the whole core; call this before anything else. A second call in the same process only checks the versions.
// loadDatabases 1 also reads the list of databases
int QLN_Init(const char *resourcePath, int loadDatabases);

// Like QLN_Init, with the version of the kit that the client was built with, or null
int QLN_InitInternal(const char *resourcePath, int loadDatabases, const char *sdkVersion);
int QLN_sceneInit(); // only the scenes, for a client inside a running system
int QLN_sceneInitInternal(const char *sdkVersion);
// Below 0: the core is older than the scene API, above 0: newer
int QLN_versionCheck(const char *releaseTitle);

// --- scenes

int QLN_sceneCreate(QLN_Scene *scene);  // a new, empty scene, which isn't made current
int QLN_sceneDestroy(QLN_Scene *scene); // refuses the current scene and the core's own
int QLN_sceneGetNb(int *nbScenes);
int QLN_sceneGet(int nbScenes, QLN_Scene *scenes);

int QLN_sceneGetCurrent(QLN_Scene *scene); // also updates the slot of the current scene
int QLN_sceneSetCurrent(const QLN_Scene *scene);
int QLN_sceneReset(); // makes the core's own scene current

// Makes another scene current for a while: QLN_sceneSwap(&scene, &saved, &swapped), and if `swapped` is set, back by
// QLN_sceneSwap(&saved, null, &swapped). in_scene.h does both
int QLN_sceneSwap(const QLN_Scene *scene, QLN_Scene *saved, int *swapped);

int qln_sceneVerify(const QLN_Scene *scene); // QLN_ERR_SCENE: no such scene

// The contents of a scene's slot; borrowed, and valid until the next scene is created. Null: no such scene
VN_UpdList *qln_sceneGetUpdateList(const QLN_Scene *scene);
VN_RenControl *qln_sceneGetRenCtrl(const QLN_Scene *scene);
QLN_PlayControl *qln_sceneGetPlayCtrl(const QLN_Scene *scene);
VN_Camera *qln_sceneGetCamera(const QLN_Scene *scene);

int qln_sidCameraReallocate(int forCameraCreate); // new slots get a camera

// Copies between a scene's slot and the core's globals. Get: from the globals into the slot; Set: from the slot into
// the globals
void qln_playCtrlGetCurrent(const QLN_Scene *scene);
void qln_playCtrlSetCurrent(const QLN_Scene *scene);
void qln_renCtrlGetCurrent(const QLN_Scene *scene);
void qln_renCtrlSetCurrent(const QLN_Scene *scene);
void qln_playCtrlInit(QLN_PlayControl *control); // start values

// Puts only the frame globals of another scene into the core; the elements stay those of the current scene
int qln_playCtrlSwapIn(const QLN_Scene *scene);
int qln_playCtrlSwapOut(const QLN_Scene *scene);

// --- a scene in a database

// "shot" and "shot.dsc" mean the latest version, "shot.3-0" and "shot.3-0.dsc" that version. A load adds to what the
// scene has; call QLN_sceneClear before to replace it
int QLN_sceneLoad(const int *dbase, const char *name, const QLN_Scene *scene);
int QLN_sceneSave(const int *dbase, const QLN_Scene *scene);

// Saves under another name; the scene in memory keeps its own. VN_ERR_FILE_EXISTS: such a scene exists
int QLN_sceneSaveAs(const int *dbase, const QLN_Scene *scene, const char *name);
// 0: also deletes the files that no other scene uses
int QLN_sceneDelete(const int *dbase, const char *name, int sceneOnly);

// Saves the scene, or one element of it. Without a database an element may go to a path
int qln_saveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file);

// --- Its contents

int QLN_sceneClear(const QLN_Scene *scene); // the handle stays valid

// Removes all animation and deformation. Models keep the shape that they have now as their own geometry
int QLN_sceneFreeze(const QLN_Scene *scene);

// Texts go into buffers of `size` bytes: their length and one more. VN_ERR_ERROR: the buffer is too small, and gets
// an empty text
int QLN_sceneGetPrefixLength(const QLN_Scene *scene, int *length);
int QLN_sceneGetPrefix(const QLN_Scene *scene, int size, char *prefix);
int QLN_sceneSetPrefix(const QLN_Scene *scene, const char *prefix);
int QLN_sceneGetNameLength(const QLN_Scene *scene, int *length);
int QLN_sceneGetName(const QLN_Scene *scene, int size, char *name);
int QLN_sceneSetName(const QLN_Scene *scene, const char *name);

// The elements of one kind. nb: how many handles the caller has room for. QLN_ERR_COUNT: there are more or fewer, and
// as many as fit are filled in. A camera or light and its interest count as one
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

// VN_ERR_ERROR: some pictures are missing; messages have told why
int QLN_sceneRender(const QLN_Scene *scene);

// Texts are borrowed
int QLN_sceneGetAttribute(const QLN_Scene *scene, int track, QLN_AttributeValue *value);

// VN_ERR_WARNING: the value had to be converted to be written
int QLN_sceneSetAttribute(const QLN_Scene *scene, int track, const QLN_AttributeValue *value);
int QLN_seconds2Frame(const QLN_Scene *scene, float seconds, int *frame); // rounded to the nearest frame
int QLN_frame2Seconds(const QLN_Scene *scene, int frame, float *seconds);

// VN_ScalingMethod, which applies to the scene's hierarchies at once
int QLN_sceneGetScalingType(const QLN_Scene *scene, int *method);
int QLN_sceneSetScalingType(const QLN_Scene *scene, int method);

// --- Duplicate pictures and materials

// Lets textures that show the same picture share it in the drawing layer, until one of them changes. Gives the number
// of pictures left, the number of textures that share another one's picture, and the bytes that the pictures need.
// QLN_ERR_PICTURE: a picture can't be read
int QLN_sceneOptimizeTexture2D(const QLN_Scene *scene, int *pictures, int *merged, int *memory);
// Merges equal materials, and gives how many went
int QLN_sceneOptimizeMaterials(const QLN_Scene *scene, int *merged);

// --- Shaders of the external ray tracer that belong to the scene (shader.h). Chapters: VOLUME_SHADERS for the
// atmosphere, of which there is only one, CAMERA_SHADERS for lenses, and OUTPUT_SHADERS for what works on the finished
// picture

int QLN_sceneMRShaderCreate(const QLN_Scene *scene, const int *shaderDb, int chapter, const char *name,
                            QLN_Elem *shader);
int QLN_sceneMRShaderGetNb(const QLN_Scene *scene, int chapter, int *nb);
// QLN_ERR_COUNT: there are more or fewer than `nb`
int QLN_sceneMRShaderGet(const QLN_Scene *scene, int chapter, int nb, QLN_Elem *shaders);
int qln_sceneShaderDestroy(__VN_UDF *shader); // also removes it from the settings of the current scene
