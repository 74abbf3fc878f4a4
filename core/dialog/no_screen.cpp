// What effects find in programs without a screen, in place of the editor's functions: no dialog opens, and no object is
// picked.

#include "core/dialog/on_screen.h"

// Stands in for the dialog, list, slider and view functions that effects call, so that they run
// without a window. Opening a dialog gives null and reading its events gives 0, which means no
// item, so a caller must stop at the null: a loop that waits for "OK" would go on without end.
// Functions with output parameters still set them to "nothing selected". The two variables keep
// their initial 0, since no function here changes them.
int32_t VN_dialogsOpen;
int32_t VN_dialogActive;

__VN_Dialog *VN_dialogOpen(int) { return nullptr; }
__VN_Dialog *VN_openDialog(int) { return nullptr; }
void VN_dialogDraw(__VN_Dialog *) {}
void VN_showDialog(__VN_Dialog *) {}
void VN_dialDraw(__VN_Dialog *, int) {}
void VN_dialogClose(__VN_Dialog *) {}
void VN_dialClose(__VN_Dialog *, int) {}
void VN_scrollSetVisible(__VN_Dialog *, int, int) {}
int VN_dialogGetEvent(__VN_Dialog *) { return 0; }
int VN_getDialogEvent(__VN_Dialog *) { return 0; }
VN_Event *VN_dialogHandleEvent(__VN_Dialog *) { return nullptr; }
// The 0 tells the caller that the dialog couldn't be opened. No handler and no step function runs,
// so whatever `data` points to stays as it was.
int VN_manageDialog(int, VN_DialogEventStruct *, VN_DialogStepFunc, VN_DialogStepFunc, VN_DialogStepFunc,
                    VN_DialogStepFunc, void *)
{
    return 0;
}
void VN_dialogStart() {}
void VN_dialogEnd() {}
void VN_dialogClosedTmp() {}
void VN_dialogOpenTmp() {}
void VN_dialogRefresh() {}
void VN_dialogRefreshDrawOver() {}
void VN_dialogUpdateFcv() {}
void VN_setTexview(__VN_Dialog *, int, int, __VN_Textnode *) {}
void VN_setTexView(__VN_Dialog *, int, int, __VN_Textnode *, int) {}
void VN_setTexViewList(__VN_Dialog *, int, __VN_Textnode *) {}
// Entries count from 0, so a 0 here would report the first entry as selected.
int VN_getTexviewSel(__VN_Dialog *, int) { return -1; }
void VN_getTexviewType(__VN_Dialog *, int, int *kind) { *kind = 0; }
void VN_getTexviewEntry(__VN_Dialog *, int, char **text) { *text = nullptr; }
int VN_setTexviewSel(__VN_Dialog *, int, int, int, int) { return 0; }
int VN_getTexviewNumSel(__VN_Dialog *, int) { return 0; }
// With a count of 0, a loop over the entries does nothing, and the null array may be passed to
// free().
void VN_getTexviewMultSel(__VN_Dialog *, int, int *count, int **entries)
{
    *count = 0;
    *entries = nullptr;
}
int VN_textviewGetTopItem(__VN_Dialog *, int) { return 0; }
void VN_textviewSetTopItem(__VN_Dialog *, int, int) {}
int VN_getTexviewNbVisRows(__VN_Dialog *, int) { return 0; }
void VN_scrollDraw(VN_Scroll *) {}
void VN_scrollTextEditDraw(VN_Scroll *, int) {}
void VN_scrollPosDraw(VN_Scroll *, int, int) {}
void VN_sliderSet(__VN_Dialog *, int, const char *, int) {}
int VN_texViewItemIsVisible(VN_Scroll *, int) { return 0; }
void VN_scrollTextViewDraw(VN_Scroll *, int, int) {}
VN_ItemDrawFunc VN_scrollGetDrawFuncPtr(VN_ScrollType) { return nullptr; }
void VN_SetColSliderRefresh(VN_Scroll *, VN_DialogFunc) {}
void VN_handleHsliderBut(__VN_Dialog *, int) {}
void VN_handleVsliderBut(__VN_Dialog *, int) {}
// Null means that the user has ended the picking. *event isn't written, so it keeps what the
// caller put there.
__VN_GrafNode *VN_pickGrafNode(VN_Event **, int) { return nullptr; }
void VN_flashObject(__VN_GrafNode *, int) {}
void VN_refreshSystem(__VN_Grafport *, VN_GrafList *, int) {}
void VN_statusDisplayMouse(const char *, const char *, const char *) {}
int VN_mouseInterrupt() { return 0; }
void VN_cursorChange(int) {}
void VN_stopActivity() {}
