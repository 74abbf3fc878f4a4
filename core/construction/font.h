#pragma once

#include <stdint.h>
#include <stdio.h>

struct __VN_Model;

// Text as geometry: the letters of a TrueType font become models, flat in z = 0, ready to be extruded or animated one by
// one. They are as large as the font's units say, 64 of them to one of the scene: 16 to 32 high.
//
//     str_                      the text; each letter is put in front of those before it, so that the last one comes first
//         basech                a letter: its father has no geometry
//             chr_              a face with its holes, or a closed bezier curve
//         char_comp             a letter of several parts, an accent over an e
//             basech ...

enum VN_LetterKind : int16_t { VN_LETTERS_FACES, VN_LETTERS_CURVES };

// New, not yet in the scene; null: no memory, or not a font that can be read, which the user is told. `font` is an open
// FILE and stays open. slant: radians, to the right.
//
// The text is UTF-8; bytes that aren't count as Latin-1. \\ is a backslash, and \ with four digits the character of that
// number: \0169 is the copyright sign. Characters that the font lacks show its sign for that. The middle mouse button ends
// a long text early
__VN_Model *vn_string2modelFile(void *font, const char *text, float slant, int16_t kind);

char *vn_getFontNameFromFile(FILE *font); // full name, new; null: it has none in English
