#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_SurfOfContact;
struct __VN_DynaConstrInfo;
struct __VN_DynaJntVars;
struct __VN_Model;

// Contacts between bodies and obstacles. In each step, for each body: find the contacts, distinguish impacts from
// support, then compute forces.
//
// `chain` is the root of joints or dynamic model, `body` the same model or one of its joints, `obstacle` the model of
// an entry in the body's list, and `shape` a model that gives the body its form; null: the body's own box. Forces and
// the velocity of a body are in the axes of the chain: those of its root, or for a dynamic model those of its parent.
// Torques, contact points and angular velocities are in the axes of the body. A contact has axes of its own, the rows
// of VN_SurfOfContact::frame; the second is its normal, pointing out of the obstacle.
//
// Functions that test for a contact return 1 if there is one.

enum { VN_ONLY_TEST, VN_ADD_POINTS }; // addPoint: whether the contact points are added to `record`

// ---- Finding contacts

void vn_dynaDetectCollision(__VN_Model *chain, __VN_Model *body); // updates all entries of the body's list

// Tests one shape; recurse 1: also its later siblings and all models below
int vn_dynaDetectModelCollision(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                int testMode, int chainContactKind, int recurse, VN_SurfOfContact *record);

// Uses the bounding sphere of the shape
int vn_dynaBoundingSphereTest(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                              int addPoint, VN_SurfOfContact *record);

// Use the box of the shape, against a sphere or a plane
int vn_dynaObstacleSphereContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                                 int addPoint, VN_SurfOfContact *record);
int vn_dynaBoxPlaneContact(__VN_Model *chain, __VN_Model *shape, __VN_Model *body, __VN_Model *obstacle,
                           int addPoint, VN_SurfOfContact *record);

// Uses the intersection of two meshes. contactKind VN_CONTACTKIND_BOX: uses the box of the shape
int vn_dynaMeshIntersectionContact(__VN_Model *shape, __VN_Model *body, __VN_Model *obstacle, int contactKind,
                                   int addPoint, VN_SurfOfContact *record);
void vn_dynaMeshesForget(); // clears the cached meshes of models, for a new frame

void vn_dynaContactAddPoint(VN_Vector point, __VN_Model *model, VN_SurfOfContact *record);

// Sets the contact's axes from its normal, which is given in the axes of the obstacle. More exact than the angles that
// the functions below return.
void vn_dynaSetContactNormal(VN_Vector out, VN_SurfOfContact *record);
float vn_dynaContactPolygonArea(const VN_SurfOfContact *record);

// ---- Spheres against simple shapes. Positions are in the axes of the simple shape

// offset: from the centre to the contact point. angles: rotation of the contact's axes, for VN_matrixXyzRotation
int vn_dynaSphereSphereContact(VN_Vector centre, float radius, float otherRadius, VN_Vector *offset,
                               VN_Vector *angles);
int vn_dynaSpherePlaneContact(VN_Vector centre, float radius, VN_Vector top, VN_Vector *offset,
                              VN_Vector *angles);
int vn_dynaSphereBoxContact(VN_Vector centre, float radius, VN_Vector min, VN_Vector max, VN_Vector *offset,
                            VN_Vector *angles);

// Finds the part of a segment that is inside a box. Returns a vn_ClippedPart
enum vn_ClippedPart { VN_CLIPPED_NONE, VN_CLIPPED_SHORT, VN_CLIPPED_LONG };
int vn_dynaClipSegmentToBox(VN_Vector start, VN_Vector end, VN_Vector min, VN_Vector max, VN_Vector *entry,
                            VN_Vector *exit, VN_Vector *normal);

// ---- Impact or support

// force: on the body, without those of obstacles
void vn_dynaFindCollisionState(__VN_Model *chain, __VN_Model *body, VN_Vector force);
void vn_dynaEnterSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaConstrInfo *entry);

// Whether the body stands: 1 if the line of the force through the centre of mass meets the ground inside the polygon of
// the contact points. exitPoint: where the way from below the centre of mass to that place leaves the polygon
int vn_dynaEvaluateContactStability(__VN_Model *body, VN_SurfOfContact *record, VN_Vector force,
                                    VN_Vector *exitPoint);

// The same for other contacts. All obstacles that the body touches count together, such as two bricks below a third one
bool vn_dynaStandsOnSeveral(__VN_Model *chain, __VN_Model *body, const __VN_DynaConstrInfo *entry,
                            VN_Vector force);

// The point at which the ground acts in an impact, in the axes of the body, like `normal`: below the centre of mass, so
// that the body doesn't turn; the mean of the contact points if they aren't around that point
VN_Vector vn_dynaImpactPoint(const __VN_Model *body, const VN_SurfOfContact &record, VN_Vector normal);

// ---- Response: computes force, point and moment of an entry

void vn_dynaCollisionStep(__VN_Model *chain, __VN_Model *body, float step, const VN_Vector *force,
                          const VN_Vector *torque);

// Changes of a body's velocity during the step by other forces: v of the centre of mass in the axes of the chain, w in
// the axes of the body. An impact must also cancel these changes, or touching bodies would sink into each other
struct vn_StepLoad {
    VN_Vector v = {}, w = {};
    // `v` without the forces of obstacles. Contacts slower than ten times this count as resting
    VN_Vector pull = {};
    VN_Vector hitV = {}, hitW = {}; // only by impacts that were computed before this one
};
void vn_resolveMultipleCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                 __VN_DynaConstrInfo *entry, float step, const vn_StepLoad &load = {});

// Only at the entry's point. 0: there is no solution, and no force
int vn_dynaResolveCollision(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                            __VN_DynaConstrInfo *entry, float friction, float elasticity, float step,
                            const vn_StepLoad &load = {});
void vn_dynaEvaluateSphereSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                  __VN_DynaConstrInfo *entry, const VN_Vector *force,
                                  const VN_Vector *torque);
void vn_dynaEvaluateBboxSupport(__VN_Model *chain, __VN_Model *body, __VN_DynaJntVars *vars,
                                __VN_DynaConstrInfo *entry, VN_Vector force, VN_Vector torque);

// ---- Helpers

// The velocity of a point of the body. lever: from the body's origin; both are in the axes of the chain
void vn_dynaLinearSpeedCompute(const __VN_Model *body, VN_Vector lever, VN_Vector *speed);

// Solves a system in place by Gauss-Jordan elimination. For n equations, the last column becomes the solution. 0:
// singular
int vn_dynaSolveLinearSystem(float *matrix, int rows, int columns, int pivots);

enum vn_CleanKind { VN_CLEAN_LEVER, VN_CLEAN_FORCE, VN_CLEAN_VELOCITY, VN_CLEAN_ACCELERATION };

// Sets values to 0 that are only rounding errors, and limits extreme ones
void vn_vectorClean(VN_Vector *v, int kind);

// For the chain that this thread simulates. vn_dynaUnsupported 1: no obstacle has supported the body yet in
// this frame; vn_dynaCollisionFlag 1: an impact was computed
extern thread_local int vn_dynaUnsupported, vn_dynaCollisionFlag;
