#pragma once

#include <functional>

#include "core/model/transform/objects.h"

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;
struct VN_GrafList;

enum TransformKind : int { SCALING, ROTATION, TRANSLATION }; // numbered like VN_ConstraintMode

// A transformation of the selected objects, and the state of its current pass
struct ObjectTransform {
    __VN_Grafport *view;
    TransformKind kind;
    int group;              // VN_GroupType
    int centre;             // moves only the centres, not the points
    const VN_Vector *typed; // a typed number for one axis, combined with each object's value by `op`; or null
    char op;

    VN_Vector value = {}; // of this pass, for all objects: factors, radians or a distance
    int absolute = 0;
    bool first = true; // until a pass has changed something

    // Results
    bool constrains = false;         // other objects follow the selected ones
    bool redrawsAll = false;         // objects that aren't selected look different, too
    __VN_Model *lastModel = nullptr; // the panel shows its values

    // Returns the value for an object, given the value that the panel shows for it. Typed values are absolute.
    VN_Vector valueFrom(const VN_Vector &shown) const;
    VN_Vector changed(const VN_Vector &present, const VN_Vector &change) const;
};

// Runs passes for as long as a button is held; with typed values, just one. Calls `save`, for undo, before the first
// pass that changes something, and `change` in each such pass. If `first` is still set afterwards, nothing has changed.
void vn_runPasses(ObjectTransform &pass, const std::function<void()> &save,
                  const std::function<void()> &change);
bool vn_refusesRotation(const ObjectTransform &pass); // f-curves have none: tells the user

bool vn_isChosen(const __VN_GrafNode *node);       // selected in any way, and not hidden
bool vn_isShownElsewhere(const VN_GrafList *list); // whether instances show a selected object

void vn_transformModel(ObjectTransform &pass, const __VN_GrafNode *node, __VN_Model *model);
void vn_transformWave(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformLight(ObjectTransform &pass, const __VN_GrafNode *node);
void vn_transformCamera(ObjectTransform &pass, const __VN_GrafNode *node);
