#pragma once

#include <stdint.h>

#include "editor/ui/scroll_pair.h"

struct __VN_Dialog;
struct __VN_IconEnv;
struct VN_Event;
struct VN_IconFnTable;
struct VN_Textlist;

// Files as icons: a window of their own lies over an item of a dialog and shows the files of a directory as small pictures
// with their names. They are scrolled, selected, dragged and double-clicked; a folder opens in the same window. Pictures
// that are numbered become one icon, a sequence.
//
// Icons count in pixels, from the lower left, of a plane that the window shows a part of. The first in the list lies on
// top. Without a screen the window is -1: icons are made all the same, and drawing does nothing.

// What a file is, by its suffix
enum VN_Icontag : int32_t {
    VN_ICONTAG_DIRECTORY,
    VN_ICONTAG_FILE, // any other
    VN_ICONTAG_HRC,
    VN_ICONTAG_MDL,
    VN_ICONTAG_MTR,
    VN_ICONTAG_SCN,
    VN_ICONTAG_SPL,
    VN_ICONTAG_PIC,
    VN_ICONTAG_T3D,
    VN_ICONTAG_TXT,
    VN_ICONTAG_SHP,
    VN_ICONTAG_PAL,
    VN_ICONTAG_PATH,
    VN_ICONTAG_COL,
    VN_ICONTAG_LEFT_OUT // never an icon
};

struct __VN_Icon {
    int32_t x, y, width, height; // of its picture; the name lies above it
    uint32_t *image;             // owned, bottom row first; null: drawn by kind
    void *data;                  // owned: VN_DirIcon, VN_PictIcon or VN_FileIcon
    void (*draw)(__VN_Icon *);
    void (*freeData)(__VN_Icon *);
    VN_Irect (*extent)(__VN_Icon *); // with its texts, from x, y
    void *(*action)(__VN_Icon *, void *);
    char *(*value)(__VN_Icon *); // a new string
    VN_Icontag kind;
    __VN_IconEnv *env;
    __VN_Icon *next, *prev;
    int32_t selected;
};

// Data of icons, all owned. They begin with the label
struct VN_DirIcon {
    char *label, *dir, *path;
};
struct VN_FileIcon {
    char *label, *dir, *path, *suffix;
};
struct VN_PictIcon {
    char *label, *dir, *suffix;
    char *base; // path without suffix and, of a sequence, frame
    int32_t isSequence;
    int32_t singleRange, first, last; // no frame is missing between them
    int32_t *rangeStart, *rangeEnd;   // in order, at least one frame apart
    int32_t rangeCount;
};

// The window and what is in it
struct __VN_IconEnv {
    char *name, *message;                     // owned; above and below the icons
    int32_t window;                           // = -1
    VN_Irect windowRect, frameRect, viewRect; // on the screen; in the window: scroll bars and icons, icons
    VN_Coord frameSize, visibleSize, scroll;  // scroll: the lower left corner of what is seen
    VN_Box iconBox;                           // holds all icons, as they were drawn last
    VN_UiScrollPair *scrollPair;              // owned
    float arrowStep;                          // = 10
    VN_RGB background, foreground, highlight;
    __VN_Icon *head, *tail;                          // owned
    int32_t multiSelect;                             // Shift and a rectangle select
    int32_t tidyX, tidyTop, tidyRight, tidyRowDepth; // where the next icon is placed
    void *userData;                                  // for actions: the directory view
    double drawnAt;                                  // irix::now()
};

struct VN_DirView {
    char *currentDir, *filter; // owned; the filter is a suffix with its dot, or null
    __VN_IconEnv *env;         // owned
    VN_IconFnTable *fnTable;
    void *userData;
};

// ---- What becomes of a kind of icon

using VN_IconActionFunc = void *(*)(__VN_Icon *icon, void *view); // double click; null: nothing chosen
using VN_IconValueFunc = char *(*)(__VN_Icon *icon);              // new text

struct VN_IconFnTable {
    void *(**actions)(__VN_Icon *, void *);
    char *(**values)(__VN_Icon *);
    VN_Icontag *kinds; // parallel arrays of
    int32_t count;     // the first entry of a kind wins
};

// VN_Icontag; both functions may be null
void VN_iconFnTabAddEntry(VN_IconFnTable *table, VN_IconActionFunc action, VN_IconValueFunc value, int kind);
void iconFnTabFree(VN_IconFnTable *table);

void *VN_dirIconStdAction(__VN_Icon *icon, void *view); // opens the folder in its VN_DirView; null
char *vn_fileIconStdValue(__VN_Icon *icon);             // path
char *dirIconStdValue(__VN_Icon *icon);                 // path
char *vn_pictIconStdValue(__VN_Icon *icon);             // picture file, of a sequence one that is there

// Of the sequence, if it has that; below 0 that of VN_frameCurrent. A dialog with a frame of its own sets it while it is open
extern int32_t vn_sequenceIconFrame; // = -1

int VN_pictIconFrameInSeq(VN_PictIcon *icon, int frame); // 1 it holds that frame

// ---- A directory in an item of a dialog

// new; filter with its dot, or null
VN_DirView *VN_dirViewMake(__VN_Dialog *dialog, int item, const char *filter, VN_IconFnTable *table,
                           VN_RGB background, VN_RGB foreground, VN_RGB highlight, void *userData);

// After the dialog was drawn: a GL window in that of the dialog, with which it moves; -1 none
int VN_dirViewOpen(__VN_Dialog *dialog, int item, VN_DirView *view);

// 1 read, -1 unreadable: all stays. All three mouse buttons stop a long one
int VN_dirViewOpenDir(VN_DirView *view, const char *path);
void VN_dirViewDraw(VN_DirView *view);

// A press on the item, until its release. The icon that was chosen, borrowed, or null
__VN_Icon *VN_dirViewHandleEvent(VN_DirView *view, VN_Event *event);
void dirViewClose(VN_DirView *view);    // the window; the icons stay
void VN_dirViewFree(VN_DirView **view); // before its dialog is closed

void VN_iconEnvDraw(__VN_IconEnv *env);
bool vn_iconWheel(int x, int y,
                  int steps); // the mouse wheel, there on the screen: up, or down below 0. False: no icons
void VN_iconEnvSetMsg(__VN_IconEnv *env, const char *text); // null clears; no redraw
void VN_iconEnvSetMultiSelection(__VN_IconEnv *env);        // on, for good
int iconEnvGetMultiSelection(__VN_IconEnv *env);
__VN_Icon *vn_iconEnvGetSelection(__VN_IconEnv *env); // head of ALL icons: follow next, test selected
void iconEnvTidy(__VN_IconEnv *env);                  // in rows again

// ---- The same choice of files for lists of names

// keeps directories and matching files, suffix cut
void vn_textMatchIconType(VN_Textlist *list, const char *filter);
