#pragma once

#include <stdint.h>

#include "core/anim/attribute_value.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/system/vector.h"

enum VN_GeoTarget : int32_t;
enum VN_ModelType : int32_t;
enum VN_TrsfTarget : int32_t;
struct VN_AttGrpIndex;
struct VN_AttributeValue;
struct VN_ElemIdentity;
struct VN_HistCamera;
struct VN_HistGeometry;
struct VN_HistLight;
struct VN_HistParent;
struct VN_HistTransfo;
struct VN_HistValue;
struct VN_HistoryRecord;
struct VN_RGBA;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_UserNode;
struct kluster;

// 1 geometry and clusters: two records, one step; 4 clusters with user data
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

// A replay turns NODE_DELETED into NODE_ADDED, PARENTED into CUT, and back.
enum VN_HistoryKind : int32_t {
    VN_HIST_TRANSFORMATION,
    VN_HIST_GEOMETRY,
    VN_HIST_CAMERA,
    VN_HIST_LIGHT,
    VN_HIST_NODE_DELETED,
    VN_HIST_NODE_ADDED,
    VN_HIST_PARENTED,
    VN_HIST_CUT,
    VN_HIST_FCURVE,
    VN_HIST_VALUE = 10 // of the spreadsheet
};

// one saved state. The history owns it with all that data holds and, for NODE_DELETED, the node
struct VN_HistoryRecord {
    __VN_GrafNode *gn; // null for FCURVE and VALUE
    void *object;
    int32_t grafType; // what gn stood for
    int32_t elem;     // FCURVE: the curve's index in ANIMATION
    int32_t type;     // VN_HistoryKind
    void *data;
    VN_HistoryRecord *groupNext, *groupPrev; // the same step
    VN_HistoryRecord *stepNext, *stepPrev;   // only on a step's first record
};

// data by kind
struct VN_HistTransfo {
    int32_t branch, compensate;
    VN_TrsfTarget target;
    float values[9];     // scaling, angles, position (gtrs for role 3), or the 7 or 9 values of a deformation
    VN_Vector prefAngle; // of a joint
};

struct VN_HistGeometry {
    VN_ModelType type;
    VN_GeoTarget target;
    int32_t count;
    void **copies; // definitions or lattices
    void *orgdef;

    // target 4: the model's
    kluster *klusters, *vrtUserKl, *polUserKl;

    __VN_UserNode **vrtUserData, **polUserData;
};

struct VN_HistCamera {
    VN_Vector position, interest;
    float roll, nearPlane, farPlane, fov;
};

struct VN_HistLight {
    VN_Vector interest, position;
    float cone, spread, shadow;
    VN_RGBA color;
    VN_Vector areaScal, areaRot;
    float areaMatrix[4][4];
};

struct VN_HistParent {
    int32_t blocked;
    __VN_GrafNode *father;
};

// for 8 an fcurve
struct VN_HistValue {
    VN_ElemIdentity id;
    VN_AttGrpIndex attrib;
    VN_AttributeValue value; // a text in it is owned
};

extern int32_t VN_historyActive; // not 0 while a step is replayed or the scene API destroys an element

void VN_historySetActive(int on); // 0: the saves below record nothing and answer 0
int VN_historyOpenCluster();      // until the close all is one step; 0 open already: leave it open
int VN_historyCloseCluster();

// each save BEFORE its change
int VN_modelSaveHistoryTransform(__VN_GrafNode *node, int branch, int compensate, VN_TrsfTarget target);
int VN_modelSaveHistoryGeometry(__VN_GrafNode *node, VN_GeoTarget target);
int VN_modelSaveHistoryParenting(__VN_GrafNode *child, __VN_GrafNode *father, int cut);
int VN_cameraSaveHistory(__VN_GrafNode *node);
int VN_fcurveSaveHistory(__VN_Elem *elem); // the f-curve's own element in ANIMATION
int VN_sprdSaveHistory(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index);
int VN_grafnodeSaveHistoryDelete(__VN_GrafNode *node); // takes the node; 0: disposed of at once
int VN_historyUndoRedo(int redo);
void VN_historyDispose();
void VN_historySetup(); // dialog
int VN_lightSaveHistory(__VN_GrafNode *node);
