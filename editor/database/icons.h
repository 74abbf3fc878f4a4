#pragma once

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// Lists of dialogs whose entries are shown as icons: the chapters and elements of databases, the clips of the paint tool.

void VN_dbListPrepareChapterIcons(VN_ElemDict *dict); // loads missing ones

// Draws them. mode: VN_DbMode; 16: the entries' own icons, with db and chapter null and id -1
void VN_dbListPrepareIcons(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, VN_Textlist *list,
                           __VN_Dialog *dialog, int item, int mode);
void VN_dbListIconsDraw(__VN_Dialog *dialog, int item, int clear);
int vn_dbListIconsRefresh(__VN_Dialog *dialog);            // a __VN_Dialog::changeHook
void vn_dbListTurnOffIcons(__VN_Dialog *dialog, int item); // before the list changes, and at the end

// A press; 1 an icon is selected. dict and chapter may be null
int VN_dbListHandleIconEvent(__VN_Dialog *dialog, VN_ElemDict *dict, VN_ElemList *chapter, VN_Textlist *list,
                             int item);
void VN_dbHandleIconSlider(__VN_Dialog *dialog, int index); // the slider beside item index + 1

// Entries count from 0
int VN_dbListIconGetSel(__VN_Dialog *dialog, int item);                       // the first selected one, -1 none
int VN_dbListIconSetSel(__VN_Dialog *dialog, int item, int entry, int value); // alone; 0, -1 refused
void vn_dbListShowSelectedIcon(__VN_Dialog *dialog, int item);                // scrolls to it

// What a layout (VN_Scroll::attachment) shows, borrowed. null: count untouched
__VN_Textnode *VN_dbGetIconList(void *layout, int *count);
