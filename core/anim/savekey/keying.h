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

// What the sources of save key share. A command is a list of attributes: each is keyed with what its record has now, read
// from where its curves write it (attribute_value/curve_target.h). So a new parameter is keyed by a word in a list; one of a
// material or texture, without any.

void vn_keyCurve(fcurve *fcv, float value); // null ignored

// The object gets what the key will give: an angle in degrees may come back as its neighbour
void vn_keyParameter(__VN_Elem *elem, void *object, int fcvType, float value);

// object: of the element, or for the scene its render control. Attributes that the object lacks are left out
void vn_keyAttributes(__VN_Elem *elem, void *object, std::initializer_list<int> attributes);
void vn_keyAll(__VN_Elem *elem, void *object, VN_ChapKind chapter); // that the user can animate

// VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION
void vn_keyPlacement(__VN_Model *model, int attribute);
VN_Vector vn_placementInKeys(__VN_Model *model, int attribute); // what such keys hold now

float vn_keyOfVisibility(const __VN_GrafNode *node); // 1 shown, 0 hidden or null

// ---- Where an item is: on a path, or by curves of its translation. `record` is what a node of that type shows

// False when it is placed the other way, or its path can't take a point; the user is told
bool vn_mayKeyTranslation(void *record, VN_GrafType type);
bool vn_mayKeyOnPath(void *record, VN_GrafType type);

// The item's position becomes a point of its path, which is made when missing, with a key for it on this curve
fcurve *vn_keyOnPath(void *record, VN_GrafType type, int link);

// 1 the item has explicit curves of its translation
bool vn_isKeyedByTranslation(void *record, VN_GrafType type);
