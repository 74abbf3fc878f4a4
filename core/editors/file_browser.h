#pragma once

struct VN_DirView;
struct VN_Irect;
struct VN_Textlist;
struct __VN_Dialog;

// The file browser: asks the user for files, shown as icons or as names, and walks through the directories. Where
// the user ends becomes VN_cwd. startName is a proposed name, no directory.

// new, no suffix; null cancelled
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
void vn_winPushBrowserWindow(); // icon window behind all others
void VN_setUpIconStuff();       // icon table and colours, once

// new list, `old` is disposed of; null unreadable, `old` stays
VN_Textlist *VN_textViewOpenDir(__VN_Dialog *dialog, const char *directory, const char *suffix,
                                VN_Textlist *old);

// new list, the old one disposed of; null: icons shown, it stays
VN_Textlist *VN_toggleView(__VN_Dialog *dialog, VN_DirView *view, VN_Textlist *list, char **directory,
                           VN_Irect iconFrame, VN_Irect textFrame);

// new: paths of the selected entries
VN_Textlist *VN_textListCullUnselected(VN_Textlist *list, const char *directory);
VN_Textlist *VN_textListFromSelectedIcons(VN_DirView *view); // new
