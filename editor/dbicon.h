#pragma once

struct __VN_Dialog;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

void VN_dbListPrepareChapterIcons(VN_ElemDict *dict); // loads missing ones

// draws them; mode 16 (not "per row"): the entries' own icons, db and chapter null, id -1
void VN_dbListPrepareIcons(VN_DbInfo *db, VN_ElemList *chapter, int chapterId, VN_Textlist *list,
                           __VN_Dialog *dialog, int item, int mode);
void vn_dbListTurnOffIcons(__VN_Dialog *dialog, int item);     // before the list changes, and at the end
void vn_dbListShowSelectedIcon(__VN_Dialog *dialog, int item); // scrolls to it
int vn_dbListIconsRefresh(__VN_Dialog *dialog);                // a __VN_Dialog::changeHook
void VN_dbListIconsDraw(__VN_Dialog *dialog, int item, int clear);

// a press; 1 an icon is selected; dict and chapter may be null, as for the clips of the paint tool
int VN_dbListHandleIconEvent(__VN_Dialog *dialog, VN_ElemDict *dict, VN_ElemList *chapter, VN_Textlist *list,
                             int item);
int VN_dbListIconGetSel(__VN_Dialog *dialog, int item); // first selected entry from 0, -1 none

// clears the others; 0, -1 refused
int VN_dbListIconSetSel(__VN_Dialog *dialog, int item, int entry, int value);

// layout: VN_Scroll::attachment; borrowed; null: count untouched
__VN_Textnode *VN_dbGetIconList(void *layout, int *count);
void VN_dbHandleIconSlider(__VN_Dialog *dialog, int index);           // index FROM 0
