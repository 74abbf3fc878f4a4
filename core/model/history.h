#pragma once

#include <stdint.h>

#include "core/model/model_types.h"

enum VN_GrafType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct fcurve;
struct VN_AttGrpIndex;
struct VN_ElemIdentity;
struct VN_NamedSelection;

// The undo history of the process. A command saves what it is about to change, then changes it. Undo exchanges the
// saved state with the present one, so that the same step can be redone. A command that saves several things makes one
// step of them:
//
//     const int opened = VN_historyOpenCluster();
//     VN_modelSaveHistoryTransform(node, VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
//     VN_modelSetState(model, &scaling, &rotation, &translation);
//     if (opened)
//         VN_historyCloseCluster();
//
// The functions that save return 1 if they saved something. They save nothing while the history is off or replays a
// step; the command goes on all the same.
//
// All steps belong to one scene: the one in which a command began or the history was switched on. Changes that effects
// make to scenes of their own are never saved.
//
// For each action of the user the modules' client opens a step (vn_historyBeginCommand), and compares the scene before
// and after it. So a command has to save only what it does to objects that were there before: to the place and geometry
// of models, what deforms them, their parents, their display, and waves. All else is found by the comparison
// (history/scene_changes.h), or saved by the functions through which it is changed. The sanitized build reports changes
// that no command has saved.
//
// - Values that come from evaluating the scene are no changes: core/database/known_values.h tells them from the user's.
// - Deleted objects stay in the history with all their ties to other objects (history/ties.cpp), until their step is
//   dropped.
// - Surfaces made from other models would move twice with a group: by themselves, and because those models move. So
//   they are made in a frame that moves with the group or the selection (core/construction/surface_frame.h).
// - Surfaces that follow other models would lose a user's edits at the next update. So an edit ends the relation, in
//   the same step (core/construction/live_surface.h).

// Which part of a model's geometry is saved. WITH_CLUSTERS: geometry and clusters in one step, with the points of a
// skin that joints hold. Clusters are saved with the user data of points and polygons
enum VN_GeoTarget : int32_t {
    VN_GEOTARGET_GEOMETRY,
    VN_GEOTARGET_WITH_CLUSTERS,
    VN_GEOTARGET_NODE_LATTICES,
    VN_GEOTARGET_BRANCH_LATTICES,
    VN_GEOTARGET_CLUSTERS
};

enum VN_TrsfTarget : int32_t {
    VN_TRSFTARGET_MODEL,
    VN_TRSFTARGET_CURVE_DEFORM,
    VN_TRSFTARGET_SURFACE_DEFORM
};

extern int32_t VN_historyActive; // not 0 while a step is replayed or the scene API destroys an element

void VN_historySetActive(int on); // 0: nothing is saved, undone or redone
int VN_historyOpenCluster();      // begins a step that lasts until the close; 0: one is open, don't close it
int VN_historyCloseCluster();
bool vn_historyClusterIsOpen(); // true: a step is open, into which all its changes have to be saved

// Begins one action of the user, like a menu choice, a button or a press: all that follows from it is one step. Returns
// false if another one is under way; then don't end it. Undo shows `name` to the user, for example "Parent" or
// "Surface, Revolution"
bool vn_historyBeginCommand(const char *name);
void vn_historyEndCommand();
bool vn_historyTakeBackCommand(); // ends the command and undoes all of it; false: a part couldn't be undone
void vn_historyNextStep(); // for dialogs with an "Undo" of their own: further changes can be undone alone
void vn_historyForgetChanges(); // for changes that only follow from a preference: the command makes no step of them
void vn_historyForgetUndone(); // drops what can be redone, for example after the cancel of such a dialog
void vn_historySaveDopeZone(); // before the zone moves along with its keys

// Gives the step saved last a better name: "move" of "arm2", or of 3 objects. node null: `what` is the whole name
void vn_historyNameStep(const char *what, const __VN_GrafNode *node = nullptr, int count = 0);
void vn_historyNoteNew(__VN_GrafNode *node); // called by the graph list for each new node

// Call this after a deletion: it names an object that has lost formulas, because they read what was deleted
void vn_historyTellLostFormulas();

// When a model is placed anew, its sons can follow it or keep their place in the world, and so can its points
// (vn_PointsPlace)
enum vn_SonsPlace : int { VN_SONS_STAY, VN_SONS_FOLLOW };

// `branch` is a vn_SonsPlace, `compensate` a vn_PointsPlace. For curve and surface deformations `branch` chooses
// between the node's and the branch's
int VN_modelSaveHistoryTransform(__VN_GrafNode *node, int branch, int compensate, VN_TrsfTarget target);
int vn_modelSaveHistoryPoints(__VN_GrafNode *node); // for commands that only move points
int VN_modelSaveHistoryGeometry(__VN_GrafNode *node, VN_GeoTarget target);

enum vn_ParentingChange : int32_t { VN_SAVE_JOIN, VN_SAVE_CUT }; // for `cut`

// Also saves which points joints hold, if parenting binds them or lets them go
int VN_modelSaveHistoryParenting(__VN_GrafNode *child, __VN_GrafNode *father, int cut);

// Call it before lattices, curve or surface deformations of a model are added, removed or switched. Undo brings them
// back with their keys
bool vn_modelSaveHistoryDeformers(__VN_GrafNode *node);

bool vn_envelopeSaveHistoryWeights(__VN_GrafNode *envelope); // which points the joints of an envelope hold

// Call it before a model is deleted, alone or with its branch, from a hierarchy with skins. Also releases the model
// from the skins
void vn_envelopeReleaseDeleted(__VN_GrafNode *node, bool branch);
bool vn_grafnodeSaveHistoryDisplay(__VN_GrafNode *node); // before a command hides the object
void vn_waveSaveHistory(__VN_GrafNode *node);            // place and settings of a wave

// These do nothing and return 0, as the comparison finds what they announce
int VN_cameraSaveHistory(__VN_GrafNode *node);
int VN_lightSaveHistory(__VN_GrafNode *node);
int VN_fcurveSaveHistory(__VN_Elem *elem);

// These are called by the functions through which all such changes go. They only save while a command is under way
void vn_modelSaveHistoryMaterials(__VN_Model *model); // before materials of the model or its polygons change
void vn_modelSaveHistoryShapes(__VN_Model *model);   // before a key is added, changed or removed; once a step
void vn_modelSaveHistoryClusters(__VN_Model *model); // before keys of its clusters change or are removed
void vn_modelSaveHistoryLattices(__VN_Model *model); // before keys of its lattices change or are removed
void vn_modelSaveHistoryBlending(__VN_Model *model); // the way in which its shapes are blended
void vn_modelSaveHistorySkeleton(__VN_Model *model); // before its branch becomes a skeleton, or ceases to be
void vn_nselectionSaveHistory(const VN_NamedSelection *selection); // before it is changed or deleted
void vn_elementSaveHistoryName(__VN_Elem *elem, int chapter);      // before it is renamed
void vn_sceneSaveHistoryName(); // before the scene is renamed, with the names that contain the scene's

void vn_modelSaveHistoryTextures(__VN_Model *model);          // before a texture is added or removed
void vn_materialSaveHistoryTextures(__VN_Material *material); // the same for a material
bool vn_textureSaveHistoryDelete(__VN_LclMap *texture);       // true: the history now owns the texture
bool vn_textureSaveHistoryDelete(__VN_Texture3D *texture);

int VN_sprdSaveHistory(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
bool vn_materialSaveHistoryDelete(__VN_Material *material); // before it is deleted; false: nothing was saved
void vn_materialSaveHistoryNode(__VN_Material *material);   // before only its node is removed, as in merges
bool vn_waveSaveHistoryDelete(__VN_GrafNode *node);         // before the wave is deleted
void vn_grafnodeSaveHistoryTies(__VN_GrafNode *node);       // before any other part of the deletion
int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node);      // takes the node over; 0: it was freed at once

bool vn_grafnodeSaveHistoryAdd(__VN_GrafNode *node); // after the node was added: undo removes it

enum vn_Replay : int32_t { VN_UNDO, VN_REDO }; // for `redo`
int VN_historyUndoRedo(int redo);              // 1: a step was replayed
void vn_historyUndoCommand();                  // for the user: the status line names the undone step
void vn_historyRedoCommand();
void VN_historyDispose();
void vn_historyEndOfScene(int dictIndex); // the scene is emptied, loaded or destroyed: drops its steps
void vn_historySetLevels(int levels);     // number of steps that are kept, at least 1
int vn_historyLevels();
int vn_historySteps(); // number of steps that can be undone
bool vn_historyIsActive();
