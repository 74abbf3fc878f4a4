#pragma once

#include <initializer_list>
#include <stdint.h>
#include <stdio.h>

#include <vector>

enum VN_AssMthd : int32_t;
enum VN_GrafType : int32_t;
struct __VN_Dialog;
struct __VN_Elem;
struct __VN_FourSidedData;
struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_LclMap;
struct __VN_Menu;
struct __VN_Textnode;
struct __VN_Texture3D;
struct __VN_UDF;
struct VN_Camera;
struct VN_ChapIds;
struct VN_CropView;
struct VN_CustomDialog;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Event;
struct VN_GrafList;
struct VN_Irect;
struct VN_RenControl;
struct VN_RGBA;
struct VN_Scroll;
struct vn_VisibleLine;
struct VN_StructColSliders;
struct VN_Textlist;

// What the core calls of the editor: it tells that something has changed, and asks the user. Programs without an editor link
// core/no_editor.cpp in its place, where nothing is shown and every question is cancelled. Whoever adds a line lets the core ask
// the editor.

// ---- The user is asked

// A question of two to four buttons and three lines, or a notice of one button and three or five lines. returnCancels: Return
// means the button that changes nothing. The pressed button from 0, -1 not shown. core/system/question.h has functions for all
int vn_ask(std::initializer_list<const char *> buttons, std::initializer_list<const char *> lines,
           bool returnCancels = false);

// 0 cancelled; frees and replaces both texts
int vn_dialogGetName(const char *title, char **prefix, char **name);

// 1 the list of databases has changed; create 0 links an existing one
int VN_dialogSetDatabase(VN_ElemDict *dict, VN_DbDir *databases, VN_DbInfo **current, VN_ChapIds *chapters,
                         int create);

// several: one of many, without prefix; 2 when the user stops them all
int VN_dialogSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several);

// Models or lights by their names; of lights, those that nodes of these types show. A new list, or null
VN_Textlist *VN_dialogSelectElements(int chapter, const std::vector<VN_GrafType> &lights, const char *names,
                                     int *confirmed);

// A click on an object in a view. abortButtons: bits of the buttons that end it. Null: given up, *event may wait
__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int abortButtons);

// How the points of an envelope are given to joints, which may change VN_AssgnJntsDefNb. levels: how deep the skeleton
// goes, and what the user makes of it; null: it is bound already
VN_AssMthd vn_askAssignment(int *levels);

int vn_askProjection(); // VN_T2D_, from which a mesh gets the coordinates of its texture; 0 none
void vn_nurbsFourSidedDialog(__VN_FourSidedData **data); // a new record with the choice, also after a cancel
// Drags the sub-region of VN_defaultControl, in a picture of that many pixels; 0 cancelled
int VN_doSubregion(int width, int height);

// 1 OK, -1 cancelled, 0 and -2 an effect failed: test > 0; the last two may be null
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description);

// scope 1 the model's textures, 0 its material's. texture null: by selection; else what the user makes of it is appended to the
// chain, of solid ones stands in *out
void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current);
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **out);

// ---- Does the user want to stop?

bool vn_isPressed(int button); // now, on mouse or tablet

// For work that can be stopped: a mouse button or Escape is down, or its press waits, however short it was
bool vn_wasPressed(int key);

int VN_mouseInterrupt();              // 1: a mouse or tablet press waits
int vn_wantsToInterrupt();            // a drawing of the scene that takes long
bool vn_isKeyHeld(int key);           // now
void vn_forgetInput();                // what was pressed until now means nothing else
int VN_abortion();                    // 1 while the user presses what stops a render, without any question
bool vn_userStops(int useStatusLine); // asks whether to stop a render, there or over the picture

// ---- How far the work is

// Without a screen on standard error, unless a host shows progress (VN_tellsProgress); silent while bit 0 of
// VN_cusDsoGetRefreshFlag is clear
void VN_dialogInProgressOpen(const char *title);
void VN_dialogInProgressSet(const char *label, float percent); // 0 to 100
void VN_dialogInProgressSetTexts(const char *title, const char *label);
int VN_dialogInProgressIsOpen();
void VN_dialogInProgressRedraw();
void VN_dialogInProgressClose();

void vn_showDrawn(); // what was drawn until now can be seen, also while nobody asks for input
void vn_ringBell();
void VN_cursorChange(int shape); // VN_CursorShape
void VN_showActivity();          // next busy shape, at most once a second; callable from inner loops
void VN_stopActivity();          // normal cursor

// ---- The scene has changed

// Marks views; null: all active ones, whatever they show. VN_REFRESH_ bits, without VN_REFRESH_ALL only selected nodes. What
// else the functions below are asked for, as both buffers, comes by itself
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);
void vn_refreshSelected();                  // selected nodes
void vn_refreshAll();                       // all nodes
void vn_refreshViews();                     // with grid and axes
void vn_refreshFcurves();                   // views of f-curves
void vn_unselectAll();                      // and draws all nodes
void vn_camRefreshViews(VN_Camera *camera); // that show it

// Draws what is marked: where frames play, and before something is drawn over it. False: nothing was
bool vn_refreshNow();

void vn_showEvaluated(int nodes); // the scene is at its frame. VN_REFRESH_ALL, or 0 for the selection
void VN_flashObject(__VN_GrafNode *node, int unused); // up to a second

// An object isn't shown as it was, at any frame. By whoever marks models, displays or a step of undo; from any thread
void vn_fastPlaySceneChanged();

// (null, -1, 1) after any change of the animation. A view whose camera was moved notices that by itself
void VN_fastSetDirty(__VN_Grafport *view, int frame, int allFrames);
void VN_fastPlayDeleteAll(
    __VN_Grafport *view); // frees what is kept of frames; null: of all views, hidden ones too

void VN_fcvScrollBuild(); // name lists, after any change of the editor's curves; nothing while VN_scngl is null

// Sheets: runs the view's query; shows other values; follows the scene's selection; builds all anew
void VN_sprdExec(__VN_Grafport *view, VN_ElemDict *dict, int redraw);
void VN_sprdRefreshSprdView(__VN_Grafport *view);
void VN_sprdUpdateSelect();
void VN_sprdAllContentDispose();

// ---- Panels and status area

void VN_refreshCounter();       // after each change of selection or transformation
void VN_modeBoxRefresh();       // what is lit in it
void VN_playboxUpdate();        // shows VN_frameStart and VN_frameEnd
void VN_fsliderDraw(int frame); // marks the frame
void VN_buttonOff(int group);
void VN_buttonKeepHilite(int group); // a group's id, not a control's

// Label and colour of the kind, a mark when the log holds news, and the end of the text where it is too long
void vn_statusDrawMessage(const char *text, int kind, int unread);
void VN_mdlStatusMessages(); // prompts of the current mode

// What the mouse buttons do. The texts are kept, not copied: literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);

// ---- Menus

// By their ids: one table for each module, one for the views. Others are in none
void vn_menuRegister(__VN_Menu *menu);
void vn_menuForget(const __VN_Menu *menu);

void vn_menuFit(__VN_Menu *menu); // its size, and where the shortcuts stand
void vn_popupPrepared(__VN_Menu *menu, int x,
                      int y); // its upper corner, with its submenus; it stays on the screen

// Sets the check marks of all entries that do this, in every module. Commands have their names from rsrc/ui/menus.txt
void vn_markCommand(const char *command, int on);

// ---- Items of dialogs, whose values have changed

__VN_Dialog *vn_dialogOfItem(const VN_Scroll *item); // the open one, or null
void VN_scrollDraw(VN_Scroll *item);
void VN_scrollTextEditDraw(VN_Scroll *item, int active);                        // 1 with cursor and selection
void VN_sliderSet(__VN_Dialog *dialog, int item, const char *text, int redraw); // bar at the number in text
VN_RGBA vn_colSliderGet(VN_StructColSliders *group);                            // RGB in any colour model
void vn_colSliderSet(VN_StructColSliders *group, VN_RGBA colour);
void vn_dbDrawDirty(__VN_Textnode *entries, int index, int x, int y); // a __VN_Textnode::drawMark
void vn_cropViewFree(VN_CropView *view);                              // record and pictures

// Lists to read. The second shows elements, with a sentence that names the chapter: 14 still in use, 71 unused, 76 users
void VN_scrollingMsgBox(VN_Textlist *list, const char *label, const char *title); // it stays the caller's
void VN_dbMListElems(VN_ElemDict *dict, VN_ElemList *list, int sentence, const char *chapter,
                     const char *title);

// ---- Views. Steps from null to the first; 0 behind the last

int VN_windowGetNext(__VN_Grafport **view);
int VN_windowGetNextVisible(__VN_Grafport **view);
int VN_windowGetNextActive(__VN_Grafport **view);     // visible ones that take part in refreshes
void VN_windowGetHilite(__VN_Grafport **view);        // the one that the user has marked, or null
void VN_windowViewGetHilite(__VN_Grafport **view);    // null and a message when it doesn't show the scene
__VN_Grafport *VN_windowCamActive(int viewType);      // first active one of a VN_ViewType, or null
bool vn_showsScene(const __VN_Grafport *view);        // not f-curves, schematic, dope sheet or spreadsheet
int VN_dispModeToggle(__VN_Grafport *view, int mode); // to a VN_DisplayType; 1 changed, 0 inactive or refused

void VN_windowResetAll();   // plain views, before a scene or setup is read
void VN_windowRestoreAll(); // after it: the screen follows the records

void vn_useMouseSettings(bool speedToo); // vn_mouse (core/database/mouse_settings.h), of the display

// ---- What the setup file keeps of the screen

void vn_windowLayoutRead(FILE *file);  // one WINDOW_LAYOUT block
void vn_windowLayoutWrite(FILE *file); // the active module and a block for each view

// ---- Pictures of renders

void VN_menuwindow(__VN_Dialog *dialog); // closes their window, back to the main one; null outside dialogs

// VN_ren's, in the middle of the screen
void VN_openRenderWindow(VN_RenControl *control);              // for a sequence. Sets `fborgx` and `fborgy`
void VN_closeRenderWindow(const VN_RenControl *control);       // when the former opened it
void vn_showRow(int row, const std::vector<uint32_t> &pixels); // packed
void vn_showFrameNumber(int frame, int field);                 // above it; field 0: a whole frame
void vn_tellIfReduced(const VN_RenControl &control); // on the status line, once the program's window is back

// Those of the external tracer, while they come
void vn_openTracedPicture(int width, int height);
void vn_dimTracedPicture(); // the next one comes over it
void vn_labelTracedPicture(int frame, int field);
void vn_showTracedPart(const VN_Irect &part,
                       const uint32_t *pixels); // both corners included; packed, from the bottom row up
void vn_waitAtTracedPicture(); // tells that it is done, and stays until a mouse button or Escape is pressed

// A drawing of lines, in a view
void vn_drawVisibleLines(const __VN_Grafport *view, const std::vector<vn_VisibleLine> &lines);
void vn_waitAtDrawing(); // until a mouse button is pressed

void vn_tellOverPicture(const char *text, int seconds);
void vn_waitForClick(); // so that a finished picture can be looked at

void vn_siriusSetMatrix();              // live video: its matrix into the texture matrix
void vn_siriusResetMatrix(int texture); // and back; acts for 1 only
