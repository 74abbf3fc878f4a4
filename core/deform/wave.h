#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SplineType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Vector;

// A wave sends a ripple through the geometry of the model that it is attached to, or of its branch. Where a point
// lies says when the ripple gets there, and a graph how far it moves then.
//
// The icon, a model of its own, places the wave. Its Y axis is the way up and its X axis the way on; its scaling makes
// the ripple higher (y), longer (x) and, when planar, wider (z). While the wave has a model the icon is told in that
// model's axes. Two f-curves of the wave's element say how high the ripple still is, VN_FCV_WAVE_DECAY, and how much
// its shape is drawn together, VN_FCV_WAVE_SPREAD. Without both it does nothing.
//
//     wave_list_struct *wave = vn_waveAllocate();
//     wave->amplitude = ...                          // or vn_waveAmpCreate, from a drawn spline
//     vn_waveInitHorizProf(wave);
//     vn_waveCreateIconMdl(wave);
//     VN_waveInitDecay(wave), VN_waveInitSpread(wave);
//     VN_waveAddMdl(wave, model, 0, 0);

// Outwards from the icon's Y axis, along its X axis, outwards from its centre
enum VN_WaveType : int32_t { VN_WAVE_CIRCULAR, VN_WAVE_PLANAR, VN_WAVE_SPHERICAL };

// Which way points move: up, the way the wave runs, or out of the surface. In spherical waves the first two are one.
// Curves have no surface and stay
enum VN_WaveDisplacement : int32_t { VN_WAVE_MOVES_UP, VN_WAVE_MOVES_ON, VN_WAVE_MOVES_OUT };

enum VN_WaveExtrapolation : int32_t { VN_WAVEGRAPH_ENDS, VN_WAVEGRAPH_REPEATS };

struct VN_WaveGraph {
    int32_t nbPoints;      // below 2: 0 everywhere
    int32_t extrapolation; // VN_WaveExtrapolation
    float minX;
    float maxX;
    float minY;
    float maxY;
    float *points; // owned pairs (x, y), x rising
};

// vn_waveAllocate appends it to vn_waveStatus; VN_waveDispose
struct wave_list_struct {
    int32_t number;
    char *name;           // owned; "wave" and its number
    int32_t type;         // VN_WaveType
    int32_t displacement; // VN_WaveDisplacement
    int32_t frame_start;  // = 1; before it and after the end points stay
    int32_t frame_end;    // = 100
    float velocity;       // = 10; units a second
    float acceleration;
    float falloff_start; // = 10000; distances along Y between which the ripple fades
    float falloff_end;   // = 10000
    int32_t periodic;    // 1: after the end it starts again
    VN_WaveGraph amplitude;
    VN_WaveGraph horizProfile; // planar waves: by the distance to the side
    __VN_Model *model;         // the one attached model, not owned
    int32_t isBranch;          // 0 node, 1 branch
    __VN_Model *icon;          // owned: its transformation and path are the wave's
    int32_t isKept;            // the undo history has it: it leaves the scene, but isn't freed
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

// ---- Waves come and go

void VN_initWave();                             // acts once
wave_list_struct *vn_waveAllocate();            // new, in the list and the scene; null without memory
void VN_waveDispose(wave_list_struct **wave);   // with element and icon; clears
void vn_waveEnterScene(wave_list_struct *wave); // one that was kept, in its former place

// new, in the list; name, model and keys are its own
wave_list_struct *VN_waveDuplicate(wave_list_struct *wave);
wave_list_struct *VN_getWaveByName(const char *name); // the first one, or null

// ---- Its shape

// From a drawn spline that runs on in x, either way. The number of points; 0: no such spline, the graph stays
int vn_waveAmpCreate(VN_WaveGraph *graph, __VN_Model *spline);
void vn_waveInitHorizProf(wave_list_struct *wave); // the default one; only of planar waves
float vn_waveFindGraphValue(const VN_WaveGraph *graph, float x);
void waveResizeFunctionCurve(wave_list_struct *wave,
                             VN_WaveGraph *graph);          // x from the first frame to the last
void wavePrintGraph(FILE *file, const VN_WaveGraph *graph); // as a block of data

// ---- The icon

__VN_Model *vn_waveCreateIconMdl(wave_list_struct *wave); // new, the wave's; null without memory
__VN_Model *VN_waveGetIconModel(wave_list_struct *wave);
wave_list_struct *waveFindFromIcon(const __VN_Model *icon);     // or null
void vn_waveResizeIcon(wave_list_struct *wave, VN_Vector size); // by the wave's type, not plainly per axis
void vn_waveFitIcon(wave_list_struct *wave);                    // a new icon to the size of the amplitude

// up: icon's Y, direction: X
void vn_waveComputeVectors(wave_list_struct *wave, VN_Vector *origin, VN_Vector *up, VN_Vector *direction,
                           VN_Vector *scale);

// ---- The model

// nothing when it has a model; fromFile: icon already in the model's axes
void VN_waveAddMdl(wave_list_struct *wave, __VN_Model *model, int branch, int fromFile);
void VN_waveAttachByName(const char *wave, const char *model,
                         int branch); // fromFile; nothing unless both exist
void VN_waveDetachMdl(wave_list_struct *wave, __VN_Model *model, int update);
void vn_waveTouch(const wave_list_struct *wave); // it was changed: what it deforms goes through it again
void vn_waveFreezeWave(wave_list_struct *wave); // what it does now stays in the model, without it

// previous null: the model; else null
__VN_Model *VN_waveGetNextAttachedModel(wave_list_struct *wave, __VN_Model *previous);

// first link, not a wave; *branch 1: there is a branch wave
VN_WaveLink *VN_modelWave(__VN_Model *model, int *branch);
VN_WaveLink *VN_modelNodeWave(__VN_Model *model); // first link of any kind, null without a node wave
VN_WaveLink *VN_modelBranchWave(__VN_Model *model);
void VN_modelUnlinkAllWaves(__VN_Model *model);

// deforms definition by the waves of that kind in the list, which may be that of a father; seconds
void VN_waveTransform(VN_WaveLink *waves, __VN_Model *model, int branch, float time, int unused);

// ---- Files: text, a record for each wave

void vn_wavePrintWave(FILE *file, wave_list_struct *wave);

// the rest of a record; the caller places the icon
void vn_waveReadWave(FILE *file, wave_list_struct *wave, VN_Vector *scaling, VN_Vector *rotation,
                     VN_Vector *translation);

// the last one read, in the list; null: not opened, or none in it
wave_list_struct *VN_dbwaveAsciiRead(const char *path);
int VN_dbwaveAsciiWrite(const char *path, wave_list_struct *wave); // 1 written; one wave, not the list

// all waves, in the file of that name and ".wav"
wave_list_struct *VN_owaveBinaryRead(const char *base);
int owaveBinaryWrite(const char *base);

// ---- Animation

fcurve *VN_getWaveFcurvePointer(wave_list_struct *wave, int fcvType); // null: none
void VN_waveInitDecay(wave_list_struct *wave);                        // default curve in place of the old one
void VN_waveInitSpread(wave_list_struct *wave);
void saveKeyWaveAll(wave_list_struct *wave); // scaling, rotation, and its place on the path
void VN_saveKeyWaveScale(wave_list_struct *wave);
void VN_saveKeyWaveRotate(wave_list_struct *wave);

// on its path; type of a new one
void VN_saveKeyWaveTranslate(wave_list_struct *wave, VN_SplineType type, int link);
void VN_saveKeyWaveETranslate(wave_list_struct *wave);             // explicit
void VN_saveKeySingleWaveFcv(wave_list_struct *wave, int fcvType); // VN_FCV_WAVE_SCALING_X to TRANSLATION_Z
