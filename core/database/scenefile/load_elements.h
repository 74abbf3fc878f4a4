#pragma once

#include <string>

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_HierAnim;
struct __VN_Elem;
struct __VN_Material;
struct __VN_Model;

// Does the work of VN_elemdictReadElements for a scene that is added to another one, whose views and shaders stay
void vn_elemdictReadAddedScene(VN_ElemDict *dict, VN_DbInfo *db);

// --- Steps of VN_elemdictReadElements (load_steps.h), which reads the objects of all loaded elements

// Call it after the hierarchy was read from the file of `root`. It gives each element below `root` the node with its
// name, and connects nodes and elements with each other. Elements without a node cause a warning
void vn_elemdictBindModelElems(VN_ElemDict *dict, __VN_Elem *root);

// Called after all files were read: gives the elements of models the same hierarchy as the models
void vn_elemdictFollowModels(VN_ElemDict *dict);

// The next model of a traversal of `start`, its descendants, and its later siblings with theirs. Null: end
__VN_Model *vn_modelNextWithSiblings(const __VN_Model *start, __VN_Model *model);

// The first node with this name that has no element from this load yet, in the order of vn_modelNextWithSiblings.
// Null: none
__VN_Model *vn_modelFindNodeByName(VN_ElemDict *dict, __VN_Model *start, const char *name);

// "The model vase (MODELS/vase.1-0)", for messages
std::string vn_elementInWords(const VN_ElemDict *dict, int chapter, const __VN_Elem *elem);

// Whether the model still has the points of the default object for missing files
bool vn_isDefaultCube(const __VN_Model *model);

// Adds missing elements for the material, its textures and its shaders
void vn_addMaterialElements(__VN_Material *material);

// Reads an animation or structure key file. The caller owns the curves. Null: failed, with a message
VN_HierAnim *vn_elemdictReadHierAnimFile(VN_ElemDict *dict, const char *path);

// Adds an element for each curve of an animation file that isn't used by any hierarchy
void vn_expandAnimation(VN_ElemDict *dict, int file);
