#pragma once

// The status area below the views, and the cursor. Texts are told by core/system/status.h.

void vn_statusDisplayInitPos(); // places of the fields, before the first drawing

void VN_displayMouse(const char *left, const char *middle, const char *right); // VN_statusDisplayMouse
void vn_statusDisplayMouseMenuDefault();                                       // while a menu is open
void VN_statusDisplayPrompt(const char *first, const char *second);            // in the message field, not logged
void vn_statusDisplayUserLogin();                                              // "User: "
void VN_statusDisplayCoordinates(const char *text);                            // the field stays empty

extern float VN_oldmouse1, VN_oldmouse2; // how the pointer follows a fast mouse, at the start; restored at exit
