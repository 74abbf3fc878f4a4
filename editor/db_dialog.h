#pragma once

struct __VN_Dialog;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// Dialogs about databases: the user chooses databases, their chapters and elements, and names for new ones; and boxes
// that show a list of texts.

// 1 accepted. level: 0 databases, 1 chapters, 2 elements, 3 outside files, 4 effect programs, 5 channel drivers
int VN_dialogDatabases(VN_DbInfo *db, VN_ElemDict *dict, int *chapter, int mode, int level, int nbSuffixes,
                       const char *const *suffixes, int multiple, int item11, int *lastLevel,
                       char **directory, char **suffix);
void VN_dialogDbExchange(VN_DbInfo *db, VN_ElemDict *dict);

// new, also when cancelled; four flags: light kinds to offer
VN_Textlist *vn_shaderSelectDatabaseElements(VN_DbInfo *db, VN_ElemDict *dict, int chapter, int point,
                                             int spot, int infinite, int sun, int *cancelled);
float vn_dbMShowSpaceLeft(const char *path, __VN_Dialog *dialog, int item); // free megabytes, also shown

// replaces *list
void vn_dbListPrepareElementsList(VN_ElemDict *dict, VN_ElemList *chapter, int chapterId, int withParent,
                                  VN_Textlist **list, int flat);

// title may be null
void VN_scrollingMsgBoxId(VN_Textlist *list, int dialog, const char *label, const char *title);
int VN_dialogShowStatus(const char *path); // a text file's lines; 0 = SHOWN, 1 cannot be opened
