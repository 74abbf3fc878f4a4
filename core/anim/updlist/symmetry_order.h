#pragma once

#include <vector>

struct VN_ARelation;
struct VN_ElemDict;
struct __VN_Elem;

// Symmetries are stored as a relation from the model that was selected to the one that was picked, which leads. But the
// selected model leads if it is the only one with animation, and while the user moves it.
bool vn_leadsByAnimation(VN_ElemDict *dict, __VN_Elem *model, __VN_Elem *partner);

enum class vn_Leader { AS_STORED, ANIMATED, SELECTED };

// For a sort, adds relations of symmetries from the follower to the leader, like those of all other constraints. So
// sorting puts a follower after its leader and before all that depends on the follower. Returns the stored relations,
// which are switched off until the caller makes them active again
std::vector<VN_ARelation *> vn_addTurnedSymmetries(VN_ElemDict *dict, vn_Leader rule);
