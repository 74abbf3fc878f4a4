#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// Readers of text files. They share global state, so only the main thread may use them.

// Files of databases: words between blanks. The stop character also ends a word, and begins the next one. VN_dbInToken
// holds the word until the next one is read.
extern char VN_dbInToken[1024];
int VN_fileTokenRead(FILE *file); // stops at ';'; 0 at the end of the file, even if a last word was read
int VN_fileTokenReach(FILE *file, const char *keyword, int stop); // skips to the keyword; 0: there is none
int VN_fileSkipBlanks(FILE *file); // reads and returns the first other character, or 255 at the end

// Texts in binary files, which end with a 0 byte
char *VN_stringBinaryRead(FILE *file);                  // a new text of at most 255 characters; "" at the end
int VN_stringBinaryWrite(FILE *file, const char *text); // null writes "" and returns 0, which is no failure

// 1: *text is a new copy of the text between the next two commas, at most 255 characters. The next read begins with the
// second comma. 0, and null: there is no further comma
int VN_agetStringc(FILE *file, char **text);

// *text is a new copy of the text between the next two quotes, of any length
void VN_agetString(FILE *file, char **text);
int VN_floatRead(FILE *file, float *value); // 0 at the end of the file
int VN_emptyString(const char *text);       // 1 for null or only blanks, tabs, newlines, backspaces

// The next line, of at most 79 characters; it skips one empty line. "" at the end
char *vn_stringReading(FILE *stream);

// The functions below read and write the text files of settings, keys and animation: words between blanks, tabs and
// newlines; texts in single quotes; numbers with a decimal point in any locale. Sections have no closing word: the
// reader of a section returns at the first word that it doesn't know. That word stays in vn_token for the next
// section.

// The current word, of at most 239 characters, or "" at the end of the file. This isn't VN_dbInToken
extern char *vn_token;
extern int32_t vn_ivalue, vn_svalue; // results of the functions without a destination
extern float vn_fvalue;

// Version of the file that is read; its loader sets it, and the format of curve keys depends on it
extern float vn_fileVersion;

// These return 0 at the end of the file and don't change their destination then. Text that is no number counts as 0.
int vn_inToken(FILE *file);        // reads the next word
bool vn_isToken(const char *word); // whether this is the current word
int vn_inIvalue(FILE *file, int32_t *value);
int vn_inIvalueNa(FILE *file);               // into vn_ivalue
int vn_inSvalue(FILE *file, int32_t *value); // low 16 bits, with their sign
int vn_inSvalueNa(FILE *file);               // into vn_svalue
int vn_inFvalue(FILE *file, float *value);
int vn_inFvalueNa(FILE *file);                         // into vn_fvalue
int vn_vectorAsciiRead(FILE *file, VN_Vector *vector); // three numbers; 1 stored, 0 also for null

// A new copy of the text between quotes, of at most 237 characters; null if it is empty, or at the end
char *vn_stringAsciiRead(FILE *file);

// Reads one number of a line. `end` gets the place behind the number, or `text` if there is none
float vn_textToFloat(const char *text, const char **end = nullptr);

// A newline, and three blanks for each level; null until VN_setIndent is first called
extern char *VN_indentString;
void VN_setIndent(int change); // 1: one level deeper, -1: back, 0: makes VN_indentString anew

// These write a blank at the end. Some begin with a new line at the present level.
void vn_writeKeyword(FILE *file, const char *keyword); // new line
void vn_writeInt(FILE *file, int value);

// With as many digits as it takes to read the same number
void vn_writeFloat(FILE *file, float value);
int VN_vectorAsciiWrite(FILE *file, const VN_Vector *vector); // on a new line, one level deeper; 0 for null

// Writes a new line with the keyword and the text in quotes; null counts as "". A text that can't be read back, because
// it has a quote in it or is too long, is left out with its keyword. Then there is an error message, and the result is
// false
bool vn_writeText(FILE *file, const char *keyword, const char *text);
