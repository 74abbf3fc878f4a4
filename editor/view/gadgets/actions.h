#pragma once

struct VN_ViewClick;

// The actions of the gadgets and parts of a view, for the table of gadgets

void vn_clickScene(VN_ViewClick *click); // passes the click to the running module
void vn_clickCameraControl(VN_ViewClick *click);
void vn_clickCurveList(VN_ViewClick *click);

void vn_clickSelect(VN_ViewClick *click);
void vn_clickTitle(VN_ViewClick *click);
void vn_clickMemoCamera(VN_ViewClick *click);
void vn_clickLayout(VN_ViewClick *click);
void vn_clickOneToOne(VN_ViewClick *click);
void vn_clickClip(VN_ViewClick *click);
void vn_clickDisplaySetup(VN_ViewClick *click);
void vn_clickDisplayMode(VN_ViewClick *click);
void vn_clickZoom(VN_ViewClick *click);
void vn_clickAxis(VN_ViewClick *click);

void vn_clickKeyMode(VN_ViewClick *click);
void vn_clickSnapshot(VN_ViewClick *click);
void vn_clickSwap(VN_ViewClick *click);
void vn_clickInterpolation(VN_ViewClick *click);

void vn_clickSort(VN_ViewClick *click);
void vn_clickSchematicModes(VN_ViewClick *click);
void vn_clickOpenClose(VN_ViewClick *click);
void vn_clickDefaultColours(VN_ViewClick *click);

void vn_clickDopeSheet(VN_ViewClick *click);

void vn_clickSpreadsheet(VN_ViewClick *click);
void vn_clickQueries(VN_ViewClick *click);
