#pragma once

#include <stdint.h>

struct VN_Event;

// The commands of the Motion module, as its menus call them (editor/ui/module/motion.cpp).

bool vn_severalSelected(); // objects; the user is told to select one

// ---- Paths: the curve that was clicked. The selected object gets on it, by percents or frame by frame

void vn_pickPath(VN_Event *event);
void vn_pickTrajectory(VN_Event *event);
void vn_replacePath(VN_Event *event); // of all selected objects that have one
void vn_pathTiming();
void vn_showPathOfSelected(int display); // VN_ShowState
void vn_translationsToTrajectories();

void vn_copyExpressions(VN_Event *event); // of the object that was clicked, to the selected ones

// ---- Keys

void vn_saveKeys(VN_Event *event);       // what the selected objects are now, at the current frame
void vn_saveLinkedKeys(VN_Event *event); // likewise, tied to the point of the path
void vn_saveNodeOrBranchKeys(VN_Event *event);
void vn_frameKeysClick(VN_Event *event); // of the selected object: copies, cuts or pastes, by the button
void vn_setKeyTypes(int type);           // VN_KeyType; of all keys of the selected objects
void vn_freeKeysAtFrame();               // only those at the current frame, which become free-form

// ---- F-curves of the selected objects, by the menus that say of which parameters

extern int32_t vn_selectsBranches;     // selecting curves counts what a branch has selected too
void vn_selectCurves(VN_Event *event); // into the editor
void vn_resetCurves(VN_Event *event);  // away
void vn_copyCurves(VN_Event *event, int menu, int choice); // those of the object that was clicked

// ---- Shapes, clusters and lattices of the selected model

void vn_shapeDialog();
void vn_shapeKeyClick(VN_Event *event); // the shape of the model that was clicked
void vn_shapeInterpolation(int kind);   // VN_ShapeInterpolation
void vn_clusterDialog();
void vn_saveClusterKey();
void vn_deleteClusterAnimation();
void vn_clusterInterpolation(int kind); // likewise
void vn_stepClusterKey(int next);       // shows the next key, or the one before
void vn_deleteClusterKey();             // the one that is shown
void vn_stepLatticeKey(int next);
void vn_deleteLatticeKey();
void vn_boxWithNewBounds(int on); // the selected model; on 0: it is shown as it is
void vn_boxAllWithNewBounds(int on);
