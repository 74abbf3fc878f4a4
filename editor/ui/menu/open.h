#pragma once

struct __VN_Menu;
struct VN_Event;

// Open menus: drawing, and the loop in which the user chooses. A menu is in the pop-up planes of the main window, or in
// its own window while shaded views are shown. A click outside closes it.

// ---- Choosing ----

// Opens the menu at its position, waits until the user chooses or gives up, and closes it. event: type MENU or OTHER,
// with the menu's id in `value`, the entry in `code`, and subCode 1 for a custom effect; type NONE if the user gave up.
// x, y: where the pointer is put afterwards
void vn_menuSelect(__VN_Menu *menu, VN_Event *event, int x, int y);

enum : int { VN_MENU_SHOW, VN_MENU_HIDE };

// ---- Drawing: these do nothing without a screen or in silent mode ----

void vn_popupOpen(__VN_Menu *menu);  // draws the menu and puts the pointer on its current entry
void vn_popupErase(__VN_Menu *menu); // also moves the pointer back to the parent menu
void vn_popupDraw(__VN_Menu *menu);
// colour -1: it depends on the entry's state
void vn_popupDrawEntry(__VN_Menu *menu, int entry, int colour = -1, int arrowOnly = 0);
void vn_popupDrawChain(__VN_Menu *menu);            // draws the parents first
void vn_popupRedrawChain(__VN_Menu *menu);          // redraws the screen below first
void vn_popupMoveWindow(__VN_Menu *menu, int hide); // moves the menu's own window: VN_MENU_HIDE or SHOW
void vn_popupSetTarget(__VN_Menu *menu);            // later drawing goes to the menu
void vn_popupConfineCurrent(__VN_Menu *menu);       // moves the pointer to the current entry
void vn_popupReleaseCursor(int x, int y);

// ---- Modes of all menus ----

bool vn_menuShowsLetters();    // true while Alt or Ctrl is held: letters are underlined and choose at once
void vn_setLearnMode(int on);  // 1: choosing an entry defines a quick key
void vn_setSilentMode(int on); // 1: menus are handled without being visible
int vn_silentMode();
