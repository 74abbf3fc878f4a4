#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Event;
struct VN_SurfOfContact;
struct VN_Vector;
struct __VN_DynaConstrInfo;
struct __VN_Model;

// What acts on simulated bodies: gravity, forces, wind, fans, nails and obstacles. Each is a model of the scene, most
// of them icons; each body has a list of those that act on it.

// entry of a body's list, sorted by falling priority. VN_conslistConstrAllocate; the list owns it
// (VN_conslistDispose)
struct __VN_DynaConstrInfo {
    int32_t priority;
    int32_t type;         // table below
    int32_t active;       // = 1
    int32_t contactState; // 0 none, 1 collision, 2 sphere support, 3 box support
    int32_t prevContactState;
    __VN_Model *model;             // icon or obstacle, not owned; whoever disposes the model nulls it here
    VN_Vector force;               // this step's, chain frame
    VN_Vector point;               // body axes
    VN_Vector moment;              // body axes
    VN_SurfOfContact *surfContact; // owned; obstacles only
    __VN_DynaConstrInfo *next;
};

// Constraint types. Each line: number and kind: priority, relation, role of the icon, its name
// - 0 gravity: 0, VN_REL_GRAVITY_FORCE, 5, "grav"
// - 4 force: 4, VN_REL_POINT_FORCE, 6, "force"
// - 6 wind: 6, VN_REL_WIND_FORCE, 7, "wind"; 11, the same without relation: -2, none, 7, "wind"
// - 7 nail: 8, VN_REL_NAIL_CONSTRAINT, 10, "nail"
// - 9 obstacle: 10, VN_REL_DYNAMIC_OBSTACLE, none, any geometry model
// - 10 default gravity: -3, VN_REL_DEFAULT_GRAVITY, 8, "defgrav"
// - 13 fan: 7, VN_REL_FAN_FORCE, 9, "fan"
// - priority of the rest: 12 -1, 8 9, 1 2 3 5 their own number, any other -9. Removed in groups: 0
// forces 4 7 6 13, 1 obstacles 9 12, 2 gravities 0 10

// contact of an obstacle entry, owned by it
struct VN_SurfOfContact {
    int32_t nbPoints;
    int32_t maxPoints;      // capacity of the three arrays, grows by 8
    VN_Vector *points;      // owned
    VN_Vector *edgeNormals; // owned
    VN_Vector normal;
    VN_Vector obstacleAxis;
    VN_Vector obstaclePoint; // obstacle axes
    float frame[4][4];       // = identity; rows = contact axes in obstacle axes, row 1 the normal
    float area;
    int32_t obstacleKind; // = -1; -1 plane, 0 sphere, 1 box, 2 own geometry; "OBST" of the relation
    int32_t modelChanges;
    __VN_Model **pointModels; // array owned
    __VN_Model *supportModel;
    VN_Vector firstPoint; // body axes
    // 0 no geometry model, 1 joint's without matter, 2 joint's with matter, 3 dynamic model
    int32_t testMode;
};

extern __VN_Model *vn_invdynaCurModel;
extern float vn_invdynaStrength;
extern VN_Vector vn_invdynaDirection; // arguments serve better
extern float vn_dynaFanAngle;         // degrees

int VN_conslistFindPriority(int type);

// new; a negative priority: the type's
__VN_DynaConstrInfo *VN_conslistConstrAllocate(int type, int priority, __VN_Model *model);

// 1 taken over; 0 refused, the caller frees it
int VN_conslistAddConstraint(__VN_Model *owner, __VN_DynaConstrInfo *entry, int checkDuplicate);

// the entry before; *found 1 and null: it is the head
__VN_DynaConstrInfo *VN_conslistFindPrevConstraint(__VN_Model *owner, int priority, int type,
                                                   __VN_Model *model, int match, int *found);
int VN_dynaConstraintRelaxFromData(__VN_Model *owner, __VN_Model *model); // 1 removed
void VN_dynaConstraintDraw(__VN_Model *icon);

// before scaling; untouched for other roles
void VN_dynaConstraintBounding(__VN_Model *icon, VN_Vector *min, VN_Vector *max);
void vn_doGetDynamicConstraint(int entry); // 0 gravity, 1 force, 2 wind, 3 fan, 4 nail

// 7 controls, 9 obstacles; 0 sphere, -1 plane, 1 box
void vn_doDynamicControlLink(VN_Event *event, int linkKind, int obstacleKind);
int vn_doDynamicControlShow(int obstacles);   // number of links
void vn_doDynamicControlRelax(int obstacles); // only when links were shown
