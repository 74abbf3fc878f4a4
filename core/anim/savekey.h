#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;
struct VN_ARelation;
struct VN_ElemDict;

// Save key: what an object is now becomes keys of its f-curves at VN_frameCurrent. A curve that is missing is made, and
// a key on that frame gives way to the new one. Angles are degrees in keys, radians in records.
//
// A parameter goes by the f-curve type of its component (fcurve_types.h): the dictionary knows its relation and group.
// An object without element, and a type that the dictionary lacks, get no key.
//
// A path and curves of the translation exclude each other, for models, cameras, lights and what cameras and spots are
// aimed at: the one that is there first refuses the other, and the user is told.

// ---- The curves to key. They belong to the scene; null: no such type in the dictionary

fcurve *VN_fcurveCheckAdd(__VN_Elem *elem, int fcvType);

// The relation's first curve, whatever its type: for VN_ATTR_NODE_LATTICE_KEYS
fcurve *VN_fcurveCheckAdd1(__VN_Elem *elem, int relation);

// The keys within 0.01 s of a time, in seconds, of all curves of the relation. Curves that are empty then go too
void VN_fcurveCheckRemoveKeys(__VN_Elem *elem, int relation, float time);

// ---- Models

// link: of a key on the path, VN_FCV_MODEL_PATH, which takes the model's position in place of the value; 1 ties it to a
// point of the path. VN_FCV_SHAPE_INTERPOLATION keys the shape
void VN_savekeyModel(__VN_Model *model, int fcvType, float value, int link);
void VN_savekeyObjectAll(__VN_Model *model); // scaling, rotation, and its place on the path or by translation

// The model and all below it
void vn_savekeyBranchAll(__VN_Model *model); // scaling, rotation and translation
void vn_savekeyBranchScale(__VN_Model *model);
void vn_savekeyBranchRotate(__VN_Model *model);
void vn_savekeyBranchTranslate(__VN_Model *model);                   // on paths
void vn_savekeyBranchHidden(__VN_Model *model, __VN_GrafNode *node); // whether their nodes are shown

// Copies the points of shape 0 into the given one; 0: no such shape
int vn_modelSetIDefinition(__VN_Model *model, int shape);

// ---- Looks: all animatable parameters. The user is told when there is none

void VN_savekeyMaterial(__VN_Model *model);   // current material
void VN_savekeyLTexture(__VN_Model *model);   // its first 2D texture
void VN_savekeyGTexture(__VN_Model *model);   // current global 2D texture
void VN_savekeyLTexture3D(__VN_Model *model); // of the current material
void VN_savekeyGTexture3D(__VN_Model *model);

// ---- Deformations, dynamics, fog

// Its deformation along a curve, and over a surface, when active. branch 1: that of the branch, else of the node
void vn_savekeyFitAll(__VN_Model *model, int branch);
void vn_savekeyPFitAll(__VN_Model *model, int branch);
void VN_savekeyDynamicSetup(__VN_Model *model);  // whether the root of the chain is attached
void VN_savekeyPhysicalProps(__VN_Model *model); // elasticity and both frictions
void VN_depthFadingSaveKey();                    // of VN_defaultControl, by the curves of the scene
void VN_layerFogSaveKey();

// ---- Keys that are there follow a change

// After models were transformed at a frame: the keys that the selected ones have there take their new values. Where a
// symmetry with half cycles ties two models, the keys of all cycles follow, mirrored in every other one. transfo:
// VN_CNSMODE_SCALING, ROTATION or TRANSLATION; update: evaluates the scene when cycles were changed. 1 some key changed
int VN_sceneKeyEdit(int transfo, int frame, int update);

// Switches a relation of the owner on or off between two times, in seconds. Its activation curve is made when it first
// goes off, and leaves once the relation is always on
void vn_relationActiveRangeSetKey(VN_ARelation *relation, __VN_Elem *owner, int chapter, float start,
                                  float end, int active);

// The same for good, in both copies of the relation
void vn_relationSetActive(const __VN_Elem *owner, VN_ARelation *relation, int active);

// ---- Characters: the kinds of animation that take part

struct VN_DopeMode {
    int32_t scaling;
    int32_t rotation; // = 1
    int32_t translation;
    int32_t constraints;
    int32_t symmetry;
};
extern VN_DopeMode VN_dopeMode;

void VN_setRelDictFromDopeMode(); // which types of relations are active, VN_reldictIsRelActive

// Keys scaling, rotation and translation as far as their relations are active, or with remove takes such keys away. With
// a symmetric partner all half cycles are keyed, the two in turn; keys on other frames get VN_KEY_PROPAGATED
void VN_mdlCharDefineKey(__VN_Model *model, int frame, int remove);

// An operation, VN_FcvOperation, on the active curves of all elements whose workFlag is set
void dopePerformOperOnKeyInterval(VN_ElemDict *dict, int oper, float a, float b, float c);
