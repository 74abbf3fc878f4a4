#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Model;
struct VN_SurfOfContact;

// Everything that acts on simulated bodies: gravity, forces, wind, fans, nails and obstacles. Each one is a model of
// the scene. Except for obstacles, these models are icons without geometry, whose position, axes and scaling define the
// effect. Each body has a list of the models that act on it.

// The type also gives the priority: lists are sorted by falling priority, and entries of one type by the order of
// adding
enum VN_DynaConsType : int32_t {
    VN_DYNCONS_GRAVITY = 0,      // along its Y axis; Y scaling: strength, below 0 down. Several are averaged
    VN_DYNCONS_FORCE = 4,        // along its Y axis; acts on the centre of mass
    VN_DYNCONS_WIND = 6,         // along its X axis; Y scaling: strength
    VN_DYNCONS_NAIL = 7,         // holds a joint; scaling: X position along the bone, 0 to 1, Y stiffness
    VN_DYNCONS_OBSTACLE = 9,     // any model with geometry
    VN_DYNCONS_DEF_GRAVITY = 10, // the default gravity of the scene, for bodies without another one
    VN_DYNCONS_FAN = 13          // along its X axis; scaling: X reach, Y strength, Z half the width
};

// How a body touches an obstacle
enum VN_ContactState : int32_t {
    VN_CONTACT_NONE,
    VN_CONTACT_COLLISION, // an impact; also the first contact, and any contact with something that moves
    VN_CONTACT_ROLLING,   // supported on its bounding sphere
    VN_CONTACT_RESTING    // supported on its bounding box
};

// The shape that represents an obstacle in contacts; stored with the relation as "OBST"
enum VN_ObstacleKind : int32_t {
    VN_OBSTACLE_PLANE = -1, // an infinite plane at the top of its bounding box
    VN_OBSTACLE_SPHERE,
    VN_OBSTACLE_BOX,
    VN_OBSTACLE_GEOMETRY // its surface; its bounding box for bodies with VN_CONTACTKIND_SPHERE
};

// An entry of a body's list, which owns it. On the root of a chain, gravity, forces, wind and fans act on all joints
struct __VN_DynaConstrInfo {
    int32_t priority;
    int32_t type;             // VN_DynaConsType
    int32_t active;           // initially 1
    int32_t contactState;     // VN_ContactState in this step
    int32_t prevContactState; // VN_ContactState in the last step
    __VN_Model *model;        // not owned; the icon or obstacle, null if it was deleted
    // Body that moves the obstacle, if both are simulated and each has the other in its list
    __VN_Model *partner;
    // The effect of an obstacle on the body in this step
    VN_Vector force;               // in the axes of the chain
    VN_Vector point;               // where the force acts, in the axes of the body
    VN_Vector moment;              // additional torque, in the axes of the body
    VN_SurfOfContact *surfContact; // owned; only for obstacles
    __VN_DynaConstrInfo *next;
    __VN_DynaConstrInfo *lastAlike;                   // last entry of this priority; valid only in the first
    __VN_DynaConstrInfo *nextNear;                    // list of __VN_DynaJntVars::nearObstacles
    __VN_DynaConstrInfo *sameModel, *sameModelBefore; // entries for the same model in any lists
};

// The last intersection of two boxes. It stays valid as long as their relative position doesn't change
struct vn_BoxMeeting {
    const __VN_Model *part; // the part of the body; null: no result is stored
    float matrix[4][4];     // from the obstacle's box to that of the part
    int32_t touches;
    VN_Vector point; // in the axes of the body
};

// What kind of body touches an obstacle
enum vn_TouchingBody {
    VN_TOUCHING_JOINT, // without a shape of its own
    VN_TOUCHING_PART_WITHOUT_MATTER,
    VN_TOUCHING_PART,
    VN_TOUCHING_MODEL // a dynamic model
};

// The contact between a body and an obstacle. It is computed in each step; fields that a test doesn't write keep their
// values
struct VN_SurfOfContact {
    int32_t nbPoints;
    int32_t maxPoints;      // size of the three arrays, which are owned
    VN_Vector *points;      // in the axes of the body
    VN_Vector *edgeNormals; // inward normals of the polygon of `points`; to test whether the body is stable
    // Of a face of the body, in its axes; else from its centre to the contact, in the obstacle's axes
    VN_Vector normal;
    VN_Vector obstacleAxis;   // Y axis of a plane, in the axes of the body; for other obstacles like `normal`
    float frame[4][4];        // rows: axes of the contact in those of the obstacle; the second is the normal
    float area;               // of the polygon on a plane
    float depth;              // penetration along the contact's normal
    int32_t obstacleKind;     // VN_ObstacleKind
    int32_t modelChanges;     // number of points whose model differs from that of the point before
    __VN_Model **pointModels; // model whose material counts at each point
    __VN_Model *supportModel; // model that rests on its sphere; only compared, since it may be deleted
    VN_Vector firstPoint;     // contact point of the bounding sphere, in the axes of the body
    vn_BoxMeeting lastCut;
    int32_t testMode; // vn_TouchingBody
};

extern float vn_dynaFanAngle; // rotation of the blades in the icons of wind and fans, in degrees

// Makes a model act on a body or a chain; saved with the scene. obstacleKind: for obstacles only. False: it acts
// already, or memory runs out
bool vn_dynaConstraintLink(__VN_Model *owner, int type, __VN_Model *model, int obstacleKind);

// ---- Lists. Removing an entry also removes the relation to its model

int VN_conslistFindPriority(int type);

// Returns a new entry. priority below 0: that of the type. Starts measuring the motion of nails and obstacles
__VN_DynaConstrInfo *VN_conslistConstrAllocate(int type, int priority, __VN_Model *model);
void vn_conslistConstrFree(__VN_DynaConstrInfo *entry); // the entry must not be in a list

// 1: the list owns the entry; 0: refused, and the caller must free it
int VN_conslistAddConstraint(__VN_Model *owner, __VN_DynaConstrInfo *entry, int checkDuplicate);

// Returns the entry before the one searched for; null with *found 1: that one is the first of the list
__VN_DynaConstrInfo *VN_conslistFindPrevConstraint(__VN_Model *owner, int priority, int type,
                                                   __VN_Model *model, int match, int *found);
// The entry for a model, or null
__VN_DynaConstrInfo *vn_conslistFind(__VN_Model *owner, int type, __VN_Model *model);

// model null: removes all entries of the type. 0: there was none
int vn_conslistRemoveConstraint(__VN_Model *owner, int type, __VN_Model *model);
enum { VN_ONLY_TYPE, VN_EVERY_TYPE };
void VN_conslistDispose(__VN_Model *owner, int everyType, int type);
// Ends the effect of `model` on `owner`. 0: there was none
int VN_dynaConstraintRelaxFromData(__VN_Model *owner, __VN_Model *model);
void VN_modeldynaConstrListClean(__VN_Model *owner);   // removes entries of deleted models
void vn_dynaConstraintForget(const __VN_Model *model); // removes a model from all lists before it is freed

// ---- Icons

// Adds an icon to the scene. For the default gravity, returns the existing one if there is one. select 1: selects its
// node
__VN_Model *VN_dynaConstraintGet(int type, int select);

// An axis of the icon (0: X, 1: Y) in the axes of a model, without that model's scaling; `axes` null: in the world.
// scaled false: unit length
VN_Vector vn_constraintDirection(const __VN_Model *icon, const __VN_Model *axes, int axis, bool scaled);
