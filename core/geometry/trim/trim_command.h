#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum surfaceOpType : int32_t;
struct Trim;
struct TrimArrows;
struct TrimCommand;
struct VN_Dvector;
struct VN_Event;
struct VN_NurbsSegments;
struct __VN_Dialog;
struct __VN_Model;
struct __VN_NurbsCrv;
struct __VN_Textnode;

// two, one an operation, kept for the process's life. Choices hold item numbers of dialog 1565
struct TrimCommand {
    __VN_Model *target, *source, *curve;
    int32_t methodItem;         // = 14 parallel, 23 perspective
    int32_t directionItem;      // = 6; 4 x, 5 y, 6 z, 7 custom
    VN_Dvector customDirection; // =
    int32_t centreItem;         // = 15 origin, 16 custom
    VN_DblPnt customCentre;
    int32_t frameItem;  // = 24 local, 25 global
    int32_t regionItem; // = 28 hole, 29 intersection, 30 union
    int32_t step;
    int32_t nbChains;
    __VN_Textnode *chains; // owned
    int32_t nbSelected;
    int16_t *selection; // owned, rising
    TrimArrows *arrows; // owned
    Trim *trim;         // owned, while the dialog is open
    __VN_Dialog *dialog;
    surfaceOpType operation;
};

struct TrimArrows {
    __VN_NurbsCrv *curve;
    float inverseCurveMatrix[4][4], surfaceToCurve[4][4];
    double length; // = 1000
    VN_DblPnt samples[5];
    VN_DblPnt centroid;
    VN_NurbsSegments *lines; // owned, also in the curve's auxRef
};

// The 13 status texts are one table.

void VN_nurbsTrimOrProj(surfaceOpType op);                     // menu command
void VN_nurbsDelTrimOrProj(VN_Event *event, surfaceOpType op); // a click
