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
// What is simulated as a whole is a chain: the root of a skeleton's chain with its joints, or one dynamic model, a solid
// with all that hangs below it. It has __VN_DynaChnVars. Its transition curve, VN_FCV_MODEL_ALGORITHM, is 1 in the frames
// that are simulated. A run of the simulation goes through them, frame by frame, and writes raw keys into the curves of
// the chain's translation and rotation; from then on the motion plays back like any other animation. Keys of the user's
// own stay as they are. The simulated frames are divided into steps of less than a thousandth of a second.
//
// Lengths are centimetres, as gravity is 910 a second squared; time is in seconds.

// All five: allocated by the function named, at file reading, copying or when properties are given;
// owned by the model; freed by VN_modelDynaInfoDispose.

// VN_modelKineStateAllocate; the last four are shown as twelve values in this order
struct __VN_KineInfo {
    VN_Vector pos;      // global, last instant
    float rot[3][3];    // = identity; global
    VN_Vector v;        // linear velocity; global axes, in a simulation the chain's
    VN_Vector a;        // linear acceleration; global axes, in a simulation the body's
    VN_Vector w;        // angular velocity; body axes, radians
    VN_Vector dw;       // angular acceleration; body axes
    float time;         // seconds: the instant, where vn_modelMeasureMotion told it
    int32_t isMeasured; // 0: there was none yet
};

// How bodies touch: in one point of their bounding sphere, with the corners of their box, or with their geometry
enum VN_ContactKind : int32_t {
    VN_CONTACTKIND_CHAIN = -2, // as the chain's contactKind says
    VN_CONTACTKIND_SPHERE = 0,
    VN_CONTACTKIND_BOX,
    VN_CONTACTKIND_GEOMETRY
};

// VN_dynamatterAllocate; File codes 1 to 7: density, mu_s, elast, spare1, spare2, mu_k, contactKind
struct __VN_DynaMatterInfo {
    float density; // = 0.2
    float volume;  // derived from the geometry, as mass, cdm and the tensors
    float mass;
    float mu_s;             // = 0.9; static friction
    float mu_k;             // = 0.3; kinetic friction
    float elast;            // = 0.6; 0 no bounce, 1 back to the height it fell from
    float spare1;           // = 1; stored and compared, never computed with
    float spare2;           // = 0; stored and compared, never computed with
    VN_Vector cdm;          // centre of mass, body axes
    float inertie[3][3];    // = identity; about the origin
    float inertieCdm[3][3]; // = identity; about cdm
    int32_t contactKind;    // = VN_CONTACTKIND_CHAIN
};

// VN_dynajntpropAllocate
struct __VN_DynaJntInfo {
    float friction[3]; // = 60, 15, 15; about the body's axes; stored whole
};

// VN_dynajntvarAllocate; a model that has it is a body of a chain. Between frames the simulation remembers a body by its
// __VN_KineInfo alone
struct __VN_DynaJntVars {
    __VN_Model *parentJnt; // link: the body that it hangs on; null: it is the chain's first
    int32_t running;       // its number in the frame that is being simulated, from 1; else 0

    // Obstacles of its list that it can reach within the next steps, while it is simulated
    __VN_DynaConstrInfo *nearObstacles;

    // An animated obstacle that carries it, itself or through so many bodies below; null: it stands still, or on nothing
    const __VN_Model *ground;
    int32_t bodiesBelow;

    // In the current step. The chain's axes are its root's, or those of a dynamic model's father
    float absRot[3][3]; // from the body's axes to the chain's
    float RIt[3][3];    // and back
    VN_Vector chnpos;   // of a joint, in the chain's axes
};

// VN_dynachnvarAllocate; a chain root or a dynamic model. VN_REL_MODEL_DYNAMICS carries the 16
// fields marked # in this order: ROOTCPOS posLock, posLockX, posLockY, posLockZ, followTrans;
// ROOTCORI rotLock, rotLockX, rotLockY, rotLockZ, followRot; COLL collisionActive, contactKind;
// WIND windActive, windType; GRAV gravityActive, geomUpdate
struct __VN_DynaChnVars {
    int32_t inSegment;    // the run is between two transitions
    int32_t freeze;       // runs leave it out
    int32_t segmentsDone; // the run is behind the last transition
    float deltat;         // computed, seconds
    int32_t nbStep;       // computed, steps a frame
    int32_t simExist;     // it has simulated keys
    int32_t transKey;     // of the transition curve, from 0: where the current segment starts
    int32_t wasHeld;      // in the last simulated frame: bit 0 the place, 1 to 3 the turns about X, Y and Z
    VN_SimSegInfo *transList;             // owned list
    VN_SimSegInfo *transLast;             // its end; clear both together
    VN_Vector gravity;                    // chain axes
    VN_Vector friction;                   // = 1, 1, 1; factors of the joints' friction
    int32_t posLock;                      // #: the allocator's argument; 1: the first body hangs where it is
    int32_t rotLock;                      // #
    int32_t gravityActive;                // = 1; #
    int32_t collisionActive;              // = 1; #
    int32_t windActive;                   // = 1; #
    int32_t posLockX, posLockY, posLockZ; // = 1; #; read by nobody
    int32_t rotLockX;                     // = 1; #; locks of the first body's axes while rotLock is set
    int32_t rotLockY;                     // = 1; #
    int32_t rotLockZ;                     // #
    int32_t followTrans;                  // = 1; #; what is locked follows the animation
    int32_t followRot;                    // #
    int32_t contactKind;                  // = VN_CONTACTKIND_BOX; #
    int32_t windType;                     // = 1; #; 2 by polygon
    int32_t fanDepth;   // = 1; shown by a dialog, read by nobody else: faces are cut to the stream
    int32_t geomUpdate; // #; weighed anew in each frame

    // derived
    float mass;
    VN_Vector cdm;
    float inertie[3][3];    // = identity
    float inertieCdm[3][3]; // = identity
};

struct VN_SimSegInfo {
    int32_t frame;
    int32_t state; // = 1
    VN_SimSegInfo *next;
};

// ---- The records. New ones have the defaults; null without memory

__VN_KineInfo *VN_modelKineStateAllocate();
void VN_modelKineStateSetDefault(__VN_KineInfo *state);
__VN_DynaMatterInfo *VN_dynamatterAllocate();
void VN_dynamatterSetDefault(
    __VN_DynaMatterInfo *matter); // what the user sets; what the geometry gives stays
void VN_dynamatterCopy(const __VN_DynaMatterInfo *source, __VN_DynaMatterInfo *target); // what the user sets
__VN_DynaJntInfo *VN_dynajntpropAllocate();
void VN_dynajntpropSetDefault(__VN_DynaJntInfo *joint);
void VN_dynajntpropCopy(const __VN_DynaJntInfo *source, __VN_DynaJntInfo *target);
__VN_DynaJntVars *VN_dynajntvarAllocate();
__VN_DynaChnVars *VN_dynachnvarAllocate(int posLock); // 1 for a chain root
void VN_dynachnvarSetDefault(__VN_DynaChnVars *chain, int posLock);

// resetSim 1: target is then without simulation; 0: it keeps its own
void VN_dynachnvarCopy(const __VN_DynaChnVars *source, __VN_DynaChnVars *target, int resetSim);
int vn_dynachnExist();                                // 0 while the process has never had such a record
void vn_dynaTransitionsFree(__VN_DynaChnVars *chain); // its list

// Those that a joint or a dynamic model needs to be a body, where they are missing. 0 no memory
int vn_dynaGiveBodyRecords(__VN_Model *model);

// ---- Motion, mass, roles

// How the model has moved since the last call; nothing without kineInfo. step: seconds. The second takes the time of
// now instead; the first time it only notes where the model is, and at the same time nothing changes
void VN_modelKineStateCompute(__VN_Model *model, float step);
void vn_modelMeasureMotion(__VN_Model *model, float time);

float VN_modelVolume(__VN_Model *model, int scaled); // never 0
void VN_dynaGeometryUpdate(__VN_Model *model);       // mass of one body

// of all bodies and the chain; chain: root or dynamic model
void VN_dynachnGeometryUpdate(__VN_Model *chain);
void VN_dynachnObstacleBoundingUpdate(__VN_Model *chain);

// Between the kinematic and the dynamic role; a root takes its joints along
void VN_dynaAlgoTypeSet(__VN_Model *model, int dynamic);
void VN_dynachnSetChnListPtrs(__VN_Model *chain); // the list of its bodies, after joints came or went
void VN_modelAlgoTypeCopy(__VN_Model *source, __VN_Model *target); // the kinematic form
void VN_dynaLinkRootToGravity(__VN_Model *model);
void VN_modelDynaInfoCopy(__VN_Model *source, __VN_Model *target);
void VN_modelDynaInfoDispose(__VN_Model *model, int withSimulation);

// ---- Properties in hierarchies: a root of joints and its joints have them, or a solid and solids below it

// Gives the model those that it lacks; a solid with nothing above it becomes a dynamic model, a root of joints takes them
// along. 0 refused, and the user knows why
int vn_dynaConfigurationCheck(__VN_Model *model);

// 0 refused; copy 0: delete or cut
int VN_dynaPhyPropsValidateCopyDelete(__VN_Model *model, VN_SelectState state, int copy);

// 1 allowed, and child has lost its top records; 0 refused, -1 cancelled: test == 1
int VN_dynaPhyPropsValidateParent(__VN_Model *parent, __VN_Model *child);
void VN_dynaPhyPropsSetNewRoot(__VN_Model *model); // it was cut from a hierarchy, or is about to be

void VN_odynamicReadBinaryChunk(FILE *file, __VN_Model *model); // role 2 or 12 must be set

// One frame from that time on, in seconds, when the chain is simulated then; its keys come at the end of the frame. In the
// evaluation of a scene the chains wait until all is in its place, and are then simulated together
void VN_dynamicSimulationCompute(__VN_Model *chain, float time, float duration);
void vn_dynaSimulateLater(__VN_Model *chain);
void vn_dynaSimulateWaiting(float time, float duration);

// Whose element has the relation VN_REL_MODEL_DYNAMICS of a chain: of joints the effector at the end
__VN_Model *vn_dynamicsHolder(__VN_Model *chain);
void VN_dynamicChainsUpdate(); // whole scene

// ---- Commands. They work on the chains of the current scene; those with a selection skip what a chain moves

int vn_dynaOperationCheckValidity();        // 1 a chain is selected, go on
void vn_doOperationDynamics(int operation); // 4 off, 5 on, 6 clear simulation, 7 transitions too
void vn_dodynamicInfoRemove();
void vn_simulateSaveKey(); // keys a transition at the current frame, not results

// Runs until the last transition, or until the right mouse button or Escape is down. fromStart 0: goes on from the
// current frame
void vn_simulateSegmentLaunch(int fromStart);
void vn_stabilizeLaunch(); // lets all chains settle at the current frame, until a button or Escape is down
