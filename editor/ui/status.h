#pragma once

// The status area below the views, and the cursor. core/system/status.h has the functions that show texts.

void vn_statusDisplayInitPos(); // computes the positions of the fields; call before the first drawing

void VN_displayMouse(const char *left, const char *middle, const char *right); // as VN_statusDisplayMouse
void vn_statusDisplayMouseMenuDefault();                                       // while a menu is open
void VN_statusDisplayPrompt(const char *first, const char *second);            // in the message field; not logged
void vn_statusDisplayUserLogin();                                              // "User: "
void VN_statusDisplayCoordinates(const char *text);                            // does nothing

extern float VN_oldmouse1, VN_oldmouse2; // the pointer's acceleration at the start, restored at exit
