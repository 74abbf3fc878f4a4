#pragma once

#include <vector>

struct VN_ARelation;
struct VN_ElemDict;
struct __VN_Elem;

// Symmetries are stored as a relation from the model that was selected to the one that was picked, which leads. But the
// selected model leads if it is the only one with animation, and while the user moves it.
bool vn_leadsByAnimation(VN_ElemDict *dict, __VN_Elem *model, __VN_Elem *partner);

// While an object of this class lives, relations of symmetries go from the follower to the leader, like those of all
// other constraints. So sorting puts a follower after its leader and before all that depends on the follower.
class vn_LeadersFirst
{
  public:
    enum Rule { ANIMATED_LEAD, SELECTED_LEAD };

    vn_LeadersFirst(VN_ElemDict *dict, Rule rule);
    ~vn_LeadersFirst() { giveUp(); }
    vn_LeadersFirst(const vn_LeadersFirst &) = delete;

    // Restores the stored direction of all relations, since a leader may depend on its follower. Returns false if
    // nothing was changed
    bool giveUp();

  private:
    struct ReversedRelation {
        VN_ARelation *stored, *copy; // at the leader and at the follower
        __VN_Elem *leader, *follower;
    };

    VN_ElemDict *const dict;
    std::vector<ReversedRelation> turned;
};
