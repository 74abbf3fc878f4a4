#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_SelectState : int32_t;
struct __VN_DynaConstrInfo;
struct __VN_Model;
struct VN_SimSegInfo;
struct VN_Vector;

// Dynamics: the physical properties of models, and the rigid-body simulation that moves them in the frames between two
// transitions.
//
// The unit of a simulation is a chain, a model with __VN_DynaChnVars: either the root of a skeleton's chain with its
// joints, or a dynamic model, which is a solid with everything below it. The transition curve of a chain,
// VN_FCV_MODEL_ALGORITHM, is 1 in the frames that are simulated. A run goes through these frames, and writes raw keys
// into the curves for the chain's translation and rotation, so that the motion can be played like any other animation.
// Keys of the user are kept. Each simulated frame is divided into steps of less than a thousandth of a second.
//
// Lengths are in centimetres, with a gravity of 910 per second squared; times are in seconds.

// The model owns all five records. The function named with each one creates it, while a file is read, at copying or
// when properties are set; VN_modelDynaInfoDispose frees them.

// VN_modelKineStateAllocate creates it. The last four vectors are shown to the user as twelve values in this order
struct __VN_KineInfo {
    VN_Vector pos;      // position in the world when it was last measured
    float rot[3][3];    // rotation in the world at that time
    VN_Vector v;        // linear velocity in the world; during a simulation in the axes of the chain
    VN_Vector a;        // linear acceleration in the world; during a simulation in the axes of the body
    VN_Vector w;        // angular velocity in the axes of the body, radians
    VN_Vector dw;       // angular acceleration in the axes of the body
    float time;         // time of the measurement in seconds, if vn_modelMeasureMotion made it
    int32_t isMeasured; // 0: not measured yet
};

// How bodies touch: with one point of their bounding sphere, with the corners of their box, or with their geometry
enum VN_ContactKind : int32_t {
    VN_CONTACTKIND_AS_CHAIN = -2, // uses the contactKind of the chain
    VN_CONTACTKIND_SPHERE = 0,
    VN_CONTACTKIND_BOX,
    VN_CONTACTKIND_GEOMETRY
};

// VN_dynamatterAllocate creates it. Codes in files, 1 to 7: density, mu_s, elast, spare1, spare2, mu_k, contactKind
struct __VN_DynaMatterInfo {
    float density; // initially 0.2
    float volume;  // computed from the geometry, as are mass, cdm and the tensors
    float mass;
    float mu_s;             // static friction, initially 0.9
    float mu_k;             // kinetic friction, initially 0.3
    float elast;            // 0: no bounce, 1: bounces back to its former height; initially 0.6
    float spare1;           // stored and compared, but never used; initially 1
    float spare2;           // stored and compared, but never used
    VN_Vector cdm;          // centre of mass in the axes of the body
    float inertie[3][3];    // inertia tensor about the origin
    float inertieCdm[3][3]; // inertia tensor about cdm
    int32_t contactKind;    // VN_ContactKind, initially CHAIN
};

// VN_dynajntpropAllocate creates it
struct __VN_DynaJntInfo {
    float friction[3]; // about the axes of the body, initially 60, 15, 15; one field in files
};

// How a body has moved since it was in a place, to recognize trembling: a long way that leads nowhere. Lengths are
// those of points at the body's surface
struct vn_TrembleCheck {
    VN_Vector pos;
    float rot[3][3];
    VN_Vector pull; // by gravity, wind and other forces, but not by contacts; as an acceleration
    float time;     // since then, in seconds
    float distance; // moved since then
    float farthest; // greatest distance from the place
    bool trembled;  // before it was in the place
};

// VN_dynajntvarAllocate creates it. A model with this record is a body of a chain. Between frames, the state of a body
// is kept only in its __VN_KineInfo and in `tremble`
struct __VN_DynaJntVars {
    __VN_Model *parentJnt; // the body that it is attached to; null: the first body of the chain. Not owned
    int32_t bodyNumber;    // its number, from 1, while a frame is simulated; else 0

    // List of the obstacles that it can reach within the next steps; only during a simulation
    __VN_DynaConstrInfo *nearObstacles;

    // The animated obstacle that carries it, directly or through other bodies, whose number is bodiesBelow; null: none
    // does
    const __VN_Model *ground;
    int32_t bodiesBelow;
    vn_TrembleCheck tremble; // cleared when a run starts

    // State in the current step. The axes of a chain are those of its root; for a dynamic model those of its parent
    float absRot[3][3]; // from the body's axes to those of the chain
    float RIt[3][3];    // the inverse
    VN_Vector chnpos;   // position of a joint in the axes of the chain
};

// VN_dynachnvarAllocate creates it, for a chain root or a dynamic model. In files, VN_REL_MODEL_DYNAMICS stores the 16
// fields marked # in this order: ROOTCPOS posLock, posLockX, posLockY, posLockZ, followTrans; ROOTCORI rotLock,
// rotLockX, rotLockY, rotLockZ, followRot; COLL collisionActive, contactKind; WIND windActive, windType; GRAV
// gravityActive, geomUpdate
struct __VN_DynaChnVars {
    int32_t inSegment;    // 1: the run is between two transitions
    int32_t freeze;       // 1: runs skip this chain
    int32_t segmentsDone; // 1: the run has passed the last transition
    float deltat;         // computed: length of a step in seconds
    int32_t nbStep;       // computed: steps per frame
    int32_t simExist;     // 1: it has simulated keys
    int32_t transKey;     // key of the transition curve at which the current segment starts, from 0
    int32_t formerLocks;  // locks in the last simulated frame: bit 0 position, bits 1 to 3 rotation X, Y, Z
    VN_SimSegInfo *transList;             // owned list
    VN_SimSegInfo *transLast;             // last entry of transList; clear both together
    VN_Vector gravity;                    // in the axes of the chain
    VN_Vector friction;                   // factors for the friction of its joints, initially 1
    int32_t posLock;                      // #; 1: holds the first body; initially the allocator's argument
    int32_t rotLock;                      // #; 1: locks the rotation about the axes below
    int32_t gravityActive;                // #; initially 1
    int32_t collisionActive;              // #; initially 1
    int32_t windActive;                   // #; initially 1
    int32_t posLockX, posLockY, posLockZ; // #; initially 1, never used
    int32_t rotLockX;                     // #; initially 1; locked axes of the first body if rotLock is set
    int32_t rotLockY;                     // #; initially 1
    int32_t rotLockZ;                     // #
    int32_t followTrans;                  // #; initially 1; a locked position follows the animation
    int32_t followRot;                    // #; a locked rotation follows the animation
    int32_t contactKind;                  // #; initially VN_CONTACTKIND_BOX
    int32_t windType;                     // #; vn_WindType, initially VN_WIND_ON_BODY
    int32_t fanDepth;   // initially 1; only shown in a dialog: faces are always clipped to the fan's stream
    int32_t geomUpdate; // #; 1: mass is computed again in each frame

    // Computed, for all bodies together
    float mass;
    VN_Vector cdm;
    float inertie[3][3];    // inertia tensor about the origin
    float inertieCdm[3][3]; // inertia tensor about cdm
};

enum vn_WindType { VN_WIND_ON_BODY = 1, VN_WIND_ON_POLYGONS };

struct VN_SimSegInfo {
    int32_t frame;
    int32_t state; // initially 1
    VN_SimSegInfo *next;
};

// ---- Records. New ones have default values; null: out of memory

__VN_KineInfo *VN_modelKineStateAllocate();
void VN_modelKineStateSetDefault(__VN_KineInfo *state);
__VN_DynaMatterInfo *VN_dynamatterAllocate();
// Sets only the user's settings, not the values that are computed from the geometry
void VN_dynamatterSetDefault(__VN_DynaMatterInfo *matter);
void VN_dynamatterCopy(const __VN_DynaMatterInfo *source, __VN_DynaMatterInfo *target); // only user settings
__VN_DynaJntInfo *VN_dynajntpropAllocate();
void VN_dynajntpropSetDefault(__VN_DynaJntInfo *joint);
void VN_dynajntpropCopy(const __VN_DynaJntInfo *source, __VN_DynaJntInfo *target);
__VN_DynaJntVars *VN_dynajntvarAllocate();
__VN_DynaChnVars *VN_dynachnvarAllocate(int posLock); // posLock 1 for the root of a chain
void VN_dynachnvarSetDefault(__VN_DynaChnVars *chain, int posLock);

// Whether `target` keeps its own simulation, or has none afterwards
enum { VN_KEEP_SIMULATION, VN_RESET_SIMULATION };
void VN_dynachnvarCopy(const __VN_DynaChnVars *source, __VN_DynaChnVars *target, int resetSim);
int vn_dynachnExist();                                // 0: this process has created no such record
void vn_dynaTransitionsFree(__VN_DynaChnVars *chain); // frees transList

// Creates the missing records that a joint or a dynamic model needs as a body. False: out of memory
bool vn_dynaGiveBodyRecords(__VN_Model *model);

// ---- Motion, mass and roles

// Measure the motion of a model since the last call; they do nothing without kineInfo. step: time since then in
// seconds. The second function computes it from `time`; its first call only notes the position, and a call with the
// same time does nothing
void VN_modelKineStateCompute(__VN_Model *model, float step);
void vn_modelMeasureMotion(__VN_Model *model, float time);

float VN_modelVolume(__VN_Model *model, int scaled); // always above 0
void VN_dynaGeometryUpdate(__VN_Model *model);       // computes the mass of one body

// Computes the mass of all bodies and of the chain. chain: root of joints or dynamic model
void VN_dynachnGeometryUpdate(__VN_Model *chain);
void VN_dynachnObstacleBoundingUpdate(__VN_Model *chain); // measures the obstacles of its bodies

// Switches between the kinematic and the dynamic role; for a root, also for its joints
enum { VN_ROLE_KINEMATIC, VN_ROLE_DYNAMIC };
void VN_dynaAlgoTypeSet(__VN_Model *model, int dynamic);
// Lists the chain's bodies again. Call this when joints were added or removed
void VN_dynachnSetChnListPtrs(__VN_Model *chain);
void VN_modelAlgoTypeCopy(__VN_Model *source, __VN_Model *target); // copies the kinematic form of the role
void VN_dynaLinkRootToGravity(__VN_Model *model);
void VN_modelDynaInfoCopy(__VN_Model *source, __VN_Model *target);

enum { VN_LEAVE_SIMULATED_KEYS, VN_DELETE_SIMULATED_KEYS };
void VN_modelDynaInfoDispose(__VN_Model *model, int withSimulation);

// ---- Properties in a hierarchy. A root and its joints can have them, or a solid and solids below it

// Gives a model the properties that it lacks. A solid without a solid above it becomes a dynamic model; for a root, its
// joints get properties, too. 0: refused, with a message
int vn_dynaConfigurationCheck(__VN_Model *model);

// Whether a model may be copied or, with copy 0, deleted or cut from its hierarchy
int VN_dynaPhyPropsValidateCopyDelete(__VN_Model *model, VN_SelectState state, int copy);

// Why it may not, as a text for the user. Null: it may
const char *vn_dynaCopyRefusal(__VN_Model *model, VN_SelectState state);
const char *vn_dynaDeleteRefusal(__VN_Model *model, VN_SelectState state);

// Before a parenting. 1: allowed, and the records for the top of a chain have been removed from `child`; 0: refused,
// -1: cancelled. So callers must compare with 1
int VN_dynaPhyPropsValidateParent(__VN_Model *parent, __VN_Model *child);
// Makes the model the root of a new chain. Call this before or after cutting it off its former one
void VN_dynaPhyPropsSetNewRoot(__VN_Model *model);

// The model must have its dynamic role already
void VN_odynamicReadBinaryChunk(FILE *file, __VN_Model *model);

// Simulates a chain for one frame, if it is in a simulated segment; times in seconds. Keys are set at the end of the
// frame. During the evaluation of a scene, chains are collected by vn_dynaSimulateLater, and then simulated together
void VN_dynamicSimulationCompute(__VN_Model *chain, float time, float duration);
void vn_dynaSimulateLater(__VN_Model *chain);
void vn_dynaSimulateWaiting(float time, float duration);

// The model whose element has the relation VN_REL_MODEL_DYNAMICS of a chain: for joints the effector at the end
__VN_Model *vn_dynamicsHolder(__VN_Model *chain);
void VN_dynamicChainsUpdate(); // computes what files lack, for all chains: masses, lists of bodies, simExist

// ---- Commands for the chains of the current scene. Commands on the selection skip models that a chain moves

int vn_dynaOperationCheckValidity(); // 0: no chain is selected
enum vn_DynaOperation {
    VN_DYNA_SWITCH_OFF = 4, // the place in its menu
    VN_DYNA_SWITCH_ON,
    VN_DYNA_CLEAR, // keeps transitions
    VN_DYNA_CLEAR_ALL
};
void vn_doOperationDynamics(int operation); // a vn_DynaOperation
void vn_dodynamicInfoRemove();
void vn_simulateSaveKey(); // sets a transition at the current frame

// Simulates up to the last transition, or until the user presses the right mouse button or Escape. fromStart 0:
// continues from the current frame
void vn_simulateSegmentLaunch(int fromStart);
void vn_stabilizeLaunch(); // lets all chains settle at this frame, until the user presses a button or Escape
