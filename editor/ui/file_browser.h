#pragma once

#include "core/system/vector.h"

struct __VN_Dialog;
struct VN_DirView;
struct VN_IconFnTable;
struct VN_Textlist;

// The file browser: asks the user for files, shown as icons or as names, and walks through the directories. Where
// the user ends becomes VN_cwd, and whether icons or names are shown stays for the next time. startName is a proposed
// name, no directory; null: "Default".
//
// A suffix has its dot, as ".pic"; null, "" and "all" mean any file. With a suffix only such files are shown, and what
// comes back doesn't have it.

// new: whole paths; null: cancelled, or the directory can't be read. checkWrite: of one that a file can be written
// there, and an older one only if the user agrees
VN_Textlist *VN_dialogGetMultiIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                               const char *directory, int multiple, int unused,
                                               int checkWrite, const char *title);

// from VN_cwd
VN_Textlist *VN_dialogGetMultiIconFileName(const char *suffix, const char *startName, const char *prompt,
                                           int multiple, int unused);

// one new path; null cancelled
char *VN_dialogGetIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                   const char *directory, int unused);

// from VN_cwd
char *VN_dialogGetIconFileName(const char *suffix, const char *startName, const char *prompt, int unused);

// ---- For dialogs of the same build: 3 area of the icons, 6 list of names, 7 which of them, 8 directory, 9 message

// What files do as icons, and the colours of their windows. Filled once
extern VN_IconFnTable *VN_iFnTab;
extern VN_RGB VN_backCol, VN_lineCol, VN_highCol;
void VN_setUpIconStuff();

// new list, `old` is disposed of; null unreadable, `old` stays
VN_Textlist *VN_textViewOpenDir(__VN_Dialog *dialog, const char *directory, const char *suffix,
                                VN_Textlist *old);

// Shows what item 7 says. Icons: null, `list` stays. Names: the new list, `list` is disposed of, *directory is the one
// that the icons had come to
VN_Textlist *VN_toggleView(__VN_Dialog *dialog, VN_DirView *view, VN_Textlist *list, char **directory);

// new: paths of the selected entries
VN_Textlist *VN_textListCullUnselected(VN_Textlist *list, const char *directory);
VN_Textlist *VN_textListFromSelectedIcons(VN_DirView *view); // new
