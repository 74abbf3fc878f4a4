#pragma once

#include <stdint.h>

#include "editor/ui/scroll_pair.h"

struct __VN_Dialog;
struct __VN_IconEnv;
struct VN_Event;
struct VN_IconFnTable;
struct VN_Textlist;

// Files as icons: a window over an item of a dialog shows the files of a directory as small pictures with their names.
// The user can scroll, select, drag and double-click them; a folder opens in the same window. Numbered pictures are
// combined into one icon, a sequence.
//
// Icons have positions in pixels on a plane, counted from its lower left corner; the window shows a part of this plane.
// The first icon of the list is on top. Without a screen the window is -1: icons exist, but drawing does nothing.

// The kind of a file, by its suffix
enum VN_Icontag : int32_t {
    VN_ICONTAG_DIRECTORY,
    VN_ICONTAG_FILE, // any other file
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
    VN_ICONTAG_LEFT_OUT // not shown as an icon
};

struct __VN_Icon {
    int32_t x, y, width, height; // of the picture; the name is above it
    uint32_t *image;             // owned, bottom row first; null: a drawing for the kind
    void *data;                  // owned: VN_DirIcon, VN_PictIcon or VN_FileIcon
    void (*draw)(__VN_Icon *);
    void (*freeData)(__VN_Icon *);
    VN_Irect (*extent)(__VN_Icon *); // including its texts, relative to x and y
    void *(*action)(__VN_Icon *, void *);
    char *(*value)(__VN_Icon *); // returns a new string
    VN_Icontag kind;
    __VN_IconEnv *env;
    __VN_Icon *next, *prev;
    int32_t selected;
};

// Data of icons. All texts are owned; the label always comes first
struct VN_DirIcon {
    char *label, *dir, *path;
};
struct VN_FileIcon {
    char *label, *dir, *path, *suffix;
};
struct VN_PictIcon {
    char *label, *dir, *suffix;
    char *base; // path without suffix, and for a sequence without the frame number
    int32_t isSequence;
    int32_t hasNoGaps, first, last; // hasNoGaps 1: no frame is missing between first and last
    int32_t *rangeStart, *rangeEnd; // in ascending order, with gaps between the ranges
    int32_t rangeCount;
};

// The window, and the icons in it
struct __VN_IconEnv {
    char *name, *message; // owned; shown above and below the icons
    int32_t window;       // = -1
    // On the screen; in the window, with scroll bars; in the window, without them
    VN_Irect windowRect, frameRect, viewRect;
    VN_Coord frameSize, visibleSize, scroll; // scroll: lower left corner of the visible part
    VN_Box iconBox;                          // bounding box of all icons at the last drawing
    VN_UiScrollPair *scrollPair;             // owned
    float arrowStep;                         // = 10
    VN_RGB background, foreground, highlight;
    __VN_Icon *head, *tail;                          // owned
    int32_t multiSelect;                             // 1: several icons can be selected
    int32_t tidyX, tidyTop, tidyRight, tidyRowDepth; // where the next icon goes
    void *userData;                                  // passed to actions: the VN_DirView
    double drawnAt;                                  // time of the last drawing, from irix::now()
};

struct VN_DirView {
    char *currentDir, *filter; // owned; the filter is a suffix with its dot, or null
    __VN_IconEnv *env;         // owned
    VN_IconFnTable *fnTable;
    void *userData;
};

// ---- What icons of each kind do

using VN_IconActionFunc = void *(*)(__VN_Icon *icon, void *view); // for double clicks; null: nothing chosen
using VN_IconValueFunc = char *(*)(__VN_Icon *icon);              // returns a new text

struct VN_IconFnTable {
    void *(**actions)(__VN_Icon *, void *);
    char *(**values)(__VN_Icon *);
    VN_Icontag *kinds; // these are parallel arrays
    int32_t count;     // the first entry for a kind is used
};

// kind: a VN_Icontag. Both functions may be null
void VN_iconFnTabAddEntry(VN_IconFnTable *table, VN_IconActionFunc action, VN_IconValueFunc value, int kind);
void iconFnTabFree(VN_IconFnTable *table);

void *VN_dirIconStdAction(__VN_Icon *icon, void *view); // opens the folder in its VN_DirView; returns null
char *vn_fileIconStdValue(__VN_Icon *icon);             // returns the path
char *dirIconStdValue(__VN_Icon *icon);                 // returns the path
char *vn_pictIconStdValue(__VN_Icon *icon); // the picture file; of a sequence, a frame that exists

// The frame of a sequence that vn_pictIconStdValue returns, if it exists; below 0: VN_frameCurrent. Set by dialogs that
// have their own frame, while they are open
extern int32_t vn_sequenceIconFrame; // = -1

int VN_pictIconFrameInSeq(VN_PictIcon *icon, int frame); // 1: the sequence has that frame

// ---- A directory in an item of a dialog

// Returns a new view. filter: a suffix with its dot, or null
VN_DirView *VN_dirViewMake(__VN_Dialog *dialog, int item, const char *filter, VN_IconFnTable *table,
                           VN_RGB background, VN_RGB foreground, VN_RGB highlight, void *userData);

// Opens the window inside that of the dialog, with which it moves. Call after the dialog was drawn. Returns the GL
// window; -1: none
int VN_dirViewOpen(__VN_Dialog *dialog, int item, VN_DirView *view);

// Returns 1 if the directory was read; -1: it can't be read, and nothing changes. The user can stop by holding all
// three mouse buttons
int VN_dirViewOpenDir(VN_DirView *view, const char *path);
void VN_dirViewDraw(VN_DirView *view);

// Handles a press on the item until its release. Returns the chosen icon, borrowed, or null
__VN_Icon *VN_dirViewHandleEvent(VN_DirView *view, VN_Event *event);
void dirViewClose(VN_DirView *view);    // closes the window; the icons stay
void VN_dirViewFree(VN_DirView **view); // call before closing the dialog

void VN_iconEnvDraw(__VN_IconEnv *env);
// Scrolls the icons at a screen position by the mouse wheel; steps > 0: up. Returns false if no icons are there
bool vn_scrollIcons(int x, int y, int steps);
void VN_iconEnvSetMsg(__VN_IconEnv *env, const char *text); // null: no message; doesn't redraw
void VN_iconEnvSetMultiSelection(__VN_IconEnv *env);        // can't be switched off
int iconEnvGetMultiSelection(__VN_IconEnv *env);
// The first of all icons: follow `next`, and check `selected`
__VN_Icon *vn_iconEnvFirstIcon(__VN_IconEnv *env);
void iconEnvTidy(__VN_IconEnv *env); // arranges the icons in rows

// ---- The same filter for lists of names

// Keeps directories and files with the suffix, and cuts the suffix off
void vn_textMatchIconType(VN_Textlist *list, const char *filter);
