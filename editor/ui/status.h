#pragma once

void vn_statusDisplayInitPos(); // field layout, before the first drawing
void VN_displayMouse(const char *left, const char *middle, const char *right); // what the buttons do
void vn_statusDisplayMouseMenuDefault();                                       // while a menu is open

// two texts in the message field, not logged
void VN_statusDisplayPrompt(const char *first, const char *second);
void vn_statusDisplayUserLogin();                   // "User: "
void VN_statusDisplayCoordinates(const char *text); // the field stays empty

void VN_toggleActivity(); // flips VN_busyCursor

extern float VN_oldmouse1, VN_oldmouse2; // mouse warp at start-up, restored at exit
