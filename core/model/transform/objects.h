#pragma once

#include "core/model/transform/step.h"

struct VN_Camera;
struct __VN_GrafNode;
struct light;

enum TransformKind : int { SCALING, ROTATION, TRANSLATION }; // as VN_ConstraintMode has them

// What the user asks for, and one pass of it over the selected objects
struct ObjectTransform {
    __VN_Grafport *view;
    TransformKind kind;
    int group;              // VN_GroupType
    int centre;             // the points stay where they are
    const VN_Vector *typed; // for one axis, to be worked out with what each object has; else null
    char op;

    VN_Vector value = {}; // of the pass, for all objects; factors, radians or a way
    int absolute = 0;
    bool first = true; // pass that changes something

    // What came of it
    bool constrains = false;         // others follow
    bool redrawsAll = false;         // what isn't selected looks different too
    __VN_Model *lastModel = nullptr; // whose values the panel shows

    // The value for an object, from those that the panel shows of it. Typed ones are absolute
    VN_Vector valueFrom(const VN_Vector &shown) const;
    VN_Vector changed(const VN_Vector &present, const VN_Vector &by) const;
};

void vn_transformModel(ObjectTransform &pass, const __VN_GrafNode *node, __VN_Model *model);
void vn_transformWave(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformLight(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformCamera(ObjectTransform &pass, const __VN_GrafNode *node);

// A place as VN_displayModelTrans shows it, in the world; and the model there
VN_Vector vn_shownPlaceInWorld(const __VN_Model *model, const VN_Vector &shown);
void vn_modelMoveToShown(__VN_Model *model, const VN_Vector &shown, VN_SelectMode mode, int centre);
