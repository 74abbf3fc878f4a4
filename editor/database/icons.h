#pragma once

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// Lists in dialogs with icons: the chapters and elements of databases, and the clips of the paint tool

void VN_dbListPrepareChapterIcons(VN_ElemDict *dict); // loads the icons that are missing

enum VN_IconListMode : int { VN_ICONS_OF_ELEMENTS, VN_ICONS_OF_CLIPS = 16 };

// Loads and draws the icons. The entries of clips have icons already: db and chapter are null then, and chapterId is -1
void VN_dbListPrepareIcons(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, VN_Textlist *list,
                           __VN_Dialog *dialog, int item, int mode);
void VN_dbListIconsDraw(__VN_Dialog *dialog, int item, int clear);
int vn_dbListIconsRefresh(__VN_Dialog *dialog);            // called by __VN_Dialog::changeHook
void vn_dbListTurnOffIcons(__VN_Dialog *dialog, int item); // before the list changes, and at the end

// Handles a press of a mouse button. Returns 1 if an icon is selected. dict and chapter can be null
int VN_dbListHandleIconEvent(__VN_Dialog *dialog, VN_ElemDict *dict, VN_ElemList *chapter, VN_Textlist *list,
                             int item);
void VN_dbHandleIconSlider(__VN_Dialog *dialog, int index); // the slider beside item index + 1

// Entries are counted from 0.
int VN_dbListIconGetSel(__VN_Dialog *dialog, int item);                       // first selected, or -1
int VN_dbListIconSetSel(__VN_Dialog *dialog, int item, int entry, int value); // selects only this; -1: refused
void vn_dbListShowSelectedIcon(__VN_Dialog *dialog, int item);                // scrolls to the selected icon

// Returns the entries that a layout (VN_Scroll::attachment) shows, without a copy. Null: no layout, *count is unchanged
__VN_Textnode *VN_dbGetIconList(void *layout, int *count);
