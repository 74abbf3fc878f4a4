#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SplineType : int32_t;
struct VN_Vector;
struct VN_WaveGraph;
struct VN_WaveLink;
struct VN_WaveStatus;
struct __VN_Model;
struct fcurve;
struct link;
struct wave_list_struct;

// Waves run through the geometry of the model that they are attached to, or of its branch. Each has an icon in the
// scene, which places it, and graphs that give its profile and how it fades.

struct VN_WaveGraph {
    int32_t nbPoints;
    int32_t extrapolation; // 0 zero outside, 1 periodic
    float minX;
    float maxX;
    float minY;
    float maxY;
    float *points; // owned pairs (x, y), x rising
};

// vn_waveAllocate appends it to vn_waveStatus; VN_waveDispose
struct wave_list_struct {
    int32_t number;
    char *name;   // owned
    int32_t type; // 0 circular, 1 planar, 2 spherical
    int32_t displacement;
    int32_t frame_start; // = 1
    int32_t frame_end;   // = 100
    float velocity;      // = 10; units a second
    float acceleration;
    float falloff_start; // = 10000
    float falloff_end;   // = 10000
    int32_t periodic;
    VN_WaveGraph amplitude;
    VN_WaveGraph horizProfile; // planar waves
    __VN_Model *model;         // the one attached model, not owned
    int32_t isBranch;          // 0 node, 1 branch
    __VN_Model *icon;          // owned: its transformation and path are the wave's
    wave_list_struct *next;
};

// a cell of the model's list. VN_waveAddMdl; VN_waveDetachMdl, VN_modelUnlinkAllWaves
struct VN_WaveLink {
    wave_list_struct *wave; // not owned
    int32_t kind;           // 0 node, 1 branch
    VN_WaveLink *next;
};

// set up once by VN_initWave
struct VN_WaveStatus {
    int32_t count;           // waves ever made
    wave_list_struct *waves; // owned list
    int32_t initialised;     // start 0
    int32_t renameCounter;
};
extern VN_WaveStatus vn_waveStatus;

void VN_initWave();                                         // acts once
void VN_waveDispose(wave_list_struct **wave);               // with element and icon; clears
wave_list_struct *VN_waveDuplicate(wave_list_struct *wave); // new, in the list
__VN_Model *VN_waveGetIconModel(wave_list_struct *wave);

// previous null: the model; else null
__VN_Model *VN_waveGetNextAttachedModel(wave_list_struct *wave, __VN_Model *previous);

// first link, not a wave; *branch 1: there is a branch wave
VN_WaveLink *VN_modelWave(__VN_Model *model, int *branch);
VN_WaveLink *VN_modelNodeWave(__VN_Model *model); // first link of any kind, null without a node wave
VN_WaveLink *VN_modelBranchWave(__VN_Model *model);
void VN_modelUnlinkAllWaves(__VN_Model *model);

// deforms definition
void VN_waveTransform(VN_WaveLink *waves, __VN_Model *model, int branch, float time, int flag);

// nothing when it has a model; fromFile: icon already in the model's axes
void VN_waveAddMdl(wave_list_struct *wave, __VN_Model *model, int branch, int fromFile);
void VN_waveDetachMdl(wave_list_struct *wave, __VN_Model *model, int update);
void vn_waveFreezeWave(wave_list_struct *wave);
wave_list_struct *vn_waveFindFromSelection();                   // null: none
__VN_Model *vn_waveGetMdl();                                    // picked by the user, null: cancelled
wave_list_struct *vn_waveGetWave();                             // the same
void vn_waveResizeIcon(wave_list_struct *wave, VN_Vector size); // by the wave's type, not plainly per axis

// up: icon's Y, direction: X
void vn_waveComputeVectors(wave_list_struct *wave, VN_Vector *origin, VN_Vector *up, VN_Vector *direction,
                           VN_Vector *scale);
float vn_waveFindGraphValue(const VN_WaveGraph *graph, float x);
void vn_wavePrintWave(FILE *file, wave_list_struct *wave);

// the rest of a record; the caller places the icon
void vn_waveReadWave(FILE *file, wave_list_struct *wave, VN_Vector *scaling, VN_Vector *rotation,
                     VN_Vector *translation);

// the last one read, in the list; null: not opened, or none in it
wave_list_struct *VN_dbwaveAsciiRead(const char *path);
int VN_dbwaveAsciiWrite(const char *path, wave_list_struct *wave);    // 1 written; one wave, not the list
fcurve *VN_getWaveFcurvePointer(wave_list_struct *wave, int fcvType); // null: none
void VN_waveInitDecay(wave_list_struct *wave);                        // default curve in place of the old one
void VN_waveInitSpread(wave_list_struct *wave);
void VN_saveKeyWaveScale(wave_list_struct *wave);
void VN_saveKeyWaveRotate(wave_list_struct *wave);

// on its path; type of a new one
void VN_saveKeyWaveTranslate(wave_list_struct *wave, VN_SplineType type, int link);
void VN_saveKeyWaveETranslate(wave_list_struct *wave);             // explicit
void VN_saveKeySingleWaveFcv(wave_list_struct *wave, int fcvType); // VN_FCV_WAVE_SCALING_X to TRANSLATION_Z
void VN_waveCreateItem();                                          // commands
void VN_waveEditItem();
void VN_waveAttachItem(int branch);
void VN_waveDetachItem();
void VN_waveChangeProfile();
void VN_waveFreeze();
