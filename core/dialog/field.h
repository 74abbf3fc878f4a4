#pragma once

#include "core/dialog/items.h"

// The text of a text edit: what is typed into it, its cursor and its selection.
//
// The selection goes from cursor to selectionEnd, never backwards; anchor is that end of it which moves.

void vn_fieldSetText(VN_TextEdit *edit, const char *text);     // null as ""; all of it is selected
void vn_fieldSelect(VN_TextEdit *edit, int fixed, int moving); // beyond the text: its ends
void vn_fieldSelectWord(VN_TextEdit *edit);                    // between the blanks round the cursor
void vn_fieldType(VN_TextEdit *edit, const char *piece); // in place of the selection; the cursor follows it

bool vn_fieldIsInteger(const VN_TextEdit *edit);
void vn_fieldSetNumber(__VN_Dialog *dialog, int item,
                       float value); // an integer loses what stands behind the point

extern int32_t VN_texwidth;                 // of a letter, = 9; by the size of the screen
int vn_fieldColumns(const VN_Scroll *item); // characters that a text edit has room for
void vn_fieldScrollToCursor(VN_Scroll *item);

// The text edit that takes the keys; null when there is none. In colour sliders it is one of their own dialog.
VN_Scroll *vn_dialogActiveText(__VN_Dialog *dialog);
void vn_dialogActivate(__VN_Dialog *dialog, int item); // from 1; the former one loses its selection
void vn_fieldRedraw(__VN_Dialog *dialog, int item);    // with cursor and selection if it is the active one
