#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

char *VN_strAddDir(const char *directory, const char *name); // one "/" between
char *VN_strGetDir(const char *path);                        // before the last "/", "" without one
char *VN_strStripDir(const char *path);                      // after the last "/"
char *VN_strBaseName(const char *path);                      // without directory and suffix
char *VN_strStripSuffix(const char *name);      // copy when what follows the last "." holds "/" or "-"
char *vn_strGetSuffix(const char *name);        // without the dot, or ""
char *vn_strGetSuffixAvecDot(const char *name); // with the dot, or ""
const char *VN_shortName(const char *path);     // points into path: don't free

// buffer, which holds width + 1 bytes; don't free
char *VN_strAbbreviatePath(const char *path, char *buffer, int width);
int VN_strGetSeqNum(const char *name); // after the last ".", -1 none
char *VN_strStripDigit(char *name);    // IN PLACE, returns name; cuts ".12"

// IN PLACE; cuts "12" behind the last ".", the dot stays; 1 when cut
int VN_strCheckAndStripDigitOnly(char *name);

// IN PLACE, returns name; extension with its dot
char *vn_removeFileExtension(char *name, int stripNumbers, const char *extension);

// 0, 1 or 2 numbers; what isn't found stays unset
int vn_getSequenceNumber(const char *name, const char *extension, int *frame, int *field);

// 0 DONE, 1 no memory; both new; prefix null when none
int VN_splitElementName(const char *fullName, char **prefix, char **name);
int VN_strAppend(char **text, const char *piece); // owned text, moves; null text becomes a copy

// single blanks; one at the end stays; null for null or ""
char *VN_collapseSpaceSeparatedString(const char *text);
void VN_strAppendTokens(char **words, const char *text); // adds words not yet there; owned, moves

// new list; 1 with null, 0 when only separators
int VN_strStripString(const char *text, const char *separators, char ***list, int *count);
int VN_strListAppend(const char *text, char ***list, int *count);            // TEXT FIRST; a copy
int VN_strListMerge(char ***list, int *count, char **other, int otherCount); // copies
char *VN_strListToString(char **list, int count, const char *separator);     // null for an empty list
int VN_strListDestroy(char **list, int count);                               // frees texts and list
