#pragma once

#include <stdint.h>

#include <initializer_list>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;

// Shared by the sources of save key. A command is a list of attributes. Each gets a key with its present value, which
// is read from where the curves write it (attribute_value/curve_target.h). So a new parameter only has to be added to a
// list; for materials and textures not even that.

void vn_keyCurve(fcurve *fcv, float value, int frame); // null is ignored

// Also sets the value in the object. An angle may come back as an equal one, so it is set to the value of the key
void vn_keyParameter(__VN_Elem *elem, void *object, int fcvType, float value, int frame);

// object: that of the element, or for the scene its render control. Attributes that the object doesn't have are left
// out
void vn_keyAttributes(__VN_Elem *elem, void *object, std::initializer_list<int> attributes);
void vn_keyAll(__VN_Elem *elem, void *object, VN_ChapKind chapter); // all attributes users can animate

// attribute: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION
void vn_keyPlacement(__VN_Model *model, int attribute);
void vn_keyPosition(__VN_Model *model); // by curves of its translation if they place it, else on its path
VN_Vector vn_placementForKeys(__VN_Model *model, int attribute); // the present value for such keys

// To be called when the model's present position is keyed. The goal of an effector may have been out of reach, and
// limits may have moved a model: without this call, these former values would seem to be a pose without a key
void vn_notePositionKeyed(__VN_Model *model);

float vn_keyOfVisibility(const __VN_GrafNode *node); // 1: shown, 0: hidden or null

// ---- The position of an item: on a path, or by curves of its translation. `record` is what a node of that type shows

// Whether the item can get a key by curves, or on a path. If not, because it is placed in the other way or its path
// can't get another point, the user gets a message
bool vn_mayKeyTranslation(void *record, VN_GrafType type);
bool vn_mayKeyOnPath(void *record, VN_GrafType type);

// Adds the item's position as a point of its path, which is made if it is missing, and a key for it to the path curve.
// Returns this curve
fcurve *vn_keyOnPath(void *record, VN_GrafType type, int link);

// Whether curves of its translation place the item now
bool vn_isKeyedByTranslation(void *record, VN_GrafType type);
