#pragma once

#include "core/system/vector.h"

struct __VN_Dialog;
struct VN_DirView;
struct VN_IconFnTable;
struct VN_Textlist;

// The file browser asks the user for files. It shows icons or names, and the user can go through the directories.
// VN_cwd becomes the directory where the user ends, and the choice between icons and names is kept for the next time.
// startName: a proposed file name without directory; null: "Default".
//
// A suffix includes its dot, as in ".pic"; null, "" and "all" mean any file. With a suffix, only such files are shown,
// and the returned names don't have the suffix.

// Returns a new list of whole paths; null: cancelled, or the directory can't be read. checkWrite: if only one file is
// chosen, it must be possible to write it, and the user must agree to replace an existing file
VN_Textlist *VN_dialogGetMultiIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                               const char *directory, int multiple, int unused,
                                               int checkWrite, const char *title);

// Like VN_dialogGetMultiIconFileNamePath, starting in VN_cwd
VN_Textlist *VN_dialogGetMultiIconFileName(const char *suffix, const char *startName, const char *prompt,
                                           int multiple, int unused = 0);

// Returns one new path; null: cancelled
char *VN_dialogGetIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                   const char *directory, int unused = 0);

// Like VN_dialogGetIconFileNamePath, starting in VN_cwd
char *VN_dialogGetIconFileName(const char *suffix, const char *startName, const char *prompt, int unused = 0);

// For dialogs that have the items ICONS, NAMES, AS_ICONS, DIRECTORY and MESSAGE of dialogs/browser.h, with the same
// numbers

// What file icons do, and the colours of icon windows. VN_setUpIconStuff fills them once
extern VN_IconFnTable *VN_iFnTab;
extern VN_RGB VN_backCol, VN_lineCol, VN_highCol;
void VN_setUpIconStuff();

// Returns a new list and disposes of `old`; null: the directory can't be read, and `old` stays valid
VN_Textlist *VN_textViewOpenDir(__VN_Dialog *dialog, const char *directory, const char *suffix,
                                VN_Textlist *old);

// Switches to icons or names, as the item AS_ICONS says. For icons it returns null, and `list` stays valid. For names
// it returns the new list and disposes of `list`; *directory becomes the directory that the icons showed
VN_Textlist *VN_toggleView(__VN_Dialog *dialog, VN_DirView *view, VN_Textlist *list, char **directory);

// Returns a new list with the paths of the selected entries
VN_Textlist *VN_textListCullUnselected(VN_Textlist *list, const char *directory);
VN_Textlist *VN_textListFromSelectedIcons(VN_DirView *view); // a new list
