#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;
struct VN_GrafList;
struct VN_MetaSystem;

void VN_dialogGrafNodeInfo(__VN_GrafNode *node); // the dialog of its kind
void VN_dialogSelectionInfo();                   // of the one selected
void VN_infoPoints(VN_GrafList *list);           // of the last selected node

// model null: the last selected node; contour -1 outer
void VN_dialogPointsInfo(VN_GrafList *list, __VN_Model *model, int contour);

// point of a Bezier spline, or of a face over all its contours
void VN_dialogBezierInfo(__VN_GrafNode *node, int point);
int VN_dialogShapeInfo(__VN_GrafNode *node); // shape chosen, from 0; -1 none
int VN_distanceInfo(VN_Event **event);       // 0: end the mode; may leave another event there, with VN_gotcha

// selected spline with an axis PLANE, not an object; 1 makes a new model; 0 cancelled
int VN_intersectionInfo(int insert);
void VN_dialogMetaballSettings(VN_MetaSystem *system); // null ignored
void VN_textureInfoDialogBox();

void VN_dialogRenderSetup(__VN_Model *model); // render properties of one model
void VN_dialPropDoModal();                    // render properties of all selected models

// texture coordinates of the selected mesh; 1 the global texture, 0 the local one
void DIALOGMeshUVTxtCoord(int global);
