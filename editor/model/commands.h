#pragma once

#include <stdint.h>

#include <string>

#include "core/dialog/on_screen.h" // VN_pickGrafNode

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;

// Commands on the models of the scene that need no dialog of their own.

// Waits for the next click in a view with the left or the middle button. Returns null if the user cancels with the
// right button, or if another kind of event comes: that one is left to the module, with VN_gotcha set to 1.
VN_Event *vn_nextPick();

// Call this after a command has changed a model's points: brings deformers, bounds and envelope up to date, and marks
// the model as changed for its file. The user decides how the points of a skin are assigned to its joints.
void vn_finishModelEdit(__VN_Model *model);

// ---- Hierarchies

void VN_doFather(VN_Event *event);                           // the user picks child and parent
bool vn_modelMayJoin(__VN_Model *father, __VN_Model *child); // false: refused. Asks and informs the user.
bool vn_nullMakesSurface(const __VN_Model *model);           // true: a surface follows the curves below it
void VN_cutSelected();                                       // cuts the selected models from their parents

// Returns whether keys or formulas set the model's place relative to its parent. They then apply below a new parent,
// too.
bool vn_isKeyedBelowParent(const __VN_Model *model);
bool vn_hasPlacementKeys(const __VN_Model *model); // without formulas

// ---- Selected models

void VN_deleteSelection(int noQuestions);
void vn_nameDeletion(const std::string &deleted); // names the deletion for undo, once something is deleted
enum VN_FreezeKind : int {
    VN_FREEZE_ALL,
    VN_FREEZE_SCALING,
    VN_FREEZE_ROTATION,
    VN_FREEZE_TRANSLATION,
    VN_FREEZE_CONSTRUCTION // forgets from what the models were constructed
};
void vn_freezeSelection(int kind); // VN_FreezeKind

// Moves the model's whole transformation into its points, which stay where they are. Returns false if that isn't
// possible; the user has been told why.
bool vn_freezeTransformation(__VN_GrafNode *node);

// ---- Tags of points and flags of edges, at the pointer or in a rectangle that the user drags. The button of the event
// ---- sets, clears or toggles them

// A point, or its row along U or V
enum VN_TagType : int32_t { VN_TAGTYPE_POINT, VN_TAGTYPE_ALONG_U, VN_TAGTYPE_ALONG_V };
void VN_mdltag(VN_Event *event, VN_TagType type);
void VN_tagRect(VN_Event *event);

void VN_mtrEdge(VN_Event *event, int edgeFlag); // edgeFlag: a bit of the edge flags
void VN_mtrRectEdge(VN_Event *event, int edgeFlag);
