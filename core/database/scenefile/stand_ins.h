#pragma once

#include <stdint.h>

#include <unordered_set>

#include "core/model/model_types.h"

struct VN_DbInfo;
struct VN_ElemDict;
struct __VN_Elem;
struct __VN_Model;

// Elements whose files can't be read here get default objects, called stand-ins. Until the user edits a stand-in, saves
// go on naming the element's file, so that users who can read the file find the element unchanged

constexpr int32_t VN_NEW_STAND_IN = 1; // __VN_Elem::standIn of elements that got one during the current load

// Changes that don't count as edits of a model: curves move models in each frame, and the description has the placement
constexpr uint32_t VN_ONLY_MOVED = VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION;

// Call it at the end of a load, when the scene was evaluated. Later differences from this state count as edits
void vn_noteStandIns(VN_ElemDict *dict);

// The elements with unedited stand-ins, which a save into this database leaves as they are. Null: any database
std::unordered_set<const __VN_Elem *> vn_untouchedStandIns(VN_ElemDict *dict, const VN_DbInfo *db);

// Whether the element has an unedited stand-in, or belongs to its file. Such an element can't be renamed, or its file
// wouldn't be found
bool vn_isNamedByUnreadFile(VN_ElemDict *dict, int chapter, const __VN_Elem *elem);

// Whether the model is an unedited default model. Objects that depend on the real model aren't updated then
bool vn_isStandIn(__VN_Model *model);
