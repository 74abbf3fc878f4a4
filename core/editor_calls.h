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
struct __VN_Texture3D;
struct __VN_UDF;
struct VN_Camera;
struct VN_ChapIds;
struct VN_CustomDialog;
struct VN_DbDir;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Event;
struct VN_GrafList;
struct VN_Irect;
struct VN_RenControl;
struct vn_VisibleLine;
struct VN_Textlist;

// All functions of the editor that the core calls: to report changes, and to ask the user. Programs without an editor
// link core/no_editor.cpp instead, where nothing is shown and every question is cancelled. No other function of the
// editor may be called from the core.

// ---- Questions to the user

// Asks a question with two to four buttons and three lines, or shows a notice with one button and three or five lines.
// returnCancels: Return chooses the button that changes nothing. Returns the number of the button, from 0, or -1 if it
// couldn't be shown. core/system/question.h has functions for all of these
int vn_ask(std::initializer_list<const char *> buttons, std::initializer_list<const char *> lines,
           bool returnCancels = false);

// Asks for a name: frees both texts and replaces them by the user's. 0: cancelled, and both texts stay

// Lets the user choose a database. create 0: links an existing one. 1: the list of databases has changed

// Asks for an element's name to save it. several 1: it is one of many, which have no prefix. 2: the user doesn't want
// to save any more of them

// Lets the user choose models or lights by their names. `lights`: the types of nodes whose lights are listed. Returns a
// new list, or null
VN_Textlist *VN_dialogSelectElements(int chapter, const std::vector<VN_GrafType> &lights, const char *names,
                                     int *confirmed);

// Waits for a click on an object in a view. abortButtons: bits of the buttons that end this. Null: the user has ended
// it, and *event may hold the next event
__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int abortButtons);

// Asks how the points of an envelope are assigned to joints; this may change VN_AssgnJntsDefNb. *levels: the depth of
// the skeleton, which the user may change; null if the model is bound already
VN_AssMthd vn_askAssignment(int *levels);

int vn_askProjection(); // asks how to project a texture, to make a mesh's coordinates from it: VN_T2D_, or 0 for none
// Gives a new record with the user's choice, even if cancelled
void vn_nurbsFourSidedDialog(__VN_FourSidedData **data);
// Lets the user drag the sub-region of VN_defaultControl, for a picture of this size; 0: cancelled

// Opens the dialog of an effect or shader. 1: OK, -1: cancelled, 0 and -2: an effect failed, so test for > 0. `shader`
// and `description` may be null
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description);

// Opens the dialog of a texture. scope 1: textures of the model; 0: of its material. texture null: uses the selection.
// Else new textures are appended to the chain, or for solid textures put into *current
void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current);
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **out);

// ---- Interrupts by the user

bool vn_isPressed(int button); // whether a button of mouse or tablet is down now

// For work that can be stopped: whether a mouse button or Escape is down, or was pressed, however briefly
bool vn_wasPressed(int key);

int VN_mouseInterrupt();    // 1: a mouse or tablet button or Escape was pressed; drops waiting input
int vn_wantsToInterrupt();  // whether to stop drawing a scene that takes long to draw
bool vn_isKeyHeld(int key); // whether the key is down now
void vn_forgetInput();      // drops all input that is waiting
int VN_abortion();          // 1: Escape or the middle mouse button was pressed, to stop a render
bool vn_userStops(int useStatusLine); // asks whether to stop a render, in the status line or over the picture

// ---- Progress

// Without a screen, progress goes to standard error, unless a host shows it (VN_tellsProgress). Nothing is shown while
// bit 0 of VN_cusDsoGetRefreshFlag is clear
void VN_dialogInProgressOpen(const char *title);
void VN_dialogInProgressSet(const char *label, float percent); // 0 to 100
void VN_dialogInProgressSetTexts(const char *title, const char *label);
int VN_dialogInProgressIsOpen();
void VN_dialogInProgressRedraw();
void VN_dialogInProgressClose();

void vn_showDrawn(); // sends drawings to the screen now, instead of when the program waits for input
void vn_ringBell();
void VN_cursorChange(int shape); // VN_CursorShape
void VN_showActivity(); // next shape of the busy cursor, at most once a second; cheap enough for inner loops
void VN_stopActivity(); // normal cursor

// ---- Changes of the scene

// Marks views to be drawn again; null: all active ones, whatever they show. flags: VN_REFRESH_ bits; without
// VN_REFRESH_ALL only selected nodes are drawn
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);
void vn_refreshAll(); // only needed after drawing over the views: see editor/view/refresh.h

// Draws all marked views now: called while frames play, and before something is drawn over a view. False: nothing was
// marked
bool vn_refreshNow();

// Call it after the scene was evaluated for its frame. nodes: VN_REFRESH_ALL, or 0 for the selection
void vn_showEvaluated(int nodes);
void VN_flashObject(__VN_GrafNode *node, int unused); // takes up to a second

// ---- Status area

// Shows a message with the label and colour of its kind, and a mark if the log has unread messages. Of a text that is
// too long, the end is shown
void vn_statusDrawMessage(const char *text, int kind, int unread);

// Shows what the mouse buttons do. The texts aren't copied: pass literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);

// ---- Lists

// Show lists, which the caller still owns. The second one lists elements, below a sentence that names the chapter: 14
// still in use, 71 unused, 76 users

// ---- Views




// ---- The screen in the setup file


// ---- Pictures of renders

// Closes the pictures' window and shows the main one. dialog: null outside of dialogs
void VN_menuwindow(__VN_Dialog *dialog);

// The window for pictures of VN_ren, in the middle of the screen
void VN_openRenderWindow(VN_RenControl *control);              // for a sequence. Sets `fborgx` and `fborgy`
void VN_closeRenderWindow(const VN_RenControl *control);       // if VN_openRenderWindow has opened one
void vn_showRow(int row, const std::vector<uint32_t> &pixels); // packed pixels
void vn_showFrameNumber(int frame, int field);                 // above the picture; field 0: a whole frame
void vn_tellIfReduced(const VN_RenControl &control); // in the status line, once the program's window is back

// Pictures of the external ray tracer, while it sends them
void vn_openTracedPicture(int width, int height);
void vn_dimTracedPicture(); // before the next picture is drawn over it
void vn_labelTracedPicture(int frame, int field);
// `part` includes both corners. Packed pixels, from the bottom row up
void vn_showTracedPart(const VN_Irect &part, const uint32_t *pixels);
void vn_waitAtTracedPicture(); // tells that the picture is done, and waits for the middle mouse button or Escape

// Draws lines in a view

void vn_tellOverPicture(const char *text, int seconds);
void vn_waitForClick(); // lets the user look at a finished picture
