// Stands in for the editor in programs that have none: the functions of core/editor_calls.h, which show nothing here
// and cancel every question.

#include "core/deform/envelope.h"
#include "core/editor_calls.h"
#include "core/system/vector.h"

int vn_ask(std::initializer_list<const char *>, std::initializer_list<const char *>, bool)
{
    return -1;
}
int vn_askProjection() { return 0; }
void vn_tellOverPicture(const char *, int) {}
bool vn_userStops(int) { return false; }
void vn_showEvaluated(int) {}
int vn_wantsToInterrupt() { return 0; }
int VN_dialogSetDatabase(VN_ElemDict *, VN_DbDir *, VN_DbInfo **, VN_ChapIds *, int) { return 0; }
int vn_dialogGetName(const char *, char **, char **) { return 0; }
void VN_scrollingMsgBox(VN_Textlist *, const char *, const char *) {}
void VN_sprdExec(__VN_Grafport *, VN_ElemDict *, int) {}
void VN_sprdRefreshSprdView(__VN_Grafport *) {}
void VN_sprdUpdateSelect() {}
void VN_sprdAllContentDispose() {}
void VN_playboxUpdate() {}
void VN_flashObject(__VN_GrafNode *, int) {}
void VN_fcvScrollBuild() {}
void VN_modeBoxRefresh() {}
__VN_GrafNode *VN_pickGrafNode(VN_Event **, int) { return nullptr; }
void VN_fastSetDirty(__VN_Grafport *, int, int) {}
void vn_fastPlaySceneChanged() {}
void VN_fastPlayDeleteAll(__VN_Grafport *) {}
int VN_dialogSaveElement(VN_ElemDict *, VN_DbInfo *, int, __VN_Elem *, int) { return 0; }
VN_Textlist *VN_dialogSelectElements(int, const std::vector<VN_GrafType> &, const char *, int *)
{
    return nullptr;
}
void VN_dbMListElems(VN_ElemDict *, VN_ElemList *, int, const char *, const char *) {}
int VN_mouseInterrupt() { return 0; }
void VN_dialogInProgressOpen(const char *) {}
void VN_dialogInProgressSet(const char *, float) {}
void VN_dialogInProgressSetTexts(const char *, const char *) {}
int VN_dialogInProgressIsOpen() { return 0; }
void VN_dialogInProgressRedraw() {}
void VN_dialogInProgressClose() {}
void vn_statusDrawMessage(const char *, int, int) {}
void VN_statusDisplayMouse(const char *, const char *, const char *) {}
void VN_cursorChange(int) {}
void VN_showActivity() {}
void VN_stopActivity() {}
bool vn_isPressed(int) { return false; }
bool vn_wasPressed(int) { return false; }
void VN_fsliderDraw(int) {}
int vn_cusDialogHandle(VN_CustomDialog *, int, __VN_UDF *, const char *) { return -1; }
void vn_nurbsFourSidedDialog(__VN_FourSidedData **) {}
void VN_menuwindow(__VN_Dialog *) {}
void VN_openRenderWindow(VN_RenControl *) {}
void VN_closeRenderWindow(const VN_RenControl *) {}
void vn_showRow(int, const std::vector<uint32_t> &) {}
void vn_showFrameNumber(int, int) {}
void vn_tellIfReduced(const VN_RenControl &) {}
void vn_openTracedPicture(int, int) {}
void vn_dimTracedPicture() {}
void vn_labelTracedPicture(int, int) {}
void vn_showTracedPart(const VN_Irect &, const uint32_t *) {}
void vn_waitAtTracedPicture() {}
void vn_drawVisibleLines(const __VN_Grafport *, const std::vector<vn_VisibleLine> &) {}
void vn_waitAtDrawing() {}
bool vn_isKeyHeld(int)
{
    return false;
}
void vn_forgetInput() {}
void vn_showDrawn() {}
void vn_ringBell() {}
void vn_useMouseSettings(bool) {}
void vn_waitForClick() {}
int VN_abortion() { return 0; }
int VN_doSubregion(int, int)
{
    return 0;
}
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
bool vn_refreshNow() { return false; }
void vn_refreshAll() {}
void vn_refreshViews() {}
void vn_refreshFcurves() {}
void vn_unselectAll() {}
void VN_windowResetAll() {}
void VN_windowRestoreAll() {}
int VN_dispModeToggle(__VN_Grafport *, int) { return 0; }
void vn_windowLayoutRead(FILE *) {}
void vn_windowLayoutWrite(FILE *) {}
VN_AssMthd vn_askAssignment(int *) { return VN_ASSMTHD_CANCELLED; }
