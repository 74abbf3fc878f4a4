#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/database/chapters.h"
#include "core/system/vector.h"

struct QLN_AttributeValue;
struct QLN_Elem;
struct QLN_PlayControl;
struct QLN_Scene;
struct QLN_SceneTable;
struct VN_Camera;
struct VN_ChapIds;
struct VN_Manipulation;
struct VN_RenControl;
struct VN_UpdList;
struct __VN_UDF;
struct _vn_Chns;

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
    QLN_Scene defaultScene;
    int32_t nbScenes;
    VN_UpdList *updateLists;    // never swapped into the core
    VN_RenControl *renControls; // copied whole: the texts belong to the live copy only
    QLN_PlayControl *playControls;
    _vn_Chns **channelSetups;
    int32_t nbCameras;
    VN_Camera **cameras; // adds a new camera for each slot
    VN_Manipulation *manipSettings;
};

extern int32_t qln_swapInProgress; // 1 while QLN_sceneSwap is inside QLN_sceneSetCurrent

// once, first of all; version may be null
int QLN_InitInternal(const char *resourcePath, int loadDatabases, const char *sdkVersion);
int QLN_sceneInitInternal(const char *sdkVersion); // 114 to 116: versions don't fit
int QLN_sceneCreate(QLN_Scene *scene);             // new and empty, not current
int QLN_sceneSetCurrent(const QLN_Scene *scene);

// back, if swapped: (&saved, null, &swapped)
int QLN_sceneSwap(const QLN_Scene *scene, QLN_Scene *saved, int *swapped);
int QLN_sceneGet(int nbScenes, QLN_Scene *scenes);

// without version: the latest
int QLN_sceneLoad(const int *dbase, const char *name, const QLN_Scene *scene);
int QLN_sceneSave(const int *dbase, const QLN_Scene *scene);
int QLN_sceneClear(const QLN_Scene *scene); // the handle stays good
int QLN_sceneSetName(const QLN_Scene *scene, const char *name);
int QLN_sceneRender(const QLN_Scene *scene);                // 0 says nothing about the pictures
int QLN_sceneGetNbCameras(const QLN_Scene *scene, int *nb); // interests don't count
int QLN_sceneGetCameras(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_sceneGetNbTexture2D(const QLN_Scene *scene, int *nb);
int QLN_sceneGetTexture2D(const QLN_Scene *scene, int nb, QLN_Elem *els);

// texts are borrowed
int QLN_sceneGetAttribute(const QLN_Scene *scene, int track, QLN_AttributeValue *value);

// 3 as above
int QLN_sceneSetAttribute(const QLN_Scene *scene, int track, const QLN_AttributeValue *value);
int QLN_frame2Seconds(const QLN_Scene *scene, int frame, float *seconds);
int QLN_updatelistGet(const QLN_Scene *scene); // sorts anew; leaks the old list: clear it first
int QLN_updatelistEvalScene(const QLN_Scene *scene, float seconds);
int QLN_updatelistClear(const QLN_Scene *scene);
VN_Camera *qln_sceneGetCamera(const QLN_Scene *scene); // borrowed, or null
int qln_sidCameraReallocate(int forCameraCreate);      // new slots get a camera
int qln_sceneShaderDestroy(__VN_UDF *shader);          // out of the render control
void qln_playCtrlGetCurrent(const QLN_Scene *scene);   // the frame globals into the scene's slot
void qln_renCtrlGetCurrent(const QLN_Scene *scene);    // VN_defaultControl into the scene's slot
