#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;
struct VN_GrafList;
struct VN_MetaSystem;

// What the user learns about objects, and changes by numbers

void VN_dialogSelectionInfo();                   // of the one selected
void VN_dialogGrafNodeInfo(__VN_GrafNode *node); // the dialog of its kind

// ---- Parts of a model

void VN_infoPoints(VN_GrafList *list);                                         // of the last selected one, without its holes
void VN_dialogPointsInfo(VN_GrafList *list, __VN_Model *model, int contour); // model null: the last selected; contour -1 outer
void VN_dialogBezierInfo(__VN_GrafNode *node, int point); // of a Bezier spline, or of a face over all its contours
int VN_dialogShapeInfo(__VN_GrafNode *node);              // the shape chosen, from 0; -1 none
void VN_dialogMetaballSettings(VN_MetaSystem *system);    // null ignored

// ---- Looks

void VN_textureInfoDialogBox();
void DIALOGMeshUVTxtCoord(int global);        // texture coordinates of the selected mesh; 1 the global texture, 0 the local one
void VN_dialogRenderSetup(__VN_Model *model); // render properties
void VN_dialPropDoModal();                    // those of all selected models

// ---- Measures

int VN_distanceInfo(VN_Event **event); // 0: end the mode; may leave another event there, with VN_gotcha

// Where the selected spline meets a plane that is given by its axis. 1 makes a new model; 0 cancelled
int VN_intersectionInfo(int insert);
