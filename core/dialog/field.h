#pragma once

#include "core/dialog/items.h"

// The state of a text edit: text, cursor and selection.
//
// The selection goes from `cursor` to `selectionEnd`, never backwards. `movingEnd` is the end that arrow keys and the
// mouse move.

void vn_fieldSetText(VN_TextEdit *edit, const char *text);     // selects the whole text; null means ""
void vn_fieldSelect(VN_TextEdit *edit, int fixed, int moving); // clamps both ends to the text
void vn_fieldSelectWord(VN_TextEdit *edit);                    // selects the word at the cursor
void vn_fieldReplaceSelection(VN_TextEdit *edit, const char *piece); // puts the cursor behind it

bool vn_fieldIsInteger(const VN_TextEdit *edit);
// Truncated in fields for integers
void vn_fieldSetNumber(__VN_Dialog *dialog, int item, float value);

extern int32_t VN_texwidth;                 // = 9; width of a character in pixels, by the screen
int vn_fieldColumns(const VN_Scroll *item); // number of characters that fit into the text edit
void vn_fieldScrollToCursor(VN_Scroll *item);

// The text edit that has the keyboard focus, or null. With colour sliders it is an item of their sub-dialog.
VN_Scroll *vn_dialogActiveText(__VN_Dialog *dialog);
void vn_dialogActivate(__VN_Dialog *dialog, int item); // from 1; clears the selection of the former item
