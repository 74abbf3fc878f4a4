#pragma once

#include <vector>

struct VN_ARelation;
struct VN_ElemDict;
struct __VN_Elem;

// The relation of a symmetry goes from the model that was selected to the one that was picked. But the selected one
// leads where it alone is animated, and while the user moves it.
bool vn_leadsByAnimation(VN_ElemDict *dict, __VN_Elem *model, __VN_Elem *partner);

// While it lives, the relations go from the model that follows to the one that leads, as those of all other constraints
// do: so a sort puts the follower behind its leader, and before whatever depends on it.
class vn_LeadersFirst
{
  public:
    enum Rule { ANIMATED_LEAD, SELECTED_LEAD };

    vn_LeadersFirst(VN_ElemDict *dict, Rule rule);
    ~vn_LeadersFirst() { giveUp(); }
    vn_LeadersFirst(const vn_LeadersFirst &) = delete;

    // All go as they are stored again: a leader may depend on what follows it. False: they did
    bool giveUp();

  private:
    struct Turned {
        VN_ARelation *stored, *copy; // at the leader and at the follower
        __VN_Elem *leader, *follower;
    };

    VN_ElemDict *const dict;
    std::vector<Turned> turned;
};
