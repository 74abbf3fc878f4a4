#pragma once

#include <stdint.h>
#include <stdio.h>
#include <sys/time.h>

#include "core/anim/updlist.h"

enum VN_ChannelOperation : int32_t;
enum VN_ChannelOperations : int32_t;
enum VN_ChnCaptureUpdate : int32_t;
enum VN_DriverSyncMode : int32_t;
struct VN_Event;
struct VN_ExprRelData;
struct VN_Expression;
struct VN_Fcvkey;
struct VN_ShmemData;
struct VN_UpdList;
struct __VN_Elem;
struct __VN_GrafNode;
struct _vn_ChnDof;
struct _vn_ChnDrv;
struct _vn_ChnDrvRef;
struct _vn_Chns;
struct channel_item_strct;
struct custom_effect_list_struct;
struct fcurve;

// Input channels: devices move objects of the scene, and objects drive devices. Each device has a driver program, which
// offers its channels (degrees of freedom, DOFs): numbers that are read from the device or sent to it. The channel
// setup of a scene holds the drivers and the connections (items): a target, which is a parameter of an object or a
// channel, and the expression that gives its value. A run carries the values step by step, into keys or into a take
// too, until the user ends it.

// the channel setup, one a scene. vn_chnAllocate, vn_chnCopy, vn_chnDispose. vn_vantChn: _vn_Chns*
// is the current one
struct _vn_Chns {
    int32_t nbDrivers, maxDrivers; // capacity grows by 4
    VN_DriverSyncMode syncMode;    // = 2
    int32_t commFlag;              // trace of the communication
    _vn_ChnDrv *drivers;
    char *ownedText; // names of the drivers that died in the run
    channel_item_strct *items;
    int32_t noFastInput; // = 1
    int32_t showFrameRate;
    int32_t realTime; // = 1; a run starts the control timer
    int32_t timerRunning;
    int32_t capture, control; // = 1; inputs run, outputs run; never both 0
    int32_t recordTake, takeRecording;
    int32_t nbObjectItems, nbChannelItems;  // set by each preparation
    char takeDirectory[256], takeName[256]; // "/usr/tmp", "default"
    int32_t takeNumber, lastTakeNumber;     // = 1, -1
    int32_t takeFlags[4];                   // 1 1 0 0; only copied
    char *takePath;                         // "%s/%s.CHD" of the two
    int32_t takeLoadOption;
    float takeLoadLength, takeLoadFrom, takeLoadTo;     // 30, 0, 30 seconds
    float takeFirstTime, takeLastTime;                  // = 0, 30
    int32_t bufferCapture;                              // captured keys go to key buffers
    float inputPeriod, startTime, currentTime, endTime; // seconds
    timeval timerStart;
    int32_t viewTools;                            // = 1; copied too
    int32_t itemsNeedUpdate;                      // items hold texts, not parsed yet
    VN_UpdList sceneUpdateList, cameraUpdateList; // of the run
                                                  // state of the run, reset by VN_chnRunInitChns
    int32_t runKind;                              // = 1, 3 or 9
    int32_t blindRecord;
    VN_ChannelOperation operation;
    int32_t request;    // command waiting for the next step
    int32_t stepActive; // = 1
    int32_t camWindowActive, cameraTarget, waveTargets, refreshAll;
    int32_t recorded, bufferedRecorded, stopped;
    int32_t measuring; // = 1
    int32_t measureCount;
    float measureAccum; // seconds
    timeval runStart;
    int32_t selectionSaved;
    struct {
        int32_t state;
        __VN_GrafNode *node;
    } * savedSelection; // ends with a null node
    int32_t fullRun;    // = 1
    int32_t aborted;
};

// VN_chnFrameInput; TAKE: kind 1 with recordTake
enum VN_ChannelOperations : int32_t {
    VN_CHN_RUN_KEYFRAME = 1,
    VN_CHN_RUN_RECORD = 3,
    VN_CHN_RUN_LIVE = 9,
    VN_CHN_RUN_TAKE = 17
};
enum VN_ChnCaptureUpdate : int32_t {
    VN_CHN_CAPTURE_PREPARE,
    VN_CHN_CAPTURE_START,
    VN_CHN_CAPTURE_PAUSE,
    VN_CHN_CAPTURE_END,
    VN_CHN_CAPTURE_GIVE_UP
};
// Run commands: -3 pause or resume, -2 redraw all, -1 frame moved, 0 nothing, 1 key, 3 start, 4
// stop, 5 stop offering refine, 6 refine, 7 end keeping, 8 end discarding, 12 none, 13 count down,
// 14 take starts, 15 take ends.

// a driver, in the setup's array or alone. vn_chnDrvNew, vn_chnDrvCopy, vn_chnDrvFree
struct _vn_ChnDrv {
    char *name;     // executable's file name; no "/"
    char *dirName;  // its directory
    char *auxName;  // buffer file of the run
    int32_t nbDofs; // 0 to 1000, and 1000 in all drivers together
    _vn_ChnDof *dofs;
    int32_t nbErrors;
    char **errors;
    int32_t on, needed;                // switched on; must run in this run
    uint8_t stateFlags;                // 1 do not wake, 2 output written in this step
    int32_t firstChannel;              // running sum of nbDofs
    int32_t dataFetched;               // in this step
    int32_t slot;                      // = -1; process id; -2 while its file is read
    custom_effect_list_struct *effect; // own copy; its dialog holds the parameters
    char *dialogText;                  // data section of a driver whose description is missing, written back
    int32_t remote;                    // 0 local, 1 other machine, 4 broadcast
    char remoteHost[512];
    char directory[772];
    int32_t recordFlag;     // it records its own take file
    char *recordPath;       // that file
    int32_t runMode;        // = 0 SYNCED, 1 FREE, 2 FREQUENCY
    float frequency;        // = 10
    VN_ShmemData *dofState; // nbDofs entries, exchanged with the arena as they are
};

// value = raw x scale + offset, clamped
struct _vn_ChnDof {
    char *name;
    int32_t type;        // = 1; 0 none, 1 input, 2 output
    int32_t on;          // = 1
    float offset, scale; // = 0, 1
    fcurve *takeFcurve;  // of a loaded take
    float max, min;      // = 9999, -9999
};

// data of an element of CHANNEL_DRIVERS during a run; VN_chnGetValue takes it
struct _vn_ChnDrvRef {
    _vn_Chns *setup;
    int32_t driver;
};

// a connection, in the setup's list. vn_chnItemInit, vn_chnItemCopy, vn_chnItemDispose
struct channel_item_strct {
    int32_t runnable, valid; // for the coming run
    int32_t active;          // = 1; the user's switch
    int32_t type; // 0 object to object, 1 channel to object, 2 object to channel, 3 channel to channel
    VN_Expression *expression; // target = source; owned
    // from the file until VN_chnUpdateItems parses it. The text keeps it in expression, where every
    // walk takes it for a tree
    char *expressionText;
    VN_ExprRelData *exprData; // of the run's relation, not owned
    __VN_Elem *element;       // target: the object, or the driver's element
    int32_t chapter, elementIndex;
    int32_t fcvGroup;   // relation group
    int32_t fcvIndex;   // relation id
    int32_t exprSerial; // = -1; serial of the run's VN_REL_EXPRESSION_LINK
    int32_t nodeType;   // VN_GrafType
    void *object;       // model, camera, light ..
    int32_t itemId;     // = -1; line in the dialog's list
    int32_t fcvType;
    int32_t clusterIndex;              // = -1
    fcurve *fcv;                       // the target's, not owned
    fcurve *savedSnapshot, *priorKeys; // its older snapshot; its keys before the run
    int32_t snapshotPending;
    float startValue, value;
    float lastKeyTime; // seconds
    int32_t keyIndex;  // = -1; last key added, or capacity of the key buffer
    float nextKeyValue, nextKeyTime;
    int32_t interpolation; // = 1
    int32_t hadFcurve;
    int32_t currentKeyIndex; // = -1
    VN_Fcvkey *savedKey;     // owned copy of that key
    struct {
        int32_t on;
        float a, b;
    } calibration[2];
    float calibrationValue;
    channel_item_strct *next;
    VN_UpdList *updateList; // which of the setup's two
};

// One run at a time
extern int32_t vn_chnRunActive, vn_chnBuffering, vn_chnCycleFlag;
extern int32_t vn_chnStartStopCount;
extern float vn_chnStartStopTimes[1000]; // even starts, odd stops
extern _vn_ChnDrv vn_chnCusDriver;
extern _vn_Chns *vn_chnPrevSetup; // until the merge
extern _vn_Chns *vn_vantChn;      // the current setup
// Through functions: the driver directory, the re-evaluation and replay flags, the drivers-died
// flag and the driver-sync state. The menu mirrors capture, control, showFrameRate, viewTools in
// vn_chnMenuState

_vn_Chns *VN_chnGetChannelSetup();           // current one, may be null
void VN_chnSetChannelSetup(_vn_Chns *setup); // the former is not freed
void VN_chnInitialisation();                 // makes the setup, if there is none
int VN_chnSetupDefault();                    // 1 nothing worth saving
void VN_chnSetupGet(const char *path);       // reads one, keeps the former for VN_chnSetupMerge
void VN_chnUpdateItems(int newOnly);         // parses the items read; 1: names mean objects of this load
int VN_chnSetupMerge();                      // 1 merged; call in this order
int VN_chnSetupSave(const char *path);       // 1: the file is whole
int VN_chnMatchNames(const char *driverName, const char *dofName, int *driver, int *dof); // 0 unknown
int VN_chnGetDofType(int driver, int dof); // 1 input, 2 output, 0 neither
void VN_chnGetDriverAndDofNames(int driver, int dof, char **driverName, char **dofName); // new texts
float VN_chnGetValue(_vn_ChnDrvRef *driver, int dof, float time); // driver: the element's data; seconds
void VN_chnSetValue(_vn_ChnDrvRef *driver, int dof, float value);
void VN_chnGrafNodeDelete(__VN_GrafNode *node); // connections of a node that goes
void VN_chnActivateSelection(int on);           // connections of the selected objects
void VN_chnCopySelection(VN_Event *event);      // from the object picked to the selected ones
void vn_chnCalibrateReset(int selectedOnly);

// makes a missing setup
void VN_getChnMenuState(int *capture, int *control, int *frameRate, int *viewTools);
void VN_setChnMenuState(int capture, int control, int frameRate, int viewTools);

// a whole run; blind 1: records without drawing
void VN_chnFrameInput(VN_ChannelOperations kind, int blind);
void VN_chnDrvDialogUpd(_vn_ChnDrv *driver); // driver's dialog, before it shows

// a driver program's answer; driver null: vn_chnCusDriver
void VN_chnDrvCusRead(custom_effect_list_struct *effect, FILE *file, _vn_ChnDrv *driver);
void VN_chnDrvCusOK(_vn_ChnDrv *driver); // after its commands; null: vn_chnCusDriver
void VN_dialogChnGlobalSetup();
void VN_dialogChnItemSetup();
int VN_dialogChnSetupGet(int keepDrivers); // loads a setup; 0 none
void VN_dialogChnSetupSave();
void VN_dialogChnReset(int ask);
void VN_dialogChnTakeRecordSetup();
void VN_dialogChnLoadTakeData();
