#pragma once

#include <stdint.h>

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

// The undo history of the process. A command saves what it is about to change, then changes it; one undo exchanges what
// was saved with what is there, so the same step can be done again. A command that saves several things makes one step of
// them:
//
//     const int opened = VN_historyOpenCluster();
//     VN_modelSaveHistoryTransform(node, 1, 0, VN_TRSFTARGET_MODEL);
//     VN_modelSetState(model, &scaling, &rotation, &translation);
//     if (opened)
//         VN_historyCloseCluster();
//
// The saves answer 1 when they saved something. While the history is off, or a step is replayed, they save nothing; a
// command goes on all the same.
//
// The steps belong to one scene, in which a command has begun or the history was switched on. What effects do to scenes of
// their own is never saved.
//
// The modules' client opens such a step for whatever the user does (vn_historyBeginCommand), and the objects that were
// made meanwhile go into it by themselves: a command has to save only what it changes of those that were there.

// What of a model's geometry. WITH_CLUSTERS: both in one step, and what joints hold of a skin. Clusters come with the user
// data of points and polygons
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
int VN_historyOpenCluster();      // until the close all is one step; 0 open already: leave it open
int VN_historyCloseCluster();
int vn_historyClusterIsOpen(); // whoever changes things for a command saves them into its step

// One choice, button or press of the user: all that comes of it is one step. 0: one is under way, leave it open. `name` is
// what undo tells, "Parent" or "Surface, Revolution"
int vn_historyBeginCommand(const char *name);
void vn_historyEndCommand();
bool vn_historyTakeBackCommand(); // ends it as if it had never been; false: something stays
void vn_historyNextStep();     // for dialogs with an "Undo" of their own: what comes now can be undone alone
void vn_historyForgetUndone(); // what such a dialog took back when it was cancelled can't be done again
void vn_historySaveDopeZone(); // before the zone goes along with its keys

// A better name for the step saved last: "move" of "arm2", or of 3 objects. node null: the name says it all
void vn_historyNameStep(const char *what, const __VN_GrafNode *node, int count);
void vn_historyNoteMade(__VN_GrafNode *node); // by the graph list: it is new

// branch 0: its sons keep their place in the world; compensate 1: so do its points. Of a deformation branch tells which
int VN_modelSaveHistoryTransform(__VN_GrafNode *node, int branch, int compensate, VN_TrsfTarget target);
int vn_modelSaveHistoryPoints(__VN_GrafNode *node); // before they move, and nothing else changes
int VN_modelSaveHistoryGeometry(__VN_GrafNode *node, VN_GeoTarget target);

// cut 0: they are joined. What skins and skeletons are bound to by it, or lose with it, comes along
int VN_modelSaveHistoryParenting(__VN_GrafNode *child, __VN_GrafNode *father, int cut);

// before lattices, curve or surface deformations of a model come, go or are switched, which then come back with their keys
int vn_modelSaveHistoryDeformers(__VN_GrafNode *node);

int vn_envelopeSaveHistoryWeights(__VN_GrafNode *envelope); // which points its joints hold

// before a model is deleted, alone or with its branch, from a hierarchy with skins: releases it from them, too
void vn_envelopeReleaseDeleted(__VN_GrafNode *node, int branch);
int vn_grafnodeSaveHistoryDisplay(__VN_GrafNode *node); // before a command hides it
int VN_cameraSaveHistory(__VN_GrafNode *node);
int VN_lightSaveHistory(__VN_GrafNode *node);
int vn_waveSaveHistory(__VN_GrafNode *node); // where it is, and its settings
int VN_fcurveSaveHistory(__VN_Elem *elem);   // the f-curve's own element in ANIMATION

// the f-curves that an element has, before some of them go. Not those of paths, shapes, clusters, lattices and waves
int vn_elementSaveHistoryCurves(__VN_Elem *elem, int chapter);

// Called where all such changes pass: it saves only for a command whose step is open
void vn_modelSaveHistoryMaterials(__VN_Model *model); // before it wears others, or its polygons do

void vn_modelSaveHistoryShapes(__VN_Model *model); // before a key comes, changes or goes; once for each step
void vn_modelSaveHistoryClusters(__VN_Model *model);      // before keys of its clusters go or change
void vn_modelSaveHistoryLattices(__VN_Model *model);      // before keys of its lattices go or change
void vn_modelSaveHistoryBlending(__VN_Model *model);      // of its shapes
void vn_modelSaveHistorySkeleton(
    __VN_Model *model);                          // before its branch becomes a skeleton, or ceases to be one
void vn_nselectionSaveHistory(const char *name); // before there is one of that name, or it changes or goes
void vn_itemSaveHistoryPath(void *item, VN_GrafType type);    // before it gets a path or leaves it
void vn_elementSaveHistoryName(__VN_Elem *elem, int chapter); // before it gets another
void vn_sceneSaveHistoryName(); // before it gets another, with those that follow from it

void vn_modelSaveHistoryTextures(__VN_Model *model);          // before it gets others or loses one
void vn_materialSaveHistoryTextures(__VN_Material *material); // likewise
int vn_textureSaveHistoryDelete(__VN_LclMap *texture); // 1: it has left the scene, and is the history's
int vn_textureSaveHistoryDelete(__VN_Texture3D *texture);

int VN_sprdSaveHistory(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
int vn_materialSaveHistoryDelete(__VN_Material *material); // before it is deleted
void vn_materialSaveHistoryNode(
    __VN_Material *material); // before it leaves the views alone, as merged ones do
int vn_waveSaveHistoryDelete(__VN_GrafNode *node);         // before it is deleted
void vn_grafnodeSaveHistoryTies(__VN_GrafNode *node);      // before all else of its deletion
int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node);     // takes the node; 0: disposed of at once

int vn_grafnodeSaveHistoryAdd(__VN_GrafNode *node); // after it was added: undo takes it away

int VN_historyUndoRedo(int redo); // 1 a step was replayed
void vn_historyUndoCommand();     // the user's: the status line tells what was undone
void vn_historyRedoCommand();
void VN_historyDispose();
void vn_historyEndOfScene(
    int dictIndex); // it is emptied, loaded or destroyed: its steps go, those of others stay
void vn_historySetLevels(int levels); // how many steps are kept, at least 1
int vn_historyLevels();
int vn_historySteps(); // that can be undone
int vn_historyIsActive();
