#pragma once

#include <stdint.h>

#include <unordered_set>

#include "core/model/model_types.h"

struct VN_DbInfo;
struct VN_ElemDict;
struct __VN_Elem;
struct __VN_Model;

// Elements whose files can't be read here have default objects. As long as nobody edits these, saves go on naming the files:
// whoever may read them has them back

constexpr int32_t vn_newStandIn = 1; // __VN_Elem::standIn of one that the load under way has made

// Curves move models with each frame, and that is marked as a change, too. The scene's description has where they are
constexpr uint32_t vn_onlyMoved = VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION;

// At the end of a load, once the scene was evaluated: that is how they are until somebody edits them
void vn_noteStandIns(VN_ElemDict *dict);

// Those that a save into that database leaves as they are. Null: into any
std::unordered_set<const __VN_Elem *> vn_untouchedStandIns(VN_ElemDict *dict, const VN_DbInfo *db);

// Such an element, or what lies in its file: under another name nobody would find it
bool vn_isNamedByUnreadFile(VN_ElemDict *dict, int chapter, const __VN_Elem *elem);

// Nobody has edited this default model. What follows the one of the file waits for it
bool vn_isStandIn(__VN_Model *model);
