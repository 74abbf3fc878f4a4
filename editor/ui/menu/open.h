#pragma once

struct __VN_Menu;
struct VN_Event;

// A menu while it is open: how it is drawn, and the loop in which the user chooses from it. It lies in the pop-up
// planes of the main window, or in a window of its own while shaded views are shown. A click beside it closes it.

// ---- Choosing ----

// Opens the menu at the place that it was given, until the user chose or gave up, and closes it. event: type MENU or
// OTHER with the menu's id as value, the entry as code and subCode 1 for a custom effect; NONE given up. x, y: where
// the pointer goes back to
void vn_menuSelect(__VN_Menu *menu, VN_Event *event, int x, int y);

// ---- Drawing: nothing of it without a screen or in silent mode ----

void vn_popupOpen(__VN_Menu *menu);  // draws it and puts the pointer on its current entry
void vn_popupErase(__VN_Menu *menu); // and gives the pointer back to its parent
void vn_popupDraw(__VN_Menu *menu);
void vn_popupDrawEntry(__VN_Menu *menu, int entry, int colour,
                       int arrowOnly);              // colour -1: by the entry's state
void vn_popupDrawChain(__VN_Menu *menu);            // its parents first
void vn_popupRedrawChain(__VN_Menu *menu);          // the whole screen below it first
void vn_popupMoveWindow(__VN_Menu *menu, int hide); // its own window, out of the way or back
void vn_popupSetTarget(__VN_Menu *menu);            // what is drawn next is drawn there
void vn_popupConfineCurrent(__VN_Menu *menu);       // the pointer, to the current entry
void vn_popupReleaseCursor(int x, int y);

// ---- Modes of all menus ----

bool vn_menuLettersShow();     // Alt or Ctrl is held: letters are underlined and choose at once
void vn_setLearnMode(int on);  // a choice teaches a quick key
void vn_setSilentMode(int on); // choices are made without anything to see
int vn_silentMode();
