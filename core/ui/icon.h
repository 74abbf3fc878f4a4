#pragma once

#include <stdint.h>

#include "core/system/vector.h"
#include "core/ui/scroll_pair.h"

enum VN_Icontag : int32_t;
struct VN_Box;
struct VN_DirIcon;
struct VN_DirView;
struct VN_Event;
struct VN_FileIcon;
struct VN_IconFnTable;
struct VN_Irect;
struct VN_PictIcon;
struct VN_RGB;
struct VN_Textlist;
struct VN_UiScrollPair;
struct __VN_Dialog;
struct __VN_Icon;
struct __VN_IconEnv;

// Icons in a scrolled window, and the directory view, which shows a folder's files as icons of their kind.

struct __VN_Icon {
    int32_t x, y, width, height;
    uint32_t *image; // owned, bottom row first
    void *data;      // owned, by kind
    void (*draw)(__VN_Icon *);
    void (*freeData)(__VN_Icon *);
    VN_Irect (*extent)(__VN_Icon *);
    void *(*action)(__VN_Icon *, void *);
    char *(*value)(__VN_Icon *); // a new string
    VN_Icontag kind;
    __VN_IconEnv *env;
    __VN_Icon *next, *prev;
    int32_t selected;
};

struct __VN_IconEnv {
    char *name, *message; // owned
    int32_t window;       // = -1
    VN_Irect windowRect, frameRect, viewRect;
    VN_Coord frameSize, visibleSize, scroll;
    VN_Box iconBox;
    VN_UiScrollPair *scrollPair; // owned
    float arrowStep;             // = 10
    VN_RGB background, foreground, highlight;
    __VN_Icon *head, *tail; // owned
    int32_t multiSelect, tidyX, tidyTop, tidyRight, tidyRowDepth;
    void *userData; // the directory view
};

struct VN_DirView {
    char *currentDir, *filter; // owned
    __VN_IconEnv *env;         // owned
    VN_IconFnTable *fnTable;
    void *userData;
};

struct VN_IconFnTable {
    void *(**actions)(__VN_Icon *, void *);
    char *(**values)(__VN_Icon *);
    VN_Icontag *kinds; // parallel arrays of
    int32_t count;     // the first entry of a kind wins
};

enum VN_Icontag : int32_t {
    VN_ICONTAG_DIRECTORY,
    VN_ICONTAG_FILE,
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
    VN_ICONTAG_LEFT_OUT
};

// Data of icons, all owned
struct VN_DirIcon {
    char *label, *dir, *path;
};
struct VN_FileIcon {
    char *label, *dir, *path, *suffix;
};
struct VN_PictIcon {
    char *label, *dir, *suffix, *base;
    int32_t isSequence, singleRange, first, last;
    int32_t *rangeStart, *rangeEnd;
    int32_t rangeCount;
};

using VN_IconActionFunc = void *(*)(__VN_Icon *icon, void *view); // double click; null: nothing chosen
using VN_IconValueFunc = char *(*)(__VN_Icon *icon);              // new text

// VN_Icontag; both functions may be null
void VN_iconFnTabAddEntry(VN_IconFnTable *table, VN_IconActionFunc action, VN_IconValueFunc value, int kind);
void *VN_dirIconStdAction(__VN_Icon *icon, void *view); // opens the folder in its VN_DirView; null
char *vn_fileIconStdValue(__VN_Icon *icon);             // path
char *vn_pictIconStdValue(__VN_Icon *icon);             // picture file, of a sequence that of VN_frameCurrent
int VN_pictIconFrameInSeq(VN_PictIcon *icon, int frame); // 1 it holds that frame
void VN_iconEnvDraw(__VN_IconEnv *env);
void VN_iconEnvSetMsg(__VN_IconEnv *env, const char *text); // null clears; no redraw
void VN_iconEnvSetMultiSelection(__VN_IconEnv *env);        // on, for good
__VN_Icon *vn_iconEnvGetSelection(__VN_IconEnv *env);       // head of ALL icons: follow next, test selected

// new; filter with its dot, or null
VN_DirView *VN_dirViewMake(__VN_Dialog *dialog, int item, const char *filter, VN_IconFnTable *table,
                           VN_RGB background, VN_RGB foreground, VN_RGB highlight, void *userData);
int VN_dirViewOpen(__VN_Dialog *dialog, int item, VN_DirView *view); // GL window, -1 none
int VN_dirViewOpenDir(VN_DirView *view, const char *path);           // 1 read, -1 unreadable
void VN_dirViewDraw(VN_DirView *view);
__VN_Icon *VN_dirViewHandleEvent(VN_DirView *view, VN_Event *event); // icon chosen, borrowed, or null
void VN_dirViewFree(VN_DirView **view);

// keeps directories and matching files, suffix cut
void vn_textMatchIconType(VN_Textlist *list, const char *filter);
