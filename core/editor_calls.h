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
struct VN_StructColSliders;
struct VN_Textlist;

// All functions of the editor that the core calls: to report changes, and to ask the user. Programs without an editor
// link core/no_editor.cpp instead, where nothing is shown and every question is cancelled. No other function of the
// editor may be called from the core.

// ---- Questions to the user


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

// Opens the dialog of an effect or shader. 1: OK, -1: cancelled, 0 and -2: an effect failed, so test for > 0. `shader`
// and `description` may be null
int vn_cusDialogHandle(VN_CustomDialog *dialog, int edit, __VN_UDF *shader, const char *description);

// Opens the dialog of a texture. scope 1: textures of the model; 0: of its material. texture null: uses the selection.
// Else new textures are appended to the chain, or for solid textures put into *current
void VN_txt2dDialog(int scope, __VN_LclMap *texture, __VN_LclMap **chain, __VN_LclMap **current);
void VN_txt3dDialog(int scope, __VN_Texture3D *texture, __VN_Texture3D **out);

// ---- Interrupts by the user

bool vn_isPressed(int button); // whether a button of mouse or tablet is down now

bool vn_isKeyHeld(int key); // whether the key is down now

// ---- Changes of the scene

// Marks views to be drawn again; null: all active ones, whatever they show. flags: VN_REFRESH_ bits; without
// VN_REFRESH_ALL only selected nodes are drawn
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);
void vn_refreshAll();     // only needed after drawing over the views: see editor/view/refresh.h
void vn_refreshViews();   // also grid and axes
void vn_refreshFcurves(); // views of f-curves
void vn_unselectAll();    // also draws all nodes again
void vn_camRefreshViews(VN_Camera *camera); // views that use this camera

void VN_flashObject(__VN_GrafNode *node, int unused); // takes up to a second

// Call this when an object looks different at any frame, after marking models or displays, or for undo; from any thread
void vn_fastPlaySceneChanged();

// Drops kept frames of playback. Call it with (null, -1, 1) after any change of the animation. Views notice a moved
// camera by themselves
void VN_fastSetDirty(__VN_Grafport *view, int frame, int allFrames);
// Frees the kept frames of a view; null: of all views, also hidden ones
void VN_fastPlayDeleteAll(__VN_Grafport *view);

void VN_fcvScrollBuild(); // renews the name lists when the edited curves have changed; nothing while VN_scngl is null

// Spreadsheets: run the view's query; show changed values; follow the scene's selection; build everything again
void VN_sprdExec(__VN_Grafport *view, VN_ElemDict *dict, int redraw);
void VN_sprdRefreshSprdView(__VN_Grafport *view);
void VN_sprdUpdateSelect();
void VN_sprdAllContentDispose();

// ---- Panels and status area

void VN_modeBoxRefresh();       // shows which modes are on
void VN_playboxUpdate();        // shows VN_frameStart and VN_frameEnd
void VN_fsliderDraw(int frame); // marks the frame on the time slider

// Shows what the mouse buttons do. The texts aren't copied: pass literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);

// ---- Menus

// Menus are registered under their ids, in a table for each module and one for the views
void vn_menuRegister(__VN_Menu *menu);
void vn_menuForget(const __VN_Menu *menu);

void vn_menuFit(__VN_Menu *menu); // computes its size and the place of the shortcuts
// Places the menu with its submenus, all inside the screen. x, y: its upper corner
void vn_popupPrepared(__VN_Menu *menu, int x, int y);

// Sets the check marks of all entries for this command, in every module. rsrc/ui/menus.txt has the names of commands
void vn_markCommand(const char *command, int on);

// ---- Items of dialogs whose values have changed

__VN_Dialog *vn_dialogOfItem(const VN_Scroll *item); // the open dialog that contains it, or null
void VN_scrollDraw(VN_Scroll *item);
void VN_scrollTextEditDraw(VN_Scroll *item, int active);        // active 1: with cursor and selection
void VN_scrollPosDraw(VN_Scroll *item, int which, int pressed); // arrows of a text: 0 both, 1 left, 2 right
// Moves the bar to the number in `text`
void VN_sliderSet(__VN_Dialog *dialog, int item, const char *text, int redraw);
VN_RGBA vn_colSliderGet(VN_StructColSliders *group); // RGB, whatever the colour model
void vn_colSliderSet(VN_StructColSliders *group, VN_RGBA colour);
void vn_dbDrawDirty(__VN_Textnode *entries, int index, int x, int y); // for __VN_Textnode::drawMark
void vn_cropViewFree(VN_CropView *view);                              // frees the record and its pictures

// ---- Views. The functions with "Next" step from null to the first view, and return 0 behind the last

int VN_windowGetNext(__VN_Grafport **view);
int VN_windowGetNextVisible(__VN_Grafport **view);
int VN_windowGetNextActive(__VN_Grafport **view); // only visible views that take part in refreshes
void VN_windowGetHilite(__VN_Grafport **view);    // the one that the user has marked, or null
void VN_windowViewGetHilite(__VN_Grafport **view); // the same; null, with a message, if it shows no scene
__VN_Grafport *VN_windowCamActive(int viewType); // the first active view of a VN_ViewType, or null
bool vn_showsScene(const __VN_Grafport *view);   // false for f-curves, schematic, dope sheet and spreadsheet






void vn_siriusSetMatrix();              // live video: loads its matrix as the texture matrix
void vn_siriusResetMatrix(int texture); // restores the texture matrix, if `texture` is 1
