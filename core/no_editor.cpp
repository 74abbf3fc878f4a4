// Stands in for the editor in programs that have none: the functions of core/editor_calls.h, which show nothing here
// and cancel every question.

#include "core/deform/envelope.h"
#include "core/editor_calls.h"
#include "core/system/vector.h"

// Gives each call a fixed answer at once, so that shared code can run without a window or a user.
// Questions come back as cancelled or empty, keys are never down, and requests to interrupt are
// never reported, so long work runs to its end. No function keeps state or reads its arguments, so
// the calls may come in any order.
int vn_ask(std::initializer_list<const char *>, std::initializer_list<const char *>, bool)
{
    return -1;
}
int vn_askProjection() { return 0; }
void vn_tellOverPicture(const char *, int) {}
bool vn_userStops(int) { return false; }
void vn_showEvaluated(int) {}
int vn_wantsToInterrupt() { return 0; }
void VN_flashObject(__VN_GrafNode *, int) {}
__VN_GrafNode *VN_pickGrafNode(VN_Event **, int) { return nullptr; }
// The integer behind the last pointer isn't written, so callers must test for null before they
// read it.
VN_Textlist *VN_dialogSelectElements(int, const std::vector<VN_GrafType> &, const char *, int *)
{
    return nullptr;
}
int VN_mouseInterrupt() { return 0; }
void VN_dialogInProgressOpen(const char *) {}
void VN_dialogInProgressSet(const char *, float) {}
void VN_dialogInProgressSetTexts(const char *, const char *) {}
// Stays 0 even after VN_dialogInProgressOpen, since opening leaves no trace here.
int VN_dialogInProgressIsOpen() { return 0; }
void VN_dialogInProgressRedraw() {}
void VN_dialogInProgressClose() {}
void vn_statusDrawMessage(const char *, int, int) {}
void VN_statusDisplayMouse(const char *, const char *, const char *) {}
void VN_cursorChange(int) {}
void VN_showActivity() {}
void VN_stopActivity() {}
bool vn_isPressed(int) { return false; }
bool vn_wasPressed(int)
{
    return false;
}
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
// Returns immediately: a real wait would hang a program that nobody is watching.
void vn_waitAtTracedPicture() {}
bool vn_isKeyHeld(int)
{
    return false;
}
void vn_forgetInput() {}
void vn_showDrawn() {}
void vn_ringBell() {}
void vn_waitForClick() {}
int VN_abortion() { return 0; }
// The result pointers are left untouched, so callers must have set them beforehand.
void VN_txt2dDialog(int, __VN_LclMap *, __VN_LclMap **, __VN_LclMap **) {}
void VN_txt3dDialog(int, __VN_Texture3D *, __VN_Texture3D **) {}
void VN_refreshSystem(__VN_Grafport *, VN_GrafList *, int) {}
bool vn_refreshNow() { return false; }
void vn_refreshAll() {}
VN_AssMthd vn_askAssignment(int *) { return VN_ASSMTHD_CANCELLED; }
