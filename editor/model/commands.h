#pragma once

#include <stdint.h>

#include <string>

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;

// Commands on the models of the scene that need no dialog of their own.

// The next click in a view, with the left or the middle button. Null: given up with the right one, or by another kind of
// event, which is left to the module with VN_gotcha 1
VN_Event *vn_nextPick();

// ---- Hierarchies

void VN_doFather(VN_Event *event);                          // the user picks child and parent
int vn_modelMayJoin(__VN_Model *father, __VN_Model *child); // 0 refused; asks and tells the user
int vn_nullMakesSurface(const __VN_Model *model);           // 1: a surface follows the curves below it
void VN_cutSelected();                                      // from their parents

// Its keys or formulas tell its place below its parent, whichever that is: a new one takes them along
bool vn_isKeyedBelowParent(const __VN_Model *model);

// ---- Selected models

void VN_deleteSelection(int noQuestions);
void vn_nameDeletion(const std::string &what); // as undo tells it, once something has gone
enum VN_FreezeKind : int {
    VN_FREEZE_ALL,
    VN_FREEZE_SCALING,
    VN_FREEZE_ROTATION,
    VN_FREEZE_TRANSLATION,
    VN_FREEZE_CONSTRUCTION // forgets from what the models were made
};
void vn_freezeSelection(int kind); // VN_FreezeKind

// All of its place goes into its points, which stay where they are. false: it can't, and the user knows why
bool vn_freezePlace(__VN_GrafNode *node);

// ---- Tags of points and marks of edges, at the pointer or in a rectangle that the user drags. The event's button sets, clears
// ---- or toggles

enum VN_TagType : int32_t { VN_TAGTYPE_POINT, VN_TAGTYPE_U, VN_TAGTYPE_V }; // the point, its line along U, along V
void VN_mdltag(VN_Event *event, VN_TagType type);
void VN_tagRect(VN_Event *event);

void VN_mtrEdge(VN_Event *event, int flag); // a bit of its flags
void VN_mtrRectEdge(VN_Event *event, int flag);
