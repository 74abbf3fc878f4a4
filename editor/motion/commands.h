#pragma once

#include <stdint.h>

struct VN_Event;

// The commands of the Motion module, as its menus call them (editor/ui/module/motion.cpp).

bool vn_refusesSeveral(); // true if several objects are selected; then asks the user to select only one

// ---- Paths. The clicked curve becomes the path of the selected object

void vn_pickPath(VN_Event *event);       // keys tell how many percent of the path are covered
void vn_pickTrajectory(VN_Event *event); // the path has a point for each frame
void vn_replacePath(VN_Event *event);    // for all selected objects that have a path
void vn_pathTiming();
void vn_showPathOfSelected(int display); // VN_ShowState
void vn_translationsToTrajectories();

void vn_copyExpressions(VN_Event *event); // from the clicked object to the selected ones

// ---- Keys

void vn_saveKeys(VN_Event *event);       // the current state of the selected objects at the current frame
void vn_saveLinkedKeys(VN_Event *event); // likewise; keys of a path stay linked to its points
void vn_saveNodeOrBranchKeys(VN_Event *event);
void vn_frameKeysClick(VN_Event *event); // selected object: left copies, middle cuts, right pastes
void vn_setKeyTypes(int type);           // VN_KeyType; for all keys of the selected objects
void vn_freeKeysAtFrame();               // makes the keys at the current frame free-form

// ---- F-curves of the selected objects. The menu and entry of the event say which parameters are meant

extern int32_t vn_selectsBranches;     // vn_selectCurves includes all members of selected branches
void vn_selectCurves(VN_Event *event); // shows them in the f-curve editor
void vn_resetCurves(VN_Event *event);  // deletes them
void vn_copyCurves(VN_Event *event, int menu, int choice); // copies those of the clicked object

// ---- Shapes, clusters and lattices of the selected model

void vn_shapeDialog();
void vn_shapeKeyClick(VN_Event *event); // uses the shape of the clicked model
void vn_shapeInterpolation(int kind);   // VN_ShapeInterpolation
void vn_clusterDialog();
void vn_saveClusterKey();
void vn_deleteClusterAnimation();
void vn_clusterInterpolation(int kind); // VN_ShapeInterpolation
void vn_stepClusterKey(int next);       // next 0: shows the previous key
void vn_deleteClusterKey();             // deletes the key that is shown
void vn_stepLatticeKey(int next);
void vn_deleteLatticeKey();
void vn_boxWithNewBounds(int on); // 1: shows the selected model as a box
void vn_boxAllWithNewBounds(int on);
