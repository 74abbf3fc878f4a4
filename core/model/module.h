#pragma once

struct __VN_GrafNode;

enum VN_FreezeKind : int {
    VN_FREEZE_ALL,
    VN_FREEZE_SCALING,
    VN_FREEZE_ROTATION,
    VN_FREEZE_TRANSLATION,
    VN_FREEZE_CONSTRUCTION // forgets from what the models were made
};
using VN_SwitchedFunc = void (*)();

// keeps its place; models, nodes and elements
void VN_modelCreateParent(__VN_GrafNode *father, __VN_GrafNode *child, int selectFather);

// A new object joins its father where it stands, whether or not what the user parents keeps its place
void vn_modelJoinInPlace(__VN_GrafNode *father, __VN_GrafNode *child);
void vn_modelCutFromFather(__VN_GrafNode *node); // the reverse; VN_modelCut asks first
void VN_deleteAll(); // asks first, but not without a screen
void VN_updateDeformation(); // all models of the scene, selected or not

// Tags of points: of the selected models, in a rectangle that the user drags, or at the pointer, where on a surface the
// point's line may come along. The event's button sets, clears or toggles
void VN_tagAll();
void VN_tagClear(int saveHistory);
void VN_tagInverse();
