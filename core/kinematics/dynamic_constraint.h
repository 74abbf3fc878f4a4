#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Model;
struct VN_SurfOfContact;

// What acts on simulated bodies: gravity, forces, wind, fans, nails and obstacles. Each is a model of the scene. All but
// obstacles are icons without geometry, whose place, axes and scaling say what they do; each body has a list of those that
// act on it.

// Also the order of their work: entries of a list go by falling priority, those of one type as they were added
enum VN_DynaConsType : int32_t {
    VN_DYNCONS_GRAVITY = 0,      // along its Y axis, by that scaling, below 0 down; several: their mean
    VN_DYNCONS_FORCE = 4,        // along its Y axis, at the centre of mass
    VN_DYNCONS_WIND = 6,         // along its X axis; Y scaling: strength
    VN_DYNCONS_NAIL = 7,         // holds a joint; scaling: X where along the bone, from 0 to 1, Y stiffness
    VN_DYNCONS_OBSTACLE = 9,     // any model with geometry
    VN_DYNCONS_DEF_GRAVITY = 10, // the scene's one, for bodies without a gravity of their own
    VN_DYNCONS_FAN = 13          // along its X axis; scaling: reach, strength, half width
};

// How a body touches an obstacle
enum VN_ContactState : int32_t {
    VN_CONTACT_NONE,
    VN_CONTACT_COLLISION, // it hits it; so does what touches it for the first time, or on something that moves
    VN_CONTACT_ROLLING,   // on its bounding sphere
    VN_CONTACT_RESTING    // on its bounding box
};

// What stands for an obstacle when bodies meet it; "OBST" of the relation
enum VN_ObstacleKind : int32_t {
    VN_OBSTACLE_PLANE = -1, // at the top of its box, without end
    VN_OBSTACLE_SPHERE,
    VN_OBSTACLE_BOX,
    VN_OBSTACLE_GEOMETRY
};

// An entry of a body's list, which owns it. Gravity, forces, wind and fans of a chain's root act on all its joints
struct __VN_DynaConstrInfo {
    int32_t priority;
    int32_t type;             // VN_DynaConsType
    int32_t active;           // = 1
    int32_t contactState;     // VN_ContactState; in this step
    int32_t prevContactState; // and in the one before
    __VN_Model *model;        // icon or obstacle, not owned; null: it is gone
    __VN_Model
        *partner; // body that the obstacle moves with and that meets this one, too, while both are simulated
    // What an obstacle does to the body in this step
    VN_Vector force;               // axes of the chain
    VN_Vector point;               // where it acts, axes of the body
    VN_Vector moment;              // besides; axes of the body
    VN_SurfOfContact *surfContact; // owned; obstacles only
    __VN_DynaConstrInfo *next;
    __VN_DynaConstrInfo *lastAlike;                   // of its priority; only the first of them knows it
    __VN_DynaConstrInfo *nextNear;                    // see __VN_DynaJntVars
    __VN_DynaConstrInfo *sameModel, *sameModelBefore; // links: entries of any lists that hold the same model
};

// What two boxes had in common when they were last cut. As long as they stand the same way it holds
struct vn_BoxMeeting {
    const __VN_Model *part; // of the body; null: nothing is known
    float place[4][4];      // of the obstacle's box in that of the part
    int32_t touches;
    VN_Vector point; // axes of the body
};

// Where a body touches an obstacle. The next step finds it anew; what a test doesn't write stays from the one before
struct VN_SurfOfContact {
    int32_t nbPoints;
    int32_t maxPoints;      // room in the three arrays, which are owned
    VN_Vector *points;      // axes of the body
    VN_Vector *edgeNormals; // of the polygon of the points, inwards: the last test whether the body stands
    VN_Vector normal; // of a face of the body, its axes; else from its middle to the contact, obstacle's axes
    VN_Vector obstacleAxis; // Y axis of a plane, axes of the body; else as normal
    float frame[4][4]; // = identity; rows: the axes of the contact in the obstacle's, the second its normal
    float area;        // of the polygon on a plane
    float depth;       // how far the body is inside the obstacle, along the contact's normal
    int32_t obstacleKind;     // = VN_OBSTACLE_PLANE
    int32_t modelChanges;     // how often the model changes along the points
    __VN_Model **pointModels; // whose matter counts at each point
    __VN_Model *supportModel; // what rests on its sphere; only compared, it may be gone
    VN_Vector firstPoint;     // of the bounding sphere, axes of the body
    vn_BoxMeeting lastCut;
    int32_t testMode; // 0 a joint by itself, 1 with a part without matter, 2 with matter; 3 a dynamic model
};

extern float vn_dynaFanAngle; // degrees; of the blades that the icons of wind and fans show

// Lets the model act on a body or a chain, from now on and in files. obstacleKind counts for obstacles. 0: it does already,
// or there is no memory
int vn_dynaConstraintLink(__VN_Model *owner, int type, __VN_Model *model, int obstacleKind);

// ---- Lists. Removing an entry removes the relation to its model too

int VN_conslistFindPriority(int type);

// new; a negative priority: the type's. Nails and obstacles begin to be measured for their motion
__VN_DynaConstrInfo *VN_conslistConstrAllocate(int type, int priority, __VN_Model *model);
void vn_conslistConstrFree(__VN_DynaConstrInfo *entry); // one that is in no list

// 1 taken over; 0 refused, the caller frees it
int VN_conslistAddConstraint(__VN_Model *owner, __VN_DynaConstrInfo *entry, int checkDuplicate);

// the entry before; *found 1 and null: it is the head
__VN_DynaConstrInfo *VN_conslistFindPrevConstraint(__VN_Model *owner, int priority, int type,
                                                   __VN_Model *model, int match, int *found);
__VN_DynaConstrInfo *vn_conslistFind(__VN_Model *owner, int type,
                                     __VN_Model *model); // the entry itself, or null

// model null: all of the type. 1: the one asked for was there
int vn_conslistRemoveConstraint(__VN_Model *owner, int type, __VN_Model *model);
void VN_conslistDispose(__VN_Model *owner, int all, int type);            // all 0: those of the type
int VN_dynaConstraintRelaxFromData(__VN_Model *owner, __VN_Model *model); // 1 removed
void VN_modeldynaConstrListClean(__VN_Model *owner);                      // entries whose model is gone
void vn_dynaConstraintForget(const __VN_Model *model); // it is being freed: all lists lose it

// ---- Icons

// new, in the scene; the default gravity: the scene's, made when there is none. select: its node
__VN_Model *VN_dynaConstraintGet(int type, int select);

// In the axes of a model, without its scaling; null: in the world. axis: 0 X, 1 Y. scaled 0: unit length
VN_Vector vn_constraintDirection(const __VN_Model *icon, const __VN_Model *axes, int axis, int scaled);
