#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

// main thread only

// last token of VN_fileTokenRead; callers compare, convert and save it in place
extern char VN_dbInToken[1024];
extern char *vn_chrToken; // points at the 240 bytes of the setup readers' token
extern int32_t vn_ivalue;
extern float vn_fvalue;
extern int32_t vn_svalue; // results of the readers without destination

// newline and three blanks a level; null until VN_setIndent; writers print it first
extern char *VN_indentString;
extern float vn_fileVersion; // version of the ASCII curve file being read

int VN_fileTokenRead(FILE *file); // token in VN_dbInToken; 0 at the end, even if one was read

// 1 found; stop ends a token and is read again; callers pass ';' '}' '='
int VN_fileTokenReach(FILE *file, const char *keyword, int stop);
int VN_fileSkipBlanks(FILE *file);     // the first other character, consumed; 255 at the end
char *VN_stringBinaryRead(FILE *file); // to the next 0 byte; "" at the end; at most 255 characters
int VN_stringBinaryWrite(FILE *file, const char *text); // null writes a 0 byte and returns 0: no failure
char *vn_stringAsciiRead(FILE *file); // text in single quotes; null when empty or at the end
int vn_inToken(FILE *file);           // word in vn_chrToken, another buffer than VN_dbInToken; 0 at the end
int vn_inSvalueNa(FILE *file);        // integer in vn_svalue
void VN_setIndent(int change);        // 1 deeper, -1 back, 0 rebuilds; sets VN_indentString

// new text between the next two commas; the second is read again
int VN_agetStringc(FILE *file, char **text);

// *text = new copy of what stands between the next two quotes; no buffer
void VN_agetString(FILE *file, char **text);
int VN_floatRead(FILE *file, float *value); // 0 at the end of the file
int VN_emptyString(const char *text);       // 1 for null or only blanks, tabs, newlines, backspaces

// next line, one empty line passed over, at most 79 characters; "" at the end
char *vn_stringReading(FILE *stream);
