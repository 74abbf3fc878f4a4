#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;
struct VN_GrafList;
struct VN_MetaSystem;

// The dialogs of "Info", which show objects in numbers, and let the user change them

void VN_dialogSelectionInfo();                   // for the selected object
void VN_dialogGrafNodeInfo(__VN_GrafNode *node); // opens the dialog for this kind of object

// ---- Parts of a model

void VN_infoPoints(VN_GrafList *list); // of the model selected last, without its holes
// Null: the model selected last. contour: curve of a face, numbered as in core/geometry/face.h
void VN_dialogPointsInfo(VN_GrafList *list, __VN_Model *model, int contour);
void VN_dialogBezierInfo(__VN_GrafNode *node, int point); // of a Bezier spline, or of all contours of a face
int VN_dialogShapeInfo(__VN_GrafNode *node);              // returns the shape that the user has chosen, from 0, or -1
void VN_dialogMetaballSettings(VN_MetaSystem *system);    // does nothing for null

// ---- Materials, textures and render properties

void VN_textureInfoDialogBox();
void DIALOGMeshUVTxtCoord(int global);        // of the selected mesh; 1: global texture, 0: local one
void VN_dialogRenderSetup(__VN_Model *model); // render properties of one model
void VN_dialPropDoModal();                    // render properties of all selected models

// ---- Measures

// 0: ends the mode. If the user has done something else, VN_gotcha is 1 and *event is that event
int VN_distanceInfo(VN_Event **event);

// Intersects the selected spline with a plane perpendicular to an axis, which the user chooses. insert 0: lists the
// points; 1: makes a copy of the spline with keys there. Returns 0 if no spline was selected, or the user has cancelled
int VN_intersectionInfo(int insert);
