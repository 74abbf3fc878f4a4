// Stands in for the editor in programs that have none: the functions of core/editor_calls.h, which show nothing here
// and cancel every question.

#include "core/deform/envelope.h"
#include "core/editor_calls.h"
#include "core/system/vector.h"

int vn_askProjection() { return 0; }
void VN_sprdExec(__VN_Grafport *, VN_ElemDict *, int) {}
void VN_sprdRefreshSprdView(__VN_Grafport *) {}
void VN_sprdUpdateSelect() {}
void VN_sprdAllContentDispose() {}
void VN_playboxUpdate() {}
void vn_dbDrawDirty(__VN_Textnode *, int, int, int) {}
void VN_flashObject(__VN_GrafNode *, int) {}
void VN_fcvScrollBuild() {}
void VN_modeBoxRefresh() {}
__VN_GrafNode *VN_pickGrafNode(VN_Event **, int) { return nullptr; }
void vn_siriusSetMatrix() {}
void vn_siriusResetMatrix(int) {}
void VN_fastSetDirty(__VN_Grafport *, int, int) {}
void vn_fastPlaySceneChanged() {}
void VN_fastPlayDeleteAll(__VN_Grafport *) {}
VN_Textlist *VN_dialogSelectElements(int, const std::vector<VN_GrafType> &, const char *, int *)
{
    return nullptr;
}
void vn_markCommand(const char *, int) {}
void VN_scrollDraw(VN_Scroll *) {}
void VN_scrollTextEditDraw(VN_Scroll *, int) {}
void VN_scrollPosDraw(VN_Scroll *, int, int) {}
void VN_sliderSet(__VN_Dialog *, int, const char *, int) {}
VN_RGBA vn_colSliderGet(VN_StructColSliders *) { return {}; }
void vn_colSliderSet(VN_StructColSliders *, VN_RGBA) {}
bool vn_isPressed(int) { return false; }
void VN_fsliderDraw(int) {}
void VN_statusDisplayMouse(const char *, const char *, const char *) {}
__VN_Dialog *vn_dialogOfItem(const VN_Scroll *) { return nullptr; }
void vn_menuRegister(__VN_Menu *) {}
void vn_menuForget(const __VN_Menu *) {}
int vn_cusDialogHandle(VN_CustomDialog *, int, __VN_UDF *, const char *) { return -1; }
void vn_nurbsFourSidedDialog(__VN_FourSidedData **) {}
bool vn_isKeyHeld(int)
{
    return false;
}
void vn_menuFit(__VN_Menu *) {}
void vn_popupPrepared(__VN_Menu *, int, int) {}
void vn_camRefreshViews(VN_Camera *) {}
void VN_txt2dDialog(int, __VN_LclMap *, __VN_LclMap **, __VN_LclMap **) {}
void VN_txt3dDialog(int, __VN_Texture3D *, __VN_Texture3D **) {}
int VN_windowGetNext(__VN_Grafport **) { return 0; }
int VN_windowGetNextVisible(__VN_Grafport **) { return 0; }
int VN_windowGetNextActive(__VN_Grafport **) { return 0; }
void VN_windowGetHilite(__VN_Grafport **view) { *view = nullptr; }
void VN_windowViewGetHilite(__VN_Grafport **view) { *view = nullptr; }
__VN_Grafport *VN_windowCamActive(int) { return nullptr; }
bool vn_showsScene(const __VN_Grafport *) { return false; }
void VN_refreshSystem(__VN_Grafport *, VN_GrafList *, int) {}
void vn_refreshAll() {}
void vn_refreshViews() {}
void vn_refreshFcurves() {}
void vn_unselectAll() {}
void vn_cropViewFree(VN_CropView *) {}
VN_AssMthd vn_askAssignment(int *) { return VN_ASSMTHD_CANCELLED; }
