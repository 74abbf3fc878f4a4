#pragma once

#include <string>

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_HierAnim;
struct __VN_Elem;
struct __VN_Material;
struct __VN_Model;

// VN_elemdictReadElements for a scene that joins another one, whose views and shaders stay
void vn_elemdictReadBeside(VN_ElemDict *dict, VN_DbInfo *db);

// Steps of VN_elemdictReadElements (elemdict.h), which gives the elements of a load their objects

// The element has just got the hierarchy of its file. Each element below it gets the node of its name, and all of
// them know each other; a warning for one that has no node
void vn_elemdictBindModelElems(VN_ElemDict *dict, __VN_Elem *root);

// After all of them were read: the elements of models hang together as the models do
void vn_elemdictFollowModels(VN_ElemDict *dict);

// One step of a walk over start, its subtree, and its later brothers with theirs. Null at the end
__VN_Model *vn_modelNextBeside(const __VN_Model *start, __VN_Model *model);

// The first node of that name that no element of this load has yet, in the order of such a walk. Null: none
__VN_Model *vn_modelFindNodeByName(VN_ElemDict *dict, __VN_Model *start, const char *name);

// "The model vase (MODELS/vase.1-0)", for messages
std::string vn_elementInWords(const VN_ElemDict *dict, int chapter, const __VN_Elem *elem);

// Its own points are as they were made for a missing file
bool vn_isDefaultCube(const __VN_Model *model);

// The material, its textures and its shaders get the elements that they lack
void vn_dbConvertMaterial2DB(__VN_Material *material);

// An animation or structure key file. Its curves are the caller's. Null, with a message: there is none
VN_HierAnim *vn_elemdictReadHierAnimFile(VN_ElemDict *dict, const char *path);

// Each curve in the record of an animation file that belongs to nobody gets an element of its own
void vn_expandAnimation(VN_ElemDict *dict, int file);
