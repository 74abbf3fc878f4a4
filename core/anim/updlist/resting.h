#pragma once

#include <vector>

#include "core/anim/updlist.h"
#include "core/database/saved_state.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct VN_ElemDict;

// Puts a model on a plane, on which it rests with its lowest part. All other parts are moved with it. Parts that are
// held elsewhere, like a foot with keys, then go back, and another part may be the lowest. So both steps are repeated:
//
//     vn_Resting resting(list, plane);
//     for (run(plane); resting.beginNextRound(); run(plane))
//         std::ranges::for_each(resting.parts(), run);
//
// If the lowest part is itself held elsewhere, this wouldn't end: then the whole model is moved as it was at the start.
// In between, it is moved back by the share of its way that had no effect. So it rises and sinks smoothly when the
// lowest part changes.
class vn_Resting
{
  public:
    vn_Resting(VN_UpdList *list, int node);

    bool beginNextRound(); // true: parts() have to be evaluated again
    const std::vector<int32_t> &parts() const { return nodes; }

  private:
    VN_UpdList *const list;
    const int element;
    __VN_Model *const model;
    const VN_Vector start; // in the world, like `position` and `offset`
    VN_Vector position, offset = {};
    int rounds = 0;
    std::vector<int32_t> nodes;
};

// Parts that have to be evaluated again after the last node of the model that rests, since its limits and expressions
// have moved it off the plane
std::vector<int32_t> vn_partsLeftBehind(VN_UpdList *list, int node);

// A model is put on its plane, or within its limits, from the position that the user gave it, so that a frame doesn't
// depend on the one before. Call the first function before a list is evaluated, and the second after each of its nodes
void vn_restSetUsersPositions(VN_UpdList *list, float time);
void vn_restNotePosition(const VN_UpdNode &node);
// Whether such a model is where the last evaluation has put it
bool vn_restIsUnchanged(const VN_UpdNode &node);

// To be called after the whole scene was sorted. Models that no longer have a plane or limits stay where they are.
// Their records are dropped, since another model may get the same address
void vn_restForgetUnused(VN_ElemDict *dict);

// The translation that the user gave the model. It is saved with the scene, so that frames are the same after a load
VN_Vector vn_usersTranslation(VN_ElemDict *dict, __VN_Model *model);

// The translation that curves or a path gave the model before its plane or limits moved it. If the user has moved it
// since, or if nothing holds it: its present one
VN_Vector vn_positionInCurves(const __VN_Model *model);
void vn_restNoteKeyed(const __VN_Model *model); // its curves now contain its present translation

// Whether the scene file stores the model's position: for roots, and for models below them that rest on a plane or have
// limits. The file of their hierarchy only has the position there. Hands and feet have goals instead
bool vn_isPlacedByScene(const __VN_Elem *elem);

// Takes the present position of models that the user has moved since the last evaluation as the one that the user gave
// them. Call it before undo saves the present state
void vn_restNoteMoved(VN_ElemDict *dict);

// To be called after a model got another father, and with it another translation. Converts the position that the user
// gave it; `change`: from the former axes to the new ones
void vn_restChangeFather(const __VN_Model *model, VN_Vector formerTranslation, const float change[4][4]);

// For undo, after it has put models back on their planes: exchanges the positions that the user gave them
void vn_restExchange(VN_ElemDict *dict, vn_Rests &others);
