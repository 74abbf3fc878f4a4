#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_Model;

// Text as geometry: the letters of a TrueType font become models, flat in z = 0, ready to be extruded or animated one
// by one. 64 units of the font are one unit of the scene, so that letters are 16 to 32 high. The hierarchy of a text:
//
//     str_                      the text; its last letter is its first child
//         basech                a letter, without geometry of its own
//             chr_              a face with its holes, or a closed bezier curve
//         char_comp             a letter of several parts, such as an e with an accent
//             basech ...

enum VN_LetterKind : int16_t { VN_LETTERS_FACES, VN_LETTERS_CURVES };

// Makes the models of a text, not yet in the scene. font: an open FILE, which stays open. slant: radians, to the right.
// Null: no memory, or the font can't be read, which the user is told.
//
// The text is UTF-8; invalid bytes count as Latin-1. \\ stands for a backslash, and \ with four digits for the
// character with this code: \0169 is the copyright sign. For characters that the font lacks, its replacement sign is
// shown. The middle mouse button ends a long text early.
__VN_Model *vn_string2modelFile(void *font, const char *text, float slant, int16_t kind);

char *vn_getFontNameFromFile(FILE *font); // the full name, to be freed; null: no English one
