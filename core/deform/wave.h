#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SplineType : int32_t;
struct __VN_Model;
struct fcurve;
struct VN_Vector;

// A wave sends a ripple through the geometry of a model or of its branch. The position of a point says when the ripple
// gets there, and a graph says how far the point moves then.
//
// The icon, a model of its own, places the wave. Its Y axis points up, its X axis in the direction of the wave; its
// scaling makes the ripple higher (y), longer (x) and, in planar waves, wider (z). While the wave is attached to a
// model, the icon is placed in the model's axes. Two f-curves of the wave's element control the height of the ripple
// over time, VN_FCV_WAVE_DECAY, and how much it is compressed, VN_FCV_WAVE_SPREAD. Without both curves the wave has no
// effect.
//
//     wave_list_struct *wave = vn_waveAllocate();
//     wave->amplitude = ...                          // or vn_waveAmpCreate, from a drawn spline
//     vn_waveInitHorizProf(wave);
//     vn_waveCreateIconMdl(wave);
//     VN_waveInitDecay(wave), VN_waveInitSpread(wave);
//     VN_waveAddMdl(wave, model, 0, 0);

// The wave runs outwards from the icon's Y axis, along its X axis, or outwards from its centre
enum VN_WaveType : int32_t { VN_WAVE_CIRCULAR, VN_WAVE_PLANAR, VN_WAVE_SPHERICAL };

// The direction in which points move: up, in the direction of the wave, or along the surface normal. In spherical
// waves, the first two are the same. Curves have no surface, so MOVES_OUT doesn't move them
enum VN_WaveDisplacement : int32_t { VN_WAVE_MOVES_UP, VN_WAVE_MOVES_ON, VN_WAVE_MOVES_OUT };

enum VN_WaveExtrapolation : int32_t { VN_WAVEGRAPH_ENDS, VN_WAVEGRAPH_REPEATS };

struct VN_WaveGraph {
    int32_t nbPoints;      // below 2: the graph is 0 everywhere
    int32_t extrapolation; // VN_WaveExtrapolation
    float minX;
    float maxX;
    float minY;
    float maxY;
    float *points; // owned; pairs (x, y), x rising
};

// What users set for a wave. Copies and undo treat it as a whole
struct VN_WaveSettings {
    int32_t displacement; // VN_WaveDisplacement
    int32_t frame_start;  // initially 1; outside of its frames, the wave doesn't move points
    int32_t frame_end;    // initially 100
    float velocity;       // in units per second, initially 10
    float acceleration;
    float falloff_start; // the ripple fades between these distances along Y; initially 10000
    float falloff_end;   // initially 10000
    int32_t periodic;    // 1: starts again after the last frame
    bool operator==(const VN_WaveSettings &) const = default;
};

// vn_waveAllocate creates a wave and adds it to vn_waveStatus; VN_waveDispose frees it
struct wave_list_struct : VN_WaveSettings {
    int32_t number;
    char *name;   // owned; initially "wave" and its number
    int32_t type; // VN_WaveType
    VN_WaveGraph amplitude;
    VN_WaveGraph horizProfile; // planar waves: height by the distance to the side
    __VN_Model *model;         // not owned; the attached model, or null
    int32_t isBranch;          // 1: deforms the whole branch
    __VN_Model *icon;          // owned; its transform and path are those of the wave
    int32_t isKept;            // 1: the undo history needs it, so it isn't freed when it leaves the scene
    wave_list_struct *next;
};

enum VN_WaveKind : int32_t { VN_WAVE_FOR_MODEL, VN_WAVE_FOR_BRANCH };

// An entry in a model's list of waves. VN_waveAddMdl adds it; VN_waveDetachMdl and VN_modelUnlinkAllWaves remove it
struct VN_WaveLink {
    wave_list_struct *wave; // not owned
    int32_t kind;           // VN_WaveKind: what the wave deforms
    VN_WaveLink *next;
};

// Initialised by VN_initWave
struct VN_WaveStatus {
    int32_t count;           // number of waves created so far
    wave_list_struct *waves; // owned list
    int32_t initialised;     // 0 until VN_initWave
    int32_t renameCounter;
};
extern VN_WaveStatus vn_waveStatus;

// ---- Creating and deleting waves

void VN_initWave();                             // only the first call has an effect
wave_list_struct *vn_waveAllocate();            // adds it to the list and the scene; null: out of memory
void VN_waveDispose(wave_list_struct **wave);   // also frees element and icon; sets *wave to null
void vn_waveEnterScene(wave_list_struct *wave); // puts a wave with isKept back into its place in the scene

// A new wave in the list with the same settings and amplitude graph, but with a name, an icon and default curves of its
// own. It isn't attached to a model
wave_list_struct *VN_waveDuplicate(wave_list_struct *wave);
wave_list_struct *VN_getWaveByName(const char *name); // the first with this name, or null

// ---- Graphs

// Makes the graph from a drawn spline, along which x must only rise or only fall. Returns the number of points; 0: the
// spline isn't suitable, and the graph is unchanged
int vn_waveAmpCreate(VN_WaveGraph *graph, __VN_Model *spline);
void vn_waveInitHorizProf(wave_list_struct *wave); // sets the default profile; for planar waves only
float vn_waveFindGraphValue(const VN_WaveGraph *graph, float x);
// Scales x to run from first to last frame
void waveResizeFunctionCurve(wave_list_struct *wave, VN_WaveGraph *graph);
void wavePrintGraph(FILE *file, const VN_WaveGraph *graph); // writes a block of data

// ---- The icon

__VN_Model *vn_waveCreateIconMdl(wave_list_struct *wave); // the wave owns it; null: out of memory
__VN_Model *VN_waveGetIconModel(wave_list_struct *wave);
wave_list_struct *waveFindFromIcon(const __VN_Model *icon);     // null: it is no icon of a wave
void vn_waveResizeIcon(wave_list_struct *wave, VN_Vector size); // its type decides how axes are scaled
void vn_waveFitIcon(wave_list_struct *wave);                    // fits a new icon to the amplitude graph

// up: Y axis of the icon, direction: its X axis
void vn_waveComputeVectors(wave_list_struct *wave, VN_Vector *origin, VN_Vector *up, VN_Vector *direction,
                           VN_Vector *scale);

// ---- The attached model

// Does nothing if the wave has a model already. fromFile 1: the icon is already placed in the model's axes
void VN_waveAddMdl(wave_list_struct *wave, __VN_Model *model, int branch, int fromFile);
// As with fromFile 1; does nothing unless both exist
void VN_waveAttachByName(const char *wave, const char *model, int branch);
void VN_waveDetachMdl(wave_list_struct *wave, __VN_Model *model, int update = 1);
void vn_waveTouch(const wave_list_struct *wave); // after a change of the wave: deforms its models again
void vn_waveFreezeWave(wave_list_struct *wave);  // applies its present effect to the shape, and detaches it

// previous null: returns the attached model, else null
__VN_Model *VN_waveGetNextAttachedModel(wave_list_struct *wave, __VN_Model *previous);

// Returns the first link in the model's list, not a wave. *branch is set to 1 if there is a branch wave
VN_WaveLink *VN_modelWave(__VN_Model *model, int *branch);
VN_WaveLink *VN_modelNodeWave(__VN_Model *model); // the first link, or null if there is no node wave
VN_WaveLink *VN_modelBranchWave(__VN_Model *model);
void VN_modelUnlinkAllWaves(__VN_Model *model);

// Deforms the model's definition by the waves of this kind in the list, which may belong to a parent. time in seconds
void VN_waveTransform(VN_WaveLink *waves, __VN_Model *model, int branch, float time, int unused = 0);

// ---- Files: text with a record for each wave

void vn_wavePrintWave(FILE *file, wave_list_struct *wave);

// Reads the rest of a record. The caller places the icon
void vn_waveReadWave(FILE *file, wave_list_struct *wave, VN_Vector *scaling, VN_Vector *rotation,
                     VN_Vector *translation);

// Adds the waves in a file to the list. Returns the last one; null: the file can't be opened or has none
wave_list_struct *VN_dbwaveAsciiRead(const char *path);
int VN_dbwaveAsciiWrite(const char *path, wave_list_struct *wave); // writes only this wave; 1: done

// Read and write all waves, in the file `base` + ".wav"
wave_list_struct *VN_owaveBinaryRead(const char *base);
int owaveBinaryWrite(const char *base);

// ---- Animation

fcurve *VN_getWaveFcurvePointer(wave_list_struct *wave, int fcvType); // null: no such curve
void VN_waveInitDecay(wave_list_struct *wave);                        // replaces the curve by the default one
void VN_waveInitSpread(wave_list_struct *wave);
void saveKeyWaveAll(wave_list_struct *wave); // sets keys for scaling, rotation and the place on the path
void VN_saveKeyWaveScale(wave_list_struct *wave);
void VN_saveKeyWaveRotate(wave_list_struct *wave);

// Sets a key on the wave's path. type: that of a new path; link 1: makes a path key
void VN_saveKeyWaveTranslate(wave_list_struct *wave, VN_SplineType type, int link);
void VN_saveKeyWaveETranslate(wave_list_struct *wave);             // sets keys on the translation curves
void VN_saveKeySingleWaveFcv(wave_list_struct *wave, int fcvType); // VN_FCV_WAVE_SCALING_X to TRANSLATION_Z

void vn_waveSlowDown(wave_list_struct *wave, float factor);       // it takes `factor` times as long
void vn_waveFollowRate(wave_list_struct *wave, float formerRate); // keeps its seconds at VN_frameRate
