#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/anim/key_types.h"

enum VN_GrafType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct light;
struct VN_Camera;
struct VN_Fcvkey;
struct VN_Textlist;
struct VN_Vector;
struct vn_HeldPosition;

// A function curve gives one number of an object for any time. It has values at its keys, interpolates between them and
// extrapolates outside. Times are seconds, angles degrees, while the records that curves drive hold radians.

// VN_FcurveType in fcurve_types.h tells which number a curve drives. The attribute dictionary has the names, relations
// and chapters of the types.

// A curve is an element of its own in ANIMATION. VN_fcurveAllocate makes one, VN_fcurveRemove takes it out of the curve
// editor and frees it, VN_fcurveDispose only frees it.
struct fcurve {
    int32_t type;    // must be the first member, as in VN_HaStaticVal: VN_fcvGetName takes either record
    void *owner;     // link: the animated record
    VN_Fcvkey *keys; // owned, in order of time; allocated in multiples of 8
    int32_t nbKeys;
    float lastTime;                // = -100000; of the last evaluation
    float lastValue;               // of the last evaluation, or the value that is held
    int16_t preExtrap, postExtrap; // (file): VN_Extrapolation
    int16_t flags;                 // (file): only stored
    int16_t interp;                // = VN_INTERP_SPLINE (file); for new keys
    int32_t active;                // = 1; 0: the curve gives its value at time 0
    float rangeStart, rangeEnd;    // times are clamped to this range, unless both are equal
    int32_t shown;                 // = 1; written together with `active`; 0: not drawn and unselected
    char name[34];                 // display name
    int32_t segment;               // key at which the next search begins; any value is allowed
    fcurve *aux;                   // owned snapshot
    float minValue, maxValue;      // extended by new keys; VN_fcvMinMaxValue makes them exact
    int32_t held;                  // 1: reading gives lastValue while the time is lastTime; 2: always
    int32_t changed;               // 1 while the curve is counted in VN_fcurveDirty or VN_cusFcurveDirty

    // The user's keys, which simulated keys have replaced
    VN_Fcvkey *displaced; // owned (file)
    int32_t nbDisplaced;

    // Of a path curve: where evaluations put the item while a history::HandValues::Override lives; else null
    const vn_HeldPosition *heldPosition; // link
};

// Keys are stored in the array of their curve, so their addresses change when a key is added or removed. VN_fkeyCreate,
// VN_fkeyFrameCreate and VN_fkeyCopy make a key outside of curves; adding it to a curve frees it.
struct VN_Fcvkey {
    float time;
    float value;
    float rightSlope, leftSlope; // value per second; for raw keys velocity and acceleration
    int16_t slopeFlags;          // (file): VN_SlopeFlag marks
    int16_t interp;              // (file): VN_Interpolation; not set by VN_fkeyInitialize, so start with 0
    fcurve *owner;               // link: null outside of curves
    int16_t tag;                 // 1 selected in the editor
    int16_t keyType;             // (file): VN_KeyType
    int16_t pathPoint;           // = -1 (file code 8, SPLINE_INDEX); the point of the path it is linked to
    int16_t spare;               // = -1 (file code 9); number of its structure key
};

// Calls visit(key) for each key of a curve, and for those that simulated keys have displaced: they come back when the
// simulation is cleared, so what changes the others has to change them too
template <class Visit>
void vn_eachKey(fcurve *fcv, Visit visit)
{
    for (int i = 0; i < fcv->nbKeys; ++i)
        visit(fcv->keys[i]);
    for (int i = 0; i < fcv->nbDisplaced; ++i)
        visit(fcv->displaced[i]);
}

inline int vn_fkeyType(const VN_Fcvkey &key)
{
    return key.keyType & VN_KEY_TYPE;
}

// Changes the type and keeps the marks
inline void vn_fkeySetType(VN_Fcvkey &key, int type)
{
    key.keyType = int16_t((key.keyType & ~VN_KEY_TYPE) | (type & VN_KEY_TYPE));
}

// A simulation sets a key in each frame. The right slope holds the speed of the body, the left one its acceleration; at
// the first key, the left one is the slope of the animation before it
inline bool vn_fkeyIsSimulated(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_RAW && key.slopeFlags & VN_SLOPE_SIDES_DIFFER;
}

// Numbers of changed curves: of VN_FCV_CUSTOM_VALUE in the second, of all other types in the first. They are counted
// while VN_cusValNumCallback is above 0, and reset after effects were informed
extern int32_t VN_fcurveDirty, VN_cusFcurveDirty;
extern int32_t VN_keyTypePropagMode; // 1: new keys get VN_KEY_PROPAGATED

// ---- Curves, and keys outside of curves

fcurve *VN_fcurveAllocate(int type, void *owner);
void VN_fcurveInitialize(fcurve *fcv); // sets all but the type; doesn't free keys
void VN_fcurveDispose(fcurve **fcv);   // sets *fcv to null
void VN_fcurveRemove(fcurve **fcv);    // also removes it from the curve editor; sets *fcv to null
void vn_fcurveSetChanged(fcurve *fcv); // counts it once, and marks its file as changed

// `slope` is used for both sides. Mind the order: slope FLAGS come before interp
VN_Fcvkey *VN_fkeyCreate(float time, float value, float slope, int slopeFlags, int interp);
VN_Fcvkey *VN_fkeyFrameCreate(int frame, float value, float slope, int slopeFlags, int interp);

// The same with automatic slopes, which follow from the neighbouring keys
inline VN_Fcvkey *vn_newKey(float time, float value, int interp)
{
    return VN_fkeyCreate(time, value, /*slope=*/0, /*slopeFlags=*/0, interp);
}
inline VN_Fcvkey *vn_newFrameKey(int frame, float value, int interp)
{
    return VN_fkeyFrameCreate(frame, value, /*slope=*/0, /*slopeFlags=*/0, interp);
}
VN_Fcvkey *VN_fkeyCopy(const VN_Fcvkey *key); // the copy is outside of curves
void VN_fkeyInitialize(VN_Fcvkey *key);
void vn_fkeySetVectorFrame(VN_Fcvkey *key, const VN_Vector *v); // x frame, y value; doesn't sort the curve
void fkeySetVector(VN_Fcvkey *key, const VN_Vector *v);         // x seconds, y value; doesn't sort the curve
int VN_fkeyFrame(const VN_Fcvkey *key);                         // rounded; 0 for null

float VN_frameToSec(int frame);
int VN_secToFrame(float seconds); // rounded, halves away from 0
float VN_secAsFrame(float seconds); // not rounded

// ---- Types, from the attribute dictionary

int VN_fcvGetTypeFromName(const char *name); // -1: unknown name
const char *VN_fcvGetNameFromType(int type);
const char *VN_fcvGetName(const void *fcv); // an fcurve or VN_HaStaticVal: both begin with the type
int VN_fcvGetRelGrpFromType(int type);
int VN_fcvGetChapidFromType(int type);
// Gives the relation of a type of curves, and which of its curves this is: rule and component count from 1
void VN_fcvGetRelInfo(int type, int *relid, int *rule, int *component);
int VN_relGetFcvType(int relid); // the first type of a relation; relation ids and attribute ids are the same
int VN_fcvCheckTypeRange(const fcurve *fcv, int first, int last); // 1: its type is in this range

// The relation from an element of the chapter to its animation file, VN_REL_MOD_ANIMATION to VN_REL_SHP_ANIMATION; -1:
// none. Relations to curves have lower numbers
int VN_relGetAnimFRelFromChapter(int chapter);

// ---- Values

// How a curve is read: with its active range, as evaluations do, or for any time, as editors do
enum : int { VN_READ_ANY_TIME, VN_READ_ACTIVE_RANGE };
float VN_fcurveValue(fcurve *fcv, float time, int activeRange);
float vn_fcurveFloatValue(fcurve *fcv, float time, int activeRange); // for any type

// Steps from key to key. As a number it is rounded, as a switch it is 1 above 0
enum : int { VN_AS_NUMBER, VN_AS_SWITCH };
int VN_fcurveIntegerValue(fcurve *fcv, float time, int activeRange, int boolean);

float VN_fcurveFrameValue(fcurve *fcv, int frame); // without the active range
void VN_fcvMinMaxValue(fcurve *fcv);               // updates the curve's minValue and maxValue

// Finds the frame of the next key that isn't raw; 0: none
int VN_fcurveNextKey(const fcurve *fcv, int frame, int *next);
int VN_fcurvePreviousKey(const fcurve *fcv, int frame, int *previous);
void vn_fcurveActiveRangeSet(fcurve *fcv, float start, float end, int on); // for a VN_FCV_ACTIVATION_CURVE

// ---- Adding and finding keys

int VN_fcurveAddKey(fcurve *fcv, VN_Fcvkey *key); // its index from 0, -1: refused; frees `key` in any case

// Like VN_fcurveAddKey. A key on the same frame is replaced; ask: the user is asked before a locked key is replaced;
// setTime 0: the time of the replaced key stays. start: the key from which to search for a key on that frame
int VN_fcurveAddKeyAfter(fcurve *fcv, VN_Fcvkey *key, int start = 0, int ask = 0, int setTime = 1);

// Writes `key` to an index from 0, which must exist, and frees it. replaceKeyframe: the new key gets VN_KEY_LOCKED
void VN_fcurveInitKey(fcurve *fcv, VN_Fcvkey *key, int slot, int replaceKeyframe, int setTime);
bool vn_fcurveSetKeys(fcurve *fcv, const VN_Fcvkey *keys, int count); // copies the keys; false: no memory
bool vn_fcurveAddDisplaced(fcurve *fcv, const VN_Fcvkey *keys, int count); // appends copies; false: no memory

VN_Fcvkey *VN_fcurveKey(fcurve *fcv, int number); // counts FROM 1; not a copy; null and a message: no key
VN_Fcvkey *vn_fcurveLastKey(fcurve *fcv);         // not a copy; null: no keys
VN_Fcvkey *VN_fcvGetKeyFrame(fcurve *fcv, float time); // not a copy; null: no key on that frame

// Another frame rate or "Timing" leaves keys between the frames. Moves the key that is shown at this frame exactly
// there, so that a new key replaces it
void vn_fcurveSnapKey(fcurve *fcv, int frame);

// Returns an index from 0. If there is NO key on that frame, it is that of the last EARLIER key; -1: none
int VN_fcurveFindKey(fcurve *fcv, int start, float time);
int VN_fcvKeyTimeGreaterThan(fcurve *fcv, int start, float time); // index from 0; nbKeys: none

void VN_fkeySetTime(VN_Fcvkey *key, float time);   // in a curve the key MOVES: its pointer becomes invalid
void VN_fkeySetValue(VN_Fcvkey *key, float value); // also computes the slopes of the whole curve

// To be called after times of keys were written: sorts the keys and computes their slopes. Pointers to keys become
// invalid
void VN_fcurveSortKeys(fcurve *fcv);
int VN_fcnManageSlope(fcurve *fcv, int index);    // computes the slopes of one key; index from 0
void VN_fcurveDefaultSlope(fcurve *fcv);          // computes all slopes but those that the user has set
void VN_fcurveSetInterp(fcurve *fcv, int interp); // for all keys

// ---- Removing keys. They return null if the curve has no keys

enum : int { VN_ALL_KEYS, VN_STRUCTURE_KEYS }; // values of `structOnly`, here and below

fcurve *VN_fcurveRemoveKeyIndex(fcurve *fcv, int number);                          // counts FROM 1
fcurve *vn_fcurveRemoveKeyRange(fcurve *fcv, int first, int last, int structOnly); // FROM 1, including `last`
void VN_fcurveRemoveAllKeys(fcurve *fcv);                                          // with displaced ones
fcurve *vn_fcurveRemoveKeyBetween(fcurve *fcv, float low, float high); // by VALUES: low <= v < high

// By times, without `from` and `to` themselves; start: index of the first key to check, from 0
fcurve *VN_fcurveRemoveKeyBetweenTimes(fcurve *fcv, int start, float from, float to, int structOnly);
fcurve *vn_fcurveRemoveKeyRound(fcurve *fcv, float tolerance); // within so many seconds of the current frame
int VN_fcurveCheckForRawKeys(const fcurve *fcv);
void VN_fcurveRemoveRawKeys(fcurve *fcv); // slopes aren't computed again

// ---- Whole curves

void VN_fcurveTransfer(const fcurve *from, fcurve *to); // COPIES the curve, with type and owner
void VN_fcvSnapshot(fcurve *fcv);                       // copies the curve to its `aux`
void VN_fcvSwapWithAux(fcurve *fcv);
void VN_fcvFreeze(fcurve *fcv);                    // frees `aux`
int VN_fcvEqual(const fcurve *a, const fcurve *b); // compares times, values and slopes
void VN_fcvConvertAngleUnitToDegree(fcurve *fcv);  // only for types that are angles
float vn_fcurveDuration(const fcurve *fcv);        // in seconds, including the first and last frame
int fcurveFrameRange(const fcurve *fcv);           // the same in frames
void printKeys(const fcurve *fcv);                 // prints to standard output

// Changing times. Returns 1 if a key has moved
int VN_fcvMoveKeyTime(fcurve *fcv, float from, float to, float offset, int structOnly);
int vn_fcvScaleKeyTime(fcurve *fcv, float from, float origin, float to, float scale, int structOnly);
int vn_fcvSetKeysOnFrames(fcurve *fcv, float from, float to); // 1: it has keys; some may now share a frame

// Every `step` frames it makes room for `count` frames, or removes as many if `insert` is 0
int vn_fcvFrameStretch(fcurve *fcv, int start, int end, int count, int step, int insert);

// Inserts if start and end are equal, else replaces
int VN_fcvSimplePasteInsert(const fcurve *from, fcurve *to, float start, float end);

// Change the times of all keys but locked ones. As a VN_FcurveOper they return null if there are no keys
fcurve *VN_fcurveOffset(fcurve *fcv, float offset);
fcurve *vn_fcurveScale(fcurve *fcv, float factor);
fcurve *fcurveSpread(fcurve *fcv, float amount); // moves the last key by `amount`, others in proportion
void VN_fcurveScaleOrigin(fcurve *fcv, float factor, float origin);

// Scales the range about the origin. A negative scale turns it round. Keys outside keep their distance from the range
void vn_fcurveOffsetAndScale(fcurve *fcv, float start, float origin, float end, float offset, float scale);
float vn_timeOffsetAndScale(float time, float start, float origin, float end, float offset, float scale);

// Changing values
fcurve *vn_fcurveValScale(fcurve *fcv, float factor, float origin);
void vn_fcurveIncValueAbove(fcurve *fcv, float threshold, float amount);

// If `key` belongs to another curve, all values change
void fcurveIncValueAfter(fcurve *fcv, const VN_Fcvkey *key, float amount);

// ---- Tags of keys

int vn_fcvCheckTagIndex(const fcurve *fcv, int *first, int *last); // from 0; only one tagged key: *last is -1
int vn_fcvCheckStructKey(const fcurve *fcv, float from,
                         float to); // 1: a key in this range has VN_KEY_STRUCTURE
// state 1: marks the keys as VN_KEY_STRUCTURE, 0: removes all their marks. Returns 1 if there are keys in the range
int vn_fcvSetStructKeyState(fcurve *fcv, float from, float to, int state);

// Sets the VN_KeyType of all keys or, with atTime, of those on a frame. Removes their marks
void vn_fcurveSetKeyType(fcurve *fcv, int keyType, bool atTime = false, float time = 0);

// ---- Copy buffers, text forms and fitting

// These return the number of keys.
int vn_copyFkeyToBuffer(fcurve *fcv, int taggedOnly);
int vn_pasteFkeyToBuffer(fcurve *fcv, float time); // pastes FROM the buffer, despite its name
int vn_copyModelKeyToBuffer(__VN_Model *model, float time, int cut);
int vn_copyCameraKeyToBuffer(VN_Camera *camera, float time, int cut);
int vn_copyLightKeyToBuffer(light *lit, float time, int cut);
int vn_pasteModelKeyFromBuffer(__VN_Model *model, float time);
int vn_pasteCameraKeyFromBuffer(VN_Camera *camera, float time);
int vn_pasteLightKeyFromBuffer(light *lit, float time);

// atTime 0: for all keys
void vn_setModelAnimFcurveKeyType(__VN_Model *model, int keyType, int atTime, float time);
void vn_setCameraAnimFcurveKeyType(VN_Camera *camera, int keyType, int atTime, float time);
void vn_setLightAnimFcurveKeyType(light *lit, int keyType, int atTime, float time);

// Text forms of a curve; system/tokens.h tells how words are read. Functions that read replace the curve in *slot by a
// new one.
int vn_fcurveAsciiRead(FILE *file, fcurve **slot, void *owner); // starts at "CURVE_TYPE"; 0: end of the file
int vn_fcvkeyAsciiRead(FILE *file, VN_Fcvkey *key); // from the current word on; key null: skips it; 0: end
int vn_rawfcurveAsciiRead(FILE *file, fcurve **slot, void *owner); // reads a list of keys; 0: no memory
int vn_rawfcurveWriteKeys(FILE *file, fcurve *curve);              // always returns 1; null: writes nothing

// To be called after a rename, for (VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS) or (VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS)
void VN_updateWeightFcvNames(__VN_Elem *elem, int group, int relId);
void vn_convertToRawFcurve(fcurve *fcv);                // one key for each frame
void vn_cleanEFcurveKeys(fcurve *fcv, float tolerance); // removes keys that the curve doesn't need

// Fits a curve to the keys, and keeps the former ones in `aux`. LINES connects the same keys by straight lines; BEZIER
// uses as few keys as the tolerance allows, which is a SQUARED distance in seconds and units. Returns 1 if done
enum VN_FcurveFit : int32_t { VN_FIT_LINES, VN_FIT_BEZIER };
int vn_fitSplineToFcurve(fcurve *fcv, int mode, double tolerance);

// Removes the curve from the curve editor and frees its snapshot; null is ignored
void vn_fcvScnglDelete(fcurve *fcv);

// The table of f-curve types, VN_ATD.fcvIndex. Operations on whole elements only work on types that are switched on
// here
enum { VN_NO_TYPES, VN_ALL_TYPES };
void VN_fcvTableSet(int flag);                        // switches all types
void VN_setFcvTableEntriesFromChap(int chapter);      // switches on the types of the chapter, all others off
void vn_setFcvTableFromMenu(int command, int choice); // ADDS types of a menu entry: call VN_fcvTableSet first

// Returns the element on which a menu command acts, or null
__VN_Elem *vn_getDicInfoFromGrafnode(__VN_GrafNode *node, int command, int choice, int *chapter, int *index);

// Whether nodes of this kind have the type in their fixed list (for models 14 types, without shapes and clusters)
int VN_isValidFcv(VN_GrafType kind, int fcvType);

// APPENDS the curves that a node can have, with the type as value of each entry. data: the model, else unused. Refuses
// CAMERA_INTEREST
void VN_fcvBuildList(VN_GrafType kind, void *data, VN_Textlist *list);

// Tells which cluster, shape or key an entry is for; null and -1: none. Entries for shapes get the name "no". `name`
// and `index` may be null
void VN_fcvAccessListInfo(VN_Textlist *list, int entry, const char **name, int *index);

// Writes the name of a curve to a buffer of 80 bytes. `width` only shortens the prefix, which may be null
char *VN_itemFcvName(int fcvType, const char *prefix, int index, int width, char *buffer);
