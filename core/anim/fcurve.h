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

// A function curve gives one number of one object for any time: the value at its keys, something between
// them in the interval, and an extrapolation outside. Times are seconds, angles degrees (the records that
// the curves drive hold radians).

// VN_FcurveType in fcurve_types.h says which number it is; names, relations and chapters of the types stand in the
// attribute dictionary.

// A curve is an element of its own in ANIMATION. VN_fcurveAllocate; VN_fcurveRemove takes it out of the
// editors' lists and frees it, VN_fcurveDispose only frees.
struct fcurve {
    int32_t type;    // first field, as in VN_HaStaticVal: VN_fcvGetName takes either
    void *owner;     // link: the animated record
    VN_Fcvkey *keys; // owned, ascending in time; room for the next multiple of 8
    int32_t nbKeys;
    float lastTime;                // = -100000; of the last evaluation
    float lastValue;               // of the last evaluation, or the value held
    int16_t preExtrap, postExtrap; // (file): VN_Extrapolation
    int16_t flags;                 // (file): only kept
    int16_t interp;                // = VN_INTERP_SPLINE (file); of new keys
    int32_t active;                // = 1; 0 reads the curve at time 0
    float rangeStart, rangeEnd;    // times are read inside this range; none while both are equal
    int32_t shown;                 // = 1; written together with active; 0 = not drawn and unselected
    char name[34];                 // display name
    int32_t segment;               // key at which the next search begins; any value will do
    fcurve *aux;                   // owned snapshot
    float minValue, maxValue;      // widen with new keys; VN_fcvMinMaxValue makes them exact
    int32_t held;                  // readers take lastValue while the time stays lastTime
    int32_t changed;               // 1 while it is counted in VN_fcurveDirty or VN_cusFcurveDirty

    // The user's keys in whose place simulated ones stand
    VN_Fcvkey *displaced; // owned (file)
    int32_t nbDisplaced;
};

// A key lies by value in its curve: its address is good until a key enters or leaves. A free one comes from
// VN_fkeyCreate, VN_fkeyFrameCreate or VN_fkeyCopy; entering it into a curve frees it.
struct VN_Fcvkey {
    float time;
    float value;
    float rightSlope, leftSlope; // value per second; in raw keys velocity and acceleration
    int16_t slopeFlags;          // (file): VN_SlopeFlag marks
    int16_t interp;              // (file): VN_Interpolation; VN_fkeyInitialize leaves it: start with 0
    fcurve *owner;               // link: null when free
    int16_t tag;                 // 1 selected in the editor
    int16_t keyType;             // (file): VN_KeyType
    int16_t pathPoint;           // = -1 (file code 8, SPLINE_INDEX); linked point of the path
    int16_t spare;               // = -1 (file code 9); number of the structure key that it belongs to
};

inline int vn_fkeyType(const VN_Fcvkey &key)
{
    return key.keyType & VN_KEY_TYPE;
}

// Its marks stay
inline void vn_fkeySetType(VN_Fcvkey &key, int type)
{
    key.keyType = int16_t((key.keyType & ~VN_KEY_TYPE) | (type & VN_KEY_TYPE));
}

// Changed curves of other types, and of VN_FCV_CUSTOM_VALUE, while VN_cusValNumCallback is above 0. Brought to 0 once
// the effects have seen them
extern int32_t VN_fcurveDirty, VN_cusFcurveDirty;
extern int32_t VN_keyTypePropagMode; // new keys get VN_KEY_PROPAGATED

// ---- Curves and free keys

fcurve *VN_fcurveAllocate(int type, void *owner);
void VN_fcurveInitialize(fcurve *fcv); // all but the type; keys are not freed
void VN_fcurveDispose(fcurve **fcv);   // nulls *fcv
void VN_fcurveRemove(fcurve **fcv);    // out of the editors' lists, then nulls *fcv
void vn_fcurveSetChanged(fcurve *fcv); // counts it, once, and marks what it is saved with

// one slope for both sides; slope FLAGS before interp
VN_Fcvkey *VN_fkeyCreate(float time, float value, float slope, int slopeFlags, int interp);
VN_Fcvkey *VN_fkeyFrameCreate(int frame, float value, float slope, int slopeFlags, int interp);
VN_Fcvkey *VN_fkeyCopy(const VN_Fcvkey *key); // free of any curve
void VN_fkeyInitialize(VN_Fcvkey *key);
void vn_fkeySetVectorFrame(VN_Fcvkey *key, const VN_Vector *v); // x frame, y value; the curve is not sorted
void fkeySetVector(VN_Fcvkey *key, const VN_Vector *v);         // x seconds, y value; the curve is not sorted
int VN_fkeyFrame(const VN_Fcvkey *key);                         // rounded; 0 for null

float VN_frameToSec(int frame);
int VN_secToFrame(float seconds); // rounded, halves away from 0
float VN_secAsFrame(float seconds);

// ---- Types, as the attribute dictionary has them

int VN_fcvGetTypeFromName(const char *name); // -1 none
const char *VN_fcvGetNameFromType(int type);
const char *VN_fcvGetName(const void *fcv); // fcurve or VN_HaStaticVal: both begin with the type
int VN_fcvGetRelGrpFromType(int type);
int VN_fcvGetChapidFromType(int type);
void VN_fcvGetRelInfo(int type, int *relid, int *rule,
                      int *serial); // group and chapter have functions of their own
int VN_relGetFcvType(int relid); // first of the relation's types; relation id = attribute id
int VN_fcvCheckTypeRange(const fcurve *fcv, int first, int last);

// Relation from an element of the chapter to its animation file, VN_REL_MOD_ANIMATION to VN_REL_SHP_ANIMATION; -1
// none. Relations to curves have lower numbers
int VN_relGetAnimFRelFromChapter(int chapter);

// ---- Values

float VN_fcurveValue(fcurve *fcv, float time, int activeRange);                   // updates pass 1, editors 0
float vn_fcurveFloatValue(fcurve *fcv, float time, int activeRange);              // whatever the type
int VN_fcurveIntegerValue(fcurve *fcv, float time, int activeRange, int boolean); // steps
float VN_fcurveFrameValue(fcurve *fcv, int frame);                                // active range not used
void VN_fcvMinMaxValue(fcurve *fcv);                                              // into the curve

// frame of the next key that is not raw; 0 none
int VN_fcurveNextKey(const fcurve *fcv, int frame, int *next);
int VN_fcurvePreviousKey(const fcurve *fcv, int frame, int *previous);
void vn_fcurveActiveRangeSet(fcurve *fcv, float start, float end, int on); // VN_FCV_ACTIVATION_CURVE

// ---- Keys enter and are found

int VN_fcurveAddKey(fcurve *fcv, VN_Fcvkey *key); // slot from 0, -1 refused; frees the key in any case

// Likewise. A key on the frame of an older one replaces it; ask: not a locked one unless the user agrees; setTime 0:
// the older one's time stays. start: the key from which older ones are looked for
int VN_fcurveAddKeyAfter(fcurve *fcv, VN_Fcvkey *key, int start, int ask, int setTime);

// slot from 0, must exist; frees the key
void VN_fcurveInitKey(fcurve *fcv, VN_Fcvkey *key, int slot, int replaceKeyframe, int setTime);
int vn_fcurveSetKeys(fcurve *fcv, const VN_Fcvkey *keys, int count);      // copies for its own; 0 no memory
int vn_fcurveAddDisplaced(fcurve *fcv, const VN_Fcvkey *keys, int count); // appends copies; 0 no memory

VN_Fcvkey *VN_fcurveKey(fcurve *fcv, int number);      // FROM 1; in place; null none, and says so
VN_Fcvkey *vn_fcurveLastKey(fcurve *fcv);              // in place; null without keys
VN_Fcvkey *VN_fcvGetKeyFrame(fcurve *fcv, float time); // in place; null: none on that frame

// from 0; NO key on that frame: the last EARLIER one, -1 none
int VN_fcurveFindKey(fcurve *fcv, int start, float time);
int VN_fcvKeyTimeGreaterThan(fcurve *fcv, int start, float time); // from 0; nbKeys: none

void VN_fkeySetTime(VN_Fcvkey *key, float time);   // in a curve the key MOVES: the pointer is dead
void VN_fkeySetValue(VN_Fcvkey *key, float value); // new slopes for the whole curve

// After key times were written: puts the keys in order and renews their slopes; key pointers move
void VN_fcurveSortKeys(fcurve *fcv);
int VN_fcnManageSlope(fcurve *fcv, int index);    // slopes of one key, from 0
void VN_fcurveDefaultSlope(fcurve *fcv);          // of all keys; those set by the user stay
void VN_fcurveSetInterp(fcurve *fcv, int interp); // all keys

// ---- Keys leave. Null: there were none to look at

fcurve *VN_fcurveRemoveKeyIndex(fcurve *fcv, int number);                          // FROM 1
fcurve *vn_fcurveRemoveKeyRange(fcurve *fcv, int first, int last, int structOnly); // FROM 1, last included
void VN_fcurveRemoveAllKeys(fcurve *fcv);
fcurve *vn_fcurveRemoveKeyBetween(fcurve *fcv, float low, float high); // VALUES, low <= v < high

// times, strictly between; start: first key looked at, from 0
fcurve *VN_fcurveRemoveKeyBetweenTimes(fcurve *fcv, int start, float from, float to, int structOnly);
fcurve *vn_fcurveRemoveKeyRound(fcurve *fcv, float tolerance); // seconds about the current frame
int VN_fcurveCheckForRawKeys(const fcurve *fcv);
void VN_fcurveRemoveRawKeys(fcurve *fcv); // slopes not renewed

// ---- Whole curves

void VN_fcurveTransfer(const fcurve *from, fcurve *to); // with type and owner
void VN_fcvSnapshot(fcurve *fcv);                       // into its aux
void VN_fcvSwapWithAux(fcurve *fcv);
void VN_fcvFreeze(fcurve *fcv);                    // frees its aux
int VN_fcvEqual(const fcurve *a, const fcurve *b); // times, values, slopes
void VN_fcvConvertAngleUnitToDegree(fcurve *fcv);  // angle types only
float vn_fcurveDuration(const fcurve *fcv);        // seconds, both end frames included
int fcurveFrameRange(const fcurve *fcv);           // the same in frames
void printKeys(const fcurve *fcv);                 // standard output

// Times. 1: some key moved
int VN_fcvMoveKeyTime(fcurve *fcv, float from, float to, float offset, int structOnly);
int vn_fcvScaleKeyTime(fcurve *fcv, float from, float origin, float to, float scale, int structOnly);
int vn_fcvSetKeysOnFrames(fcurve *fcv, float from, float to); // 1 there are keys; some may share a frame then

// every `step` frames makes room for `count`, or with insert 0 takes as many out
int vn_fcvFrameStretch(fcurve *fcv, int start, int end, int count, int step, int insert);

// start = end inserts, else replaces
int VN_fcvSimplePasteInsert(const fcurve *from, fcurve *to, float start, float end);

// These fit VN_FcurveOper; null: no keys. Locked keys keep their times.
fcurve *VN_fcurveOffset(fcurve *fcv, float offset);
fcurve *vn_fcurveScale(fcurve *fcv, float factor);
fcurve *fcurveSpread(fcurve *fcv, float amount); // the last key moves that far, the others in proportion
void VN_fcurveScaleOrigin(fcurve *fcv, float factor, float origin);

// scales the range about the origin; what lies outside follows the nearer end
void vn_fcurveOffsetAndScale(fcurve *fcv, float start, float origin, float end, float offset, float scale);
float vn_timeOffsetAndScale(float time, float start, float origin, float end, float offset, float scale);

// Values
fcurve *vn_fcurveValScale(fcurve *fcv, float factor, float origin);
void vn_fcurveIncValueAbove(fcurve *fcv, float threshold, float amount);
void fcurveIncValueAfter(fcurve *fcv, const VN_Fcvkey *key, float amount); // a key of another curve: all

// ---- Marks of keys

int vn_fcvCheckTagIndex(const fcurve *fcv, int *first, int *last); // from 0; one tag only: *last -1
int vn_fcvCheckStructKey(const fcurve *fcv, float from, float to);
int vn_fcvSetStructKeyState(fcurve *fcv, float from, float to, int state);

// VN_KeyType of the keys of a frame, or with atTime 0 of all; their marks go
void vn_fcurveSetKeyType(fcurve *fcv, int keyType, int atTime, float time);

// ---- Copy buffers, text forms and fitting

// Each answers with the number of keys.
int vn_copyFkeyToBuffer(fcurve *fcv, int taggedOnly);
int vn_pasteFkeyToBuffer(fcurve *fcv, float time); // pastes FROM the buffer
int vn_copyModelKeyToBuffer(__VN_Model *model, float time, int cut);
int vn_copyCameraKeyToBuffer(VN_Camera *camera, float time, int cut);
int vn_copyLightKeyToBuffer(light *lit, float time, int cut);
int vn_pasteModelKeyFromBuffer(__VN_Model *model, float time);
int vn_pasteCameraKeyFromBuffer(VN_Camera *camera, float time);
int vn_pasteLightKeyFromBuffer(light *lit, float time);

// atTime 0: all keys
void vn_setModelAnimFcurveKeyType(__VN_Model *model, int keyType, int atTime, float time);
void vn_setCameraAnimFcurveKeyType(VN_Camera *camera, int keyType, int atTime, float time);
void vn_setLightAnimFcurveKeyType(light *lit, int keyType, int atTime, float time);

// Text forms of a curve; system/tokens.h tells how words are read. The readers put a new curve in place
// of the slot's.
int vn_fcurveAsciiRead(FILE *file, fcurve **slot, void *owner); // from the word "CURVE_TYPE" on; 0 at the end
int vn_fcvkeyAsciiRead(FILE *file, VN_Fcvkey *key); // from the current word on; null: dropped; 0 at the end
int vn_rawfcurveAsciiRead(FILE *file, fcurve **slot, void *owner); // a plain list of keys; 0: no memory
int vn_rawfcurveWriteKeys(FILE *file, fcurve *curve);              // always 1; null writes nothing

// after a rename; (VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS) or (VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS)
void VN_updateWeightFcvNames(__VN_Elem *elem, int group, int relId);
void vn_convertToRawFcurve(fcurve *fcv);                // one key a frame
void vn_cleanEFcurveKeys(fcurve *fcv, float tolerance); // drops keys that their neighbours reproduce

// Other keys, while the former ones become the snapshot. Straight lines through the same keys, or as few as keep a
// curve within the tolerance, a SQUARED distance in seconds and units. 1 done
enum VN_FcurveFit : int32_t { VN_FIT_LINES, VN_FIT_BEZIER };
int vn_fitSplineToFcurve(fcurve *fcv, int mode, double tolerance);

// takes it out of the f-curve editor, frees its snapshot; null ignored
void vn_fcvScnglDelete(fcurve *fcv);

// The f-curve type table, VN_ATD.fcvIndex: operations on whole elements work on the types switched on in it
void VN_fcvTableSet(int flag);                        // all types
void VN_setFcvTableEntriesFromChap(int chapter);      // those of the chapter, and only those
void vn_setFcvTableFromMenu(int command, int choice); // ADDS a menu command's types: VN_fcvTableSet first

// element the command acts on, or null
__VN_Elem *vn_getDicInfoFromGrafnode(__VN_GrafNode *node, int command, int choice, int *chapter, int *index);

// only the kind's fixed list (models: 14 types, no shapes or clusters); no element index
int VN_isValidFcv(VN_GrafType kind, int fcvType);

// APPENDS; data: the model, else unused; type in each entry's value; refuses CAMERA_INTEREST
void VN_fcvBuildList(VN_GrafType kind, void *data, VN_Textlist *list);

// which cluster, shape or key; null and -1 none; outs may be null
void VN_fcvAccessListInfo(VN_Textlist *list, int entry, const char **name, int *index);

// buffer of 80 bytes: width cuts only the prefix, which may be null
char *VN_itemFcvName(int fcvType, const char *prefix, int index, int width, char *buffer);
