#pragma once

#include <functional>

#include "core/model/transform/objects.h"

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;
struct VN_GrafList;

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

// As long as a button is held; typed ones once. `save` for undo, before the first that changes something, `change` in each.
// Afterwards `first` tells that nothing changed
void vn_runPasses(ObjectTransform &pass, const std::function<void()> &save,
                  const std::function<void()> &change);
bool vn_refusesRotation(const ObjectTransform &pass); // f-curves have none: the user was told

bool vn_isChosen(const __VN_GrafNode *node);       // selected in any way, and not hidden
bool vn_isShownElsewhere(const VN_GrafList *list); // a chosen one, by instances

void vn_transformModel(ObjectTransform &pass, const __VN_GrafNode *node, __VN_Model *model);
void vn_transformWave(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformLight(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformCamera(ObjectTransform &pass, const __VN_GrafNode *node);
