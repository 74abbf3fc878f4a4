#pragma once

#include <vector>

#include "core/anim/updlist.h"
#include "core/database/saved_state.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct VN_ElemDict;

// A model comes to rest on a plane by its lowest part, and carries all others along. Those that something holds elsewhere, as
// a foot with keys, then go back, and another part may be the lowest. Both are done in turns:
//
//     vn_Resting resting(list, plane);
//     for (run(plane); resting.hasMoved(); run(plane))
//         std::ranges::for_each(resting.parts(), run);
//
// Where it rests by what is held itself, that has no end: then all of it is carried as it stood at first. In between, it goes
// back by as much of its way as was in vain. So it rises and sinks smoothly while it passes from one to the other.
class vn_Resting
{
  public:
    vn_Resting(VN_UpdList *list, int node);

    bool hasMoved(); // so that its parts are due again
    const std::vector<int32_t> &parts() const { return nodes; }

  private:
    VN_UpdList *const list;
    const int element;
    __VN_Model *const model;
    const VN_Vector begun; // in the world, as the next two
    VN_Vector place, way = {};
    int rounds = 0;
    std::vector<int32_t> nodes;
};

// Those that are due once more after the last node of their head: its limits and formulas win over the plane
std::vector<int32_t> vn_partsLeftBehind(VN_UpdList *list, int node);

// A plane lays a model down from where the user had it, each time anew. So a frame doesn't depend on the one before. The first
// function is called before a list is evaluated, the other after each of its nodes
void vn_restTakeBack(VN_UpdList *list, float time);
void vn_restNote(const VN_UpdNode &node);

// Once the whole scene has been sorted: who has lost his plane stays where he lies, and another may get a lost one's address
void vn_restForgetOthers(VN_UpdList *list);

// A model's translation as the user has it. Scenes are saved with it, and so their frames are the same after a load
VN_Vector vn_placeBeforePlane(VN_ElemDict *dict, __VN_Model *model);

// Whose place stands in the description of the scene: heads, and who rests on a plane below them. A hierarchy's own file has him
// where he lies
bool vn_isPlacedByScene(const __VN_Elem *model);

// Whom the user has moved since the last evaluation, with nothing but what follows him: from now on he comes from there. Called
// before undo keeps what there is
void vn_restNoteMoved(VN_ElemDict *dict);

// Who has got another father, and by that another translation, comes from the same place in the world. `change`: from the former
// axes into the new ones
void vn_restTakeAlong(const __VN_Model *model, VN_Vector formerTranslation, const float change[4][4]);

// For undo, which has put models where they lay: with where they came from
void vn_restExchange(VN_ElemDict *dict, vn_Rests &others);
