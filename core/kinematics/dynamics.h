#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_SelectState : int32_t;
struct VN_SimSegInfo;
struct VN_Vector;
struct __VN_DynaChnVars;
struct __VN_DynaJntInfo;
struct __VN_DynaJntVars;
struct __VN_DynaMatterInfo;
struct __VN_KineInfo;
struct __VN_Model;

// Dynamics: the physical properties of models, and the rigid-body simulation that moves them in the frames between two
// transitions.

// All five: allocated by the function named, at file reading, copying or when properties are given;
// owned by the model; freed by VN_modelDynaInfoDispose.

// VN_modelKineStateAllocate; the last four are shown as twelve values in this order
struct __VN_KineInfo {
    VN_Vector pos;      // global, last instant
    float rot[3][3];    // = identity; global
    VN_Vector v;        // linear velocity; global axes, in a simulation the chain frame
    VN_Vector a;        // linear acceleration; global axes, in a simulation body axes
    VN_Vector w;        // angular velocity; body axes, radians
    VN_Vector dw;       // angular acceleration; body axes
    float time;         // seconds: the instant, where vn_modelMeasureMotion told it
    int32_t isMeasured; // 0: there was none yet
};

// VN_dynamatterAllocate; File codes 1 to 7: density, mu_s, elast, spare1, spare2, mu_k, contactKind
struct __VN_DynaMatterInfo {
    float density; // = 0.2
    float volume;  // derived from the geometry, as mass, cdm and the tensors
    float mass;
    float mu_s;             // = 0.9; static friction
    float mu_k;             // = 0.3; kinetic friction
    float elast;            // = 0.6
    float spare1;           // = 1; stored and compared, never computed with
    float spare2;           // = 0; stored and compared, never computed with
    VN_Vector cdm;          // centre of mass, body axes
    float inertie[3][3];    // = identity; about the origin
    float inertieCdm[3][3]; // = identity; about cdm
    int32_t contactKind;    // = -2; -2 the chain's, 0 one point, 1 box points, 2 real geometry
};

// VN_dynajntpropAllocate
struct __VN_DynaJntInfo {
    float friction[3]; // = 60, 15, 15; stored whole
};

// VN_dynajntvarAllocate; one body in the simulation
struct __VN_DynaJntVars {
    VN_Vector work0;
    // scratch of the simulation's steps
    float workMat1[3][3], workMat2[3][3], workMat3[3][3], workMat4[3][3], workMat5[3][3];
    // scratch of the simulation's steps
    VN_Vector workVec1, workVec2, workVec3, workVec4, workVec5, workVec6, workVec7, workVec8;

    // constant terms
    float massMat[3][3];
    float massCdmTilde[3][3];
    float offsetTilde[3][3];
    VN_Vector massCdm;
    VN_Vector weight;

    VN_Vector angle;                                // increment of the step
    int32_t jntFlag;                                // = 1; 0 leaves the body out of its parent's sums
    float relRot[3][3];                             // body to parent joint
    float absRot[3][3];                             // body to chain frame
    float RPt[3][3];                                // transpose of relRot
    float RIt[3][3];                                // transpose of absRot
    VN_Vector chnpos;                               // origin in the chain frame
    VN_Vector offset;                               // origin in the parent joint's frame
    __VN_Model *parentJnt, *firstChild, *nextChild; // not owned
    VN_Vector turns;                                // whole turns
};

// VN_dynachnvarAllocate (root flag)): a chain root or a dynamic model. VN_REL_MODEL_DYNAMICS carries the 16
// fields marked # in this order: ROOTCPOS posLock, posLockX, posLockY, posLockZ, followTrans;
// ROOTCORI rotLock, rotLockX, rotLockY, rotLockZ, followRot; COLL collisionActive, contactKind;
// WIND windActive, windType; GRAV gravityActive, geomUpdate
struct __VN_DynaChnVars {
    int32_t inSegment;
    int32_t freeze;
    int32_t segmentsDone;
    float deltat;   // computed, seconds
    int32_t nbStep; // computed, steps a frame
    int32_t simExist;
    int32_t transKey;
    VN_SimSegInfo *transList;             // owned list
    VN_SimSegInfo *transLast;             // its end; clear both together
    VN_Vector gravity;                    // chain frame
    VN_Vector friction;                   // = 1, 1, 1
    int32_t posLock;                      // #: the allocator's argument
    int32_t rotLock;                      // #
    int32_t gravityActive;                // = 1; #
    int32_t collisionActive;              // = 1; #
    int32_t windActive;                   // = 1; #
    int32_t posLockX, posLockY, posLockZ; // = 1; #; read by nobody
    int32_t rotLockX;                     // = 1; #; locks of the first body's axes while rotLock is set
    int32_t rotLockY;                     // = 1; #
    int32_t rotLockZ;                     // #
    int32_t followTrans;                  // = 1; #
    int32_t followRot;                    // #
    int32_t contactKind;                  // = 1; #
    int32_t windType;                     // = 1; #; 2 by polygon
    int32_t fanDepth;                     // = 1
    int32_t geomUpdate;                   // #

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

extern int32_t vn_firstStepOfDynamicFrame;
extern int32_t vn_dynaCollisionFlag;

// = 0, 1 while a collision runs the mesh boolean, which then skips its edge cleanup
extern int32_t VN_actorCollisionMode;

__VN_KineInfo *VN_modelKineStateAllocate();
__VN_DynaChnVars *VN_dynachnvarAllocate(int posLock); // 1 for a chain root
int vn_dynachnExist();                                // 0 while the process has never had such a record
__VN_DynaJntInfo *VN_dynajntpropAllocate();
__VN_DynaJntVars *VN_dynajntvarAllocate();

// How the model has moved since the last call; nothing without kineInfo. step: seconds. The second takes the time of
// now instead; the first time it only notes where the model is, and at the same time nothing changes
void VN_modelKineStateCompute(__VN_Model *model, float step);
void vn_modelMeasureMotion(__VN_Model *model, float time);
void VN_dynaGeometryUpdate(__VN_Model *model); // mass of one body

// of all bodies and the chain; chain: root or dynamic model
void VN_dynachnGeometryUpdate(__VN_Model *chain);
void VN_dynaAlgoTypeSet(__VN_Model *model, int dynamic);
void VN_modelAlgoTypeCopy(__VN_Model *source, __VN_Model *target); // the kinematic form
void VN_dynaLinkRootToGravity(__VN_Model *model);
void VN_modelDynaInfoCopy(__VN_Model *source, __VN_Model *target);
void VN_modelDynaInfoDispose(__VN_Model *model, int withSimulation);

// 0 refused; copy 0: delete or cut
int VN_dynaPhyPropsValidateCopyDelete(__VN_Model *model, VN_SelectState state, int copy);

// 1 allowed, and child has lost its top records; 0 refused, -1 cancelled: test == 1
int VN_dynaPhyPropsValidateParent(__VN_Model *parent, __VN_Model *child);
void VN_dynaPhyPropsSetNewRoot(__VN_Model *model);
void VN_odynamicReadBinaryChunk(FILE *file, __VN_Model *model);                  // role 2 or 12 must be set
void VN_dynamicSimulationCompute(__VN_Model *chain, float time, float duration); // one frame
void VN_dynamicChainsUpdate();                                                   // whole scene
int vn_dynaOperationCheckValidity();                                             // 1 go on
void vn_doOperationDynamics(int operation); // 4 off, 5 on, 6 clear simulation, 7 transitions too
void vn_dodynamicInfoRemove();
void vn_simulateSaveKey(); // keys a transition at the current frame, not results
void vn_simulateSegmentLaunch(int fromStart);
void vn_stabilizeLaunch();
int vn_dynadialogCheckValidity(int dialog);      // 1 go on; 6100, 6110, 6120
void vn_doDialogDynamics(int dialog);            // only after the check, which fills its buffer
int vn_dynamicEnvelopPrepare(__VN_Model *model); // 0 cancelled; needs chnVars
void VN_dynaCdmDraw(__VN_Model *model);
__VN_DynaMatterInfo *VN_dynamatterAllocate(); // defaults; null without memory
