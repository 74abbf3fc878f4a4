#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_SurfOfContact;
struct __VN_DynaConstrInfo;
struct __VN_DynaJntVars;
struct __VN_Model;

// How bodies touch obstacles, and what that does to them. In each step, for each body: find what it touches, tell impacts
// from what rests, then answer with forces.
//
// `chain` is the model that is simulated as a whole, `body` it or one of its joints, `obstacle` the model of an entry in
// the body's list, `shape` a model that gives the body its form; null: the body's own. Forces and the velocity of a body are
// in the axes of the chain: its root's, or for a dynamic model those of its father. Torques, points of a contact and angular
// velocities are in the axes of the body. A contact has axes of its own, the rows of VN_SurfOfContact::frame: the second is
// its normal, out of the obstacle.
//
// Functions that test answer 1 when the two touch.

// ---- What it touches

void vn_dynaDetectCollision(__VN_Model *chain, __VN_Model *body); // the whole list: its states and records

// The shape, and with recurse 1 all below it and its later brothers
int vn_dynaDetectModelCollision(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                int testMode, int chainContactKind, int recurse, VN_SurfOfContact *record);

// By the bounding sphere of the shape
int vn_dynaBoundingSphereTest(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                              int addPoint, VN_SurfOfContact *record);

// By its box, against a sphere or a plane
int vn_dynaObstacleSphereContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                 int addPoint, VN_SurfOfContact *record);
int vn_dynaBoxPlaneContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                           int addPoint, VN_SurfOfContact *record);

// By what both have in common, as meshes; contactKind VN_CONTACTKIND_BOX: the shape counts as its box
int vn_dynaMeshIntersectionContact(__VN_Model *shape, __VN_Model *body, __VN_Model *obstacle, int contactKind,
                                   int addPoint, VN_SurfOfContact *record);
void vn_dynaMeshesForget(); // of models: a new frame may have changed them

void vn_dynaContactAddPoint(VN_Vector point, __VN_Model *model, VN_SurfOfContact *record);

// Lays the contact's axes by its normal, in the axes of the obstacle. The angles of the tests below leave out a part of it.
void vn_dynaFaceContact(VN_Vector out, VN_SurfOfContact *record);
float vn_dynaContactPolygonArea(const VN_SurfOfContact *record);

// ---- Spheres against simple shapes, in the axes of the second

// offset: from the centre to the point of contact. angles: the contact's axes, by VN_matrixXyzRotation
int vn_dynaSphereSphereContact(VN_Vector centre, float radius, float otherRadius, VN_Vector *offset,
                               VN_Vector *angles);
int vn_dynaSpherePlaneContact(VN_Vector centre, float radius, VN_Vector top, VN_Vector *offset,
                              VN_Vector *angles);
int vn_dynaSphereBoxContact(VN_Vector centre, float radius, VN_Vector min, VN_Vector max, VN_Vector *offset,
                            VN_Vector *angles);

// 0: the segment misses the box, 1: it crosses a short piece of it, 2: more
int vn_dynaClipSegmentToBox(VN_Vector start, VN_Vector end, VN_Vector min, VN_Vector max, VN_Vector *entry,
                            VN_Vector *exit, VN_Vector *normal);

// ---- Impact or support

// force: on the body, without what obstacles do
void vn_dynaFindCollisionState(__VN_Model *chain, __VN_Model *body, VN_Vector force);
void vn_dynaEnterSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaConstrInfo *entry);

// Does the force press the centre of mass on the ground between the points of contact? exitPoint: where its line leaves
// them, if it does
int vn_dynaEvaluateContactStability(__VN_Model *body, VN_SurfOfContact *record, VN_Vector force,
                                    VN_Vector *exitPoint);

// The same for all else that lies flat, like a brick on two others: all obstacles that it touches hold it together
int vn_dynaStandsAmong(__VN_Model *chain, __VN_Model *body, const __VN_DynaConstrInfo *entry,
                       VN_Vector force);

// Where the ground hits what lies flat on it, in the axes of the body, as the normal: below its centre of mass, so that it
// doesn't turn, or at the mean of the points where that lies beside them
VN_Vector vn_dynaMiddleOfContact(const __VN_Model *body, const VN_SurfOfContact &record, VN_Vector normal);

// ---- Answers: force, point and moment of an entry

void vn_dynaCollisionStep(__VN_Model *chain, __VN_Model *body, float step, const VN_Vector *force,
                          const VN_Vector *torque);

// What other forces change of a body's velocities in the step: of its centre of mass, axes of the chain, and the angular one,
// axes of the body. An impact holds against them, too: else what keeps touching would sink
struct vn_StepLoad {
    VN_Vector v = {}, w = {};
    VN_Vector pull =
        {}; // without what obstacles have answered. What touches at less than ten times that rests
};
void vn_resolveMultipleCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                 __VN_DynaConstrInfo *entry, float step, const vn_StepLoad &load = {});

// At the entry's point alone; 0: it has no answer, and no force
int vn_dynaResolveCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                            __VN_DynaConstrInfo *entry, float friction, float elasticity, float step,
                            const vn_StepLoad &load = {});
void vn_dynaEvaluateSphereSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                  __VN_DynaConstrInfo *entry, const VN_Vector *force,
                                  const VN_Vector *torque);
void vn_dynaEvaluateBboxSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                __VN_DynaConstrInfo *entry, VN_Vector force, VN_Vector torque);

// ---- Tools

// Of a point fixed to the body; lever: from its origin, in the axes of the chain, as the result
void vn_dynaLinearSpeedCompute(const __VN_Model *body, VN_Vector lever, VN_Vector *speed);

// Gauss-Jordan elimination in place, row after row; of n equations the last column becomes the solution. 0: singular
int vn_dynaSolveLinearSystem(float *matrix, int rows, int columns, int pivots);

enum vn_CleanKind { VN_CLEAN_LEVER, VN_CLEAN_FORCE, VN_CLEAN_VELOCITY, VN_CLEAN_ACCELERATION };

// Takes out what only rounding has left, and bounds what grew out of all measure
void vn_vectorClean(VN_Vector *v, int kind);

// Of the chain whose step the thread works on: nothing has held it up yet in this frame; an impact was answered
extern thread_local int vn_firstStepOfDynamicFrame, vn_dynaCollisionFlag;
