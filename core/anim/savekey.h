#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;
struct VN_ARelation;
struct VN_ElemDict;

// Save key: sets keys at VN_frameCurrent with the present values of an object. Missing curves are made, and a key on
// that frame is replaced. Angles are degrees in keys and radians in records.
//
// A parameter is given by the f-curve type of its component (fcurve_types.h); the attribute dictionary has its relation
// and group. Objects without an element, and types that aren't in the dictionary, get no key.
//
// Models, cameras, lights and interests can have either a path or curves of the translation. If an object has one, the
// other is refused with a message to the user.

// ---- Finding or making the curves. They belong to the scene; null: the type isn't in the dictionary

fcurve *VN_fcurveCheckAdd(__VN_Elem *elem, int fcvType); // adds the curve if it is missing

// Returns the first curve of the relation, whatever its type; for VN_ATTR_NODE_LATTICE_KEYS
fcurve *VN_fcurveCheckAdd1(__VN_Elem *elem, int relation);

// Removes the keys of all curves of the relation within 0.01 s of `time`, which is in seconds. Curves without keys are
// removed too
void VN_relationRemoveKeys(__VN_Elem *elem, int relation, float time);

// ---- Models

// link: for a key on the path, VN_FCV_MODEL_PATH, which takes the model's position instead of `value`; 1 links the key
// to a point of the path. VN_FCV_SHAPE_INTERPOLATION makes a key for the shape
void VN_savekeyModel(__VN_Model *model, int fcvType, float value, int link);
void VN_savekeyObjectAll(__VN_Model *model); // scaling, rotation, and position on the path or by translation

// For the model and all models below it
void vn_savekeyBranchAll(__VN_Model *model); // scaling, rotation and translation
void vn_savekeyBranchScale(__VN_Model *model);
void vn_savekeyBranchRotate(__VN_Model *model);
void vn_savekeyBranchTranslate(__VN_Model *model);                   // as positions on paths
void vn_savekeyBranchHidden(__VN_Model *model, __VN_GrafNode *node); // whether the nodes are shown

// Copies the points of shape 0 into the given shape; 0: there is no such shape
int vn_modelSetIDefinition(__VN_Model *model, int shape);

// ---- Appearance: all parameters that can be animated. The user gets a message if there is no such object

void VN_savekeyMaterial(__VN_Model *model);   // the current material
void VN_savekeyLTexture(__VN_Model *model);   // the first 2D texture of the current material
void VN_savekeyGTexture(__VN_Model *model);   // the current global 2D texture
void VN_savekeyLTexture3D(__VN_Model *model); // the solid texture of the current material
void VN_savekeyGTexture3D(__VN_Model *model);

// ---- Deformations, dynamics, fog

// For an active deformation along a curve, or over a surface. branch 1: that of the branch, else that of the node
void vn_savekeyFitAll(__VN_Model *model, int branch);
void vn_savekeyPFitAll(__VN_Model *model, int branch);
void VN_savekeyDynamicSetup(__VN_Model *model);  // whether the root of the chain is attached
void VN_savekeyPhysicalProps(__VN_Model *model); // elasticity and both frictions
void VN_depthFadingSaveKey();                    // values of VN_defaultControl; the scene owns the curves
void VN_layerFogSaveKey();

// ---- Changing existing keys

// To be called after models were transformed at a frame: gives the new values to the keys that the selected models have
// there. If two models are connected by a symmetry with half cycles, the keys of all cycles change, and are mirrored in
// every second one. transfo: VN_CNSMODE_SCALING, ROTATION or TRANSLATION; update: evaluates the scene if cycles were
// changed. Returns 1 if a key has changed
int VN_sceneKeyEdit(int transfo, int frame, int update);

// Switches a relation of the owner on or off between two times, in seconds; -HUGE_VALF and HUGE_VALF: for ever. This
// makes an activation curve when the relation is first switched off, and removes the curve when the relation is always
// on
void vn_relationActiveRangeSetKey(VN_ARelation *relation, __VN_Elem *owner, int chapter, float start,
                                  float end, int active);

// Switches it on or off for all times, in both copies of the relation
void vn_relationSetActive(const __VN_Elem *owner, VN_ARelation *relation, bool active);

// ---- Characters: the kinds of animation that are keyed

struct VN_DopeMode {
    int32_t scaling;
    int32_t rotation; // = 1
    int32_t translation;
    int32_t constraints;
    int32_t symmetry;
};
extern VN_DopeMode VN_dopeMode;

void VN_setRelDictFromDopeMode(); // sets the active types of relations, VN_reldictIsRelActive

// Sets keys for scaling, rotation and translation whose relations are active, or removes them. If the model has a
// symmetric partner, all half cycles get keys, for the two models in turn; keys on other frames get VN_KEY_PROPAGATED
enum : int { VN_SET_KEYS, VN_REMOVE_KEYS }; // values of `remove`
void VN_mdlCharDefineKey(__VN_Model *model, int frame, int remove);

// Applies an operation, VN_FcvOperation, with its values to the active curves of all elements whose workFlag is set
void dopePerformOperOnKeyInterval(VN_ElemDict *dict, int oper, float v1, float v2, float v3);
