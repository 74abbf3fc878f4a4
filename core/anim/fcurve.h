#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct VN_Camera;
struct VN_Event;
struct VN_Fcvkey;
struct VN_Textlist;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;
struct light;

// 0 to 566 = track id, attribute id, parameter number. Not relation ids: 211 and 216 are relations,
// the lattice key curves have types 66 and 67. Types that the code itself tests:
using VN_FcurveType = int32_t;
// - integer-valued: 175, 176, 177, 178, 182, 196, 273, 378
// - interpolation of a new curve: 0 for these, 371 and 372; 1 for 189; 3 for 154 and 184; else that
// of VN_glbAnim
// - converted from radians to degrees on request: 11, 12, 25, 26, 44, 72, 94 to 96, 110, 117, 124
// to 126, 133 to 135, 166 to 168. Curves hold degrees, records radians: x 0.0174532925 one way, x
// 57.29577951308232 the other, in double
// - 566: value of a custom effect, counted apart

// a function curve. VN_fcurveAllocate; VN_fcurveRemove takes it out of the editors' lists and frees
// it, VN_fcurveDispose only frees. It belongs to its element in ANIMATION
struct fcurve {
    int32_t type;    // first field, as in VN_HaStaticVal: VN_fcvGetName takes either
    void *owner;     // link: the animated record
    VN_Fcvkey *keys; // ascending, room for a multiple of 8
    int32_t nbKeys;
    float lastTime;                // = -100000; seconds
    float lastValue;               // of the last evaluation, or held.
    int16_t preExtrap, postExtrap; // (file): 0 constant, 1 linear, 2 cycle
    int16_t flags;                 // (file): only kept.
    int16_t interp; // = 2 (file); of new keys: 0 constant, 1 linear, 2 spline, 3 flat, 4 auto-flat
    int32_t active; // = 1
    float rangeStart, rangeEnd; // active range, seconds.
    int32_t shown;              // = 1; written together with active; 0 = not drawn and unselected.
    char name[34];              // display name
    int32_t segment;            // search hint, checked before use.
    fcurve *aux;                // owned snapshot.
    float minValue, maxValue;
    int32_t held;    // readers take lastValue while the time stays lastTime
    int32_t changed; // counted below.
};

// a key, kept by value in the curve. A free one comes from VN_fkeyCreate, VN_fkeyFrameCreate or
// VN_fkeyCopy; VN_fcurveAddKey takes it over and frees it
struct VN_Fcvkey {
    float time; // seconds
    float value;
    // value per second.; first, second slope; in raw keys velocity, acceleration
    float rightSlope, leftSlope;
    int16_t slopeFlags; // (file): 1 set by the user, 2 the sides differ.
    int16_t interp;     // (file): of the segment that starts here; VN_fkeyInitialize leaves it: start with 0
    fcurve *owner;      // link: null when free
    int16_t tag;        // tagged in the editor.
    // (file): low 4 bits 0 free-form, 1 keyframe (locked), 2 path key, 3 raw; marks 0x10 structure
    // key, 0x20 propagated, 0x40 highlight, kept by locking.
    int16_t keyType;
    int16_t pathPoint; // = -1 (file code 8, SPLINE_INDEX); linked point of the path.
    int16_t spare;     // = -1 (file code 9); only kept.
};

// changed curves of other types, and of type 566, while VN_cusValNumCallback is above 0. Brought to
// 0 once the effects have seen them
extern int32_t VN_fcurveDirty, VN_cusFcurveDirty;
extern int32_t VN_keyTypePropagMode; // new keys get mark 0x20

// Animation-file relations by chapter: MODELS 15000, WAVES 15001, CLUSTERS 15002, MATERIALS 15003,
// SCENES 15004, TEXTURES2D 15005, TEXTURES3D 15006, CAMERAS 15007, LIGHTS 15008, LATTICES 15009,
// SHAPES 15010; none elsewhere (-1). Relations to curves lie below 15000.

fcurve *VN_fcurveAllocate(int type, void *owner);
void VN_fcurveInitialize(fcurve *fcv); // all but the type; keys are not freed
void VN_fcurveDispose(fcurve **fcv);   // nulls *fcv
void VN_fcurveRemove(fcurve **fcv);    // likewise, out of the editors' lists first

// slope FLAGS FIRST
VN_Fcvkey *VN_fkeyCreate(float time, float value, float slope, int slopeFlags, int interp);

// one slope
VN_Fcvkey *VN_fkeyFrameCreate(int frame, float value, float slope, int slopeFlags, int interp);
VN_Fcvkey *VN_fkeyCopy(const VN_Fcvkey *key); // free of any curve
void VN_fkeyInitialize(VN_Fcvkey *key);
void vn_fkeySetVectorFrame(VN_Fcvkey *key, const VN_Vector *v); // x frame, y value
int VN_fkeyFrame(const VN_Fcvkey *key);                         // rounded
void VN_fkeySetTime(VN_Fcvkey *key, float time);   // in a curve the key MOVES: the pointer is dead
void VN_fkeySetValue(VN_Fcvkey *key, float value); // new slopes for the whole curve
float VN_frameToSec(int frame);
int VN_secToFrame(float seconds); // rounded
float VN_secAsFrame(float seconds);
const char *VN_fcvGetNameFromType(int type); // as the attribute dictionary has it; so the next five
const char *VN_fcvGetName(const void *fcv);  // fcurve or VN_HaStaticVal: both begin with the type
int VN_fcvGetRelGrpFromType(int type);
int VN_fcvGetChapidFromType(int type);
void VN_fcvGetRelInfo(int type, int *relid, int *rule, int *serial); // NOT group and chapter
int VN_relGetFcvType(int relid); // first of the relation's types; relation id = attribute id
int VN_fcvCheckTypeRange(const fcurve *fcv, int first, int last);
int VN_relGetAnimFRelFromChapter(int chapter);                                    // 15000 to 15010, -1 none
float VN_fcurveValue(fcurve *fcv, float time, int activeRange);                   // updates 1, editors 0
int VN_fcurveIntegerValue(fcurve *fcv, float time, int activeRange, int boolean); // steps
float VN_fcurveFrameValue(fcurve *fcv, int frame);                                // active range not used
int VN_fcurveNextKey(const fcurve *fcv, int frame, int *next); // frame of the next key that is not raw
int VN_fcurvePreviousKey(const fcurve *fcv, int frame, int *previous);
VN_Fcvkey *VN_fcvGetKeyFrame(fcurve *fcv, float time); // in place; null: none on that frame
void vn_fcurveActiveRangeSet(fcurve *fcv, float start, float end, int on); // curves of type 196
int VN_fcurveAddKey(fcurve *fcv, VN_Fcvkey *key); // slot from 0, -1 refused; frees the key in any case

// likewise; ask before a locked key is replaced
int VN_fcurveAddKeyAfter(fcurve *fcv, VN_Fcvkey *key, int start, int ask, int setTime);

// slot from 0, must exist; frees the key
void VN_fcurveInitKey(fcurve *fcv, VN_Fcvkey *key, int slot, int replaceKeyframe, int setTime);
VN_Fcvkey *VN_fcurveKey(fcurve *fcv, int number);         // FROM 1, as the next; in place
fcurve *VN_fcurveRemoveKeyIndex(fcurve *fcv, int number); // null: no such key
void VN_fcurveRemoveAllKeys(fcurve *fcv);

// from 0; NO key on that frame: the last EARLIER one, -1 none
int VN_fcurveFindKey(fcurve *fcv, int start, float time);
int VN_fcvKeyTimeGreaterThan(fcurve *fcv, int start, float time); // from 0; nbKeys: none
int VN_fcnManageSlope(fcurve *fcv, int index);                    // from 0; slopes of one key
void VN_fcurveDefaultSlope(fcurve *fcv);                          // of all keys
void VN_fcurveSetInterp(fcurve *fcv, int interp);                 // all keys
void VN_fcurveTransfer(const fcurve *from, fcurve *to);           // SOURCE FIRST; copies type and owner too
void VN_fcvSnapshot(fcurve *fcv);                                 // into its aux
void VN_fcvSwapWithAux(fcurve *fcv);
void VN_fcvFreeze(fcurve *fcv);                    // frees its aux
int VN_fcvEqual(const fcurve *a, const fcurve *b); // times, values, slopes
void VN_fcvConvertAngleUnitToDegree(fcurve *fcv);  // angle types only

// 1 some key moved, as the next
int VN_fcvMoveKeyTime(fcurve *fcv, float from, float to, float offset, int structOnly);
int vn_fcvScaleKeyTime(fcurve *fcv, float from, float origin, float to, float scale, int structOnly);
int vn_fcvSetKeysOnFrames(fcurve *fcv, float from, float to);

// start = end inserts, else replaces
int VN_fcvSimplePasteInsert(const fcurve *from, fcurve *to, float start, float end);
fcurve *VN_fcurveOffset(fcurve *fcv, float offset);                 // fits VN_FcurveOper, as the next
fcurve *vn_fcurveScale(fcurve *fcv, float factor);                  // times
fcurve *vn_fcurveValScale(fcurve *fcv, float factor, float origin); // values
void VN_fcurveScaleOrigin(fcurve *fcv, float factor, float origin); // times
void vn_fcurveOffsetAndScale(fcurve *fcv, float start, float origin, float end, float offset, float scale);
void vn_fcurveIncValueAbove(fcurve *fcv, float threshold, float amount);
fcurve *vn_fcurveRemoveKeyBetween(fcurve *fcv, float low, float high); // VALUES, low <= v < high

// strictly between
fcurve *VN_fcurveRemoveKeyBetweenTimes(fcurve *fcv, int start, float from, float to, int structOnly);
fcurve *vn_fcurveRemoveKeyRound(fcurve *fcv, float tolerance); // about the current frame
int VN_fcurveCheckForRawKeys(const fcurve *fcv);
void VN_fcurveRemoveRawKeys(fcurve *fcv);                          // slopes not renewed
int vn_fcvCheckTagIndex(const fcurve *fcv, int *first, int *last); // from 0; one tag only: *last -1
int vn_fcvSetStructKeyState(fcurve *fcv, float from, float to, int state);
void vn_fcurveSetAllKeyTags(int tag, int toggle); // selected curves of the editor, as the next five
void vn_fcurveSetAllKeyLocks(int lock, int toggle);
void vn_fcurveSetKeyTags(VN_Event *event, int tag, int toggle); // key under the mouse
void vn_fcurveSetKeyLocks(VN_Event *event, int lock, int toggle);
void VN_fcurveRectSetKeyTags(VN_Event *event, int button); // device 103 on, 102 off, 101 toggle
void vn_fcurveRectSetKeyLocks(VN_Event *event, int button);
int vn_copyFkeyToBuffer(fcurve *fcv, int taggedOnly); // number of keys, as the next seven
int vn_pasteFkeyToBuffer(fcurve *fcv, float time);    // pastes FROM the buffer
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

// after a rename; (0, 202) shapes, (2, 702) clusters; no f-curve type
void VN_updateWeightFcvNames(__VN_Elem *elem, int group, int relId);
void vn_convertToRawFcurve(fcurve *fcv);                // one key a frame
void vn_cleanEFcurveKeys(fcurve *fcv, float tolerance); // drops keys that their neighbours reproduce
int vn_fitSplineToFcurve(fcurve *fcv, int mode, double tolerance); // 1 done

// takes it out of the f-curve editor, frees its snapshot; null ignored
void vn_fcvScnglDelete(fcurve *fcv);

// the f-curve type table: CLEARS it, then sets the types of that chapter
void VN_setFcvTableEntriesFromChap(int chapter);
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
