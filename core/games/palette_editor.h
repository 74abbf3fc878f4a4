#pragma once

#include <stdint.h>

struct DG_Color;
struct DG_Palette;
struct DG_Picture;
struct VN_Event;
struct VN_PictureRGBA;
struct VN_ReindexTable;
struct VN_Scroll;
struct VN_UndoList;
struct __VN_Dialog;

// The palette editor: a group of items inside the dialogs of the paint tool, the colour reduction and the colour
// palette, its hosts. It changes the palette and tells the host what to do with its pictures.

using VN_PaletteRefresh = void (*)(int quiet); // host's reaction to a changed palette
extern DG_Palette **VN_palette;                // address of the host's palette pointer
extern VN_ReindexTable *VN_reindexTable;       // new index of each old one; replaced by each table made

// work left to the host; VN_rdrwPal -2 none, -1 all
extern int VN_rndxCIImg, VN_rdrwCIImg, VN_rdrwPal, VN_dispPalInfo, VN_dispCIImgInfo, VN_compRefCount;
void VN_paletteDataInit(DG_Palette *palette); // default colours

// refresh may be null
void VN_paletteDialogInit(__VN_Dialog *dialog, DG_Palette *palette, VN_PaletteRefresh refresh,
                          int floatValues);
void VN_paletteDialogCleanUp();
int VN_paletteDialHandler(int id, __VN_Dialog *dialog, VN_Event *event, DG_Palette **palette,
                          VN_PictureRGBA *rgba, DG_Picture **indexed, VN_UndoList *undo, int *rndxImg,
                          int *rdrwImg, int *rdrwPal, int *palInfo, int *imgInfo);
int VN_palModeStatusGet(); // 0 nothing, 1 show the prompts anew, 2 unchanged, 3 remove them
void VN_palModeDisplayMessages();

// pictures may be null
void VN_paletteRefreshConfig(__VN_Dialog *dialog, const DG_Palette *palette, const VN_PictureRGBA *picture,
                             const DG_Picture *indexed, int greyApply);
void VN_paletteRefreshAll(__VN_Dialog *dialog, DG_Palette *palette);
void VN_updatePaletteInfo(__VN_Dialog *dialog, DG_Palette *palette);    // counts of entries
void VN_updatePixelInfo(__VN_Dialog *dialog, DG_Palette *palette);      // counts of pixels
int VN_usrPalDraw(__VN_Dialog *dialog, DG_Palette *palette, int entry); // scrolls to entry, -1 not
void VN_usrPalEntryDraw(__VN_Dialog *dialog, DG_Palette *palette, int entry, int updateControls);
void VN_palPickForeGround(const __VN_Dialog *dialog, DG_Palette *palette, int entry);
void VN_palPickBackGround(const __VN_Dialog *dialog, DG_Palette *palette, int entry);

// packed, red lowest; 0 locked
int VN_palColorSet(DG_Palette *palette, uint32_t colour, int foreground, int alphaOnly);

// undo step; copies
void VN_palEntrySave(const __VN_Dialog *dialog, DG_Palette *palette, VN_UndoList *undo, int *rdrwImg,
                     int *rdrwPal, int entry, DG_Color *before, DG_Color *after);
void vn_paletteHandleSysPalClick(const __VN_Dialog *dialog, int dialogId, int fastPick, DG_Palette *palette,
                                 VN_UndoList *undo, int *rdrwImg, int *rdrwPal);
void vn_hackDrawMenu(const __VN_Dialog *dialog, VN_Scroll *item, const char *label); // a menu button

// the caller passes its own flags
int palettePaste(__VN_Dialog *dialog, DG_Palette *source, DG_Palette *palette, int before, VN_UndoList *undo,
                 int follow, int *rndxImage, int *rdrwImage, int *dispPalInfo, int *dispImageInfo);
