#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// Readers of text files. They share their state: main thread only.

// The database's files: words between blanks. A word also ends at the stop character, which begins the next
// one. VN_dbInToken holds the word until the next read.
extern char VN_dbInToken[1024];
int VN_fileTokenRead(FILE *file); // stops at ';'; 0 at the end of the file, even when a last word was read
int VN_fileTokenReach(FILE *file, const char *keyword, int stop); // skips to the keyword; 0: it never comes
int VN_fileSkipBlanks(FILE *file); // the first other character, consumed; 255 at the end

// Texts in binary files, up to a 0 byte
char *VN_stringBinaryRead(FILE *file);                  // new; cut behind 255 characters; "" at the end
int VN_stringBinaryWrite(FILE *file, const char *text); // null writes "" and returns 0: no failure

// 1: *text = new copy of what stands between the next two commas, at most 255 characters; the second comma is
// read again. 0 and null: no comma left
int VN_agetStringc(FILE *file, char **text);

// *text = new copy of what stands between the next two quotes; no buffer
void VN_agetString(FILE *file, char **text);
int VN_floatRead(FILE *file, float *value); // 0 at the end of the file
int VN_emptyString(const char *text);       // 1 for null or only blanks, tabs, newlines, backspaces

// next line, one empty line passed over, at most 79 characters; "" at the end
char *vn_stringReading(FILE *stream);

// The layer below serves the text files of settings, keys and animation: words between blanks, tabs
// and newlines; texts in single quotes; numbers as in the "C" locale, whatever the host has set. A
// section has no end word: its reader returns with the first word that it doesn't know in
// vn_chrToken, and that is the next section's.

// current word, "" at the end of the file; at most 239 characters, another buffer than VN_dbInToken
extern char *vn_chrToken;
extern int32_t vn_ivalue, vn_svalue; // results of the readers without destination
extern float vn_fvalue;
extern float vn_fileVersion; // of the file being read: its loader sets it, curve keys depend on it

// Readers answer 0 at the end of the file and then leave their destination alone. What is no number
// counts as 0.
int vn_inToken(FILE *file);        // the next word
bool vn_isToken(const char *word); // the current word is this one
int vn_inIvalue(FILE *file, int32_t *value);
int vn_inIvalueNa(FILE *file);               // into vn_ivalue
int vn_inSvalue(FILE *file, int32_t *value); // low 16 bits, with their sign
int vn_inSvalueNa(FILE *file);               // into vn_svalue
int vn_inFvalue(FILE *file, float *value);
int vn_inFvalueNa(FILE *file);                         // into vn_fvalue
int vn_vectorAsciiRead(FILE *file, VN_Vector *vector); // three numbers; 1 stored, 0 also for null

// new copy of the text between quotes, cut behind 237 characters; null when empty or at the end
char *vn_stringAsciiRead(FILE *file);

// one number of a line; end: where it stops, at text itself when there is none
float vn_textToFloat(const char *text, const char **end = nullptr);

// newline and three blanks a level; null until the first VN_setIndent
extern char *VN_indentString;
void VN_setIndent(int change); // 1 deeper, -1 back, 0 rebuilds VN_indentString

// Each starts a new line at the present level, or not, and ends with a blank.
void vn_outKeyword(FILE *file, const char *keyword); // new line
void vn_outIvalue(FILE *file, int value);
void vn_outFvalue(FILE *file, float value);                   // reads back as the same number
int VN_vectorAsciiWrite(FILE *file, const VN_Vector *vector); // new line, one level deeper; 0 for null

// new line with the keyword and the text in quotes; null counts as "". A text that the reader could
// not give back (a quote in it, too long) is left out with its keyword: an error message, and 0
int vn_outText(FILE *file, const char *keyword, const char *text);
