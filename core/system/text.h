#pragma once

// Texts end with 0 and hold 8-bit characters of any encoding. Results of type char * are new copies for the
// caller to free, null without memory, unless it says "in place". Null arguments are refused only where it says
// so.

char *stringCopy(const char *text); // null for null

bool vn_textIsEmpty(const char *text);            // null too
bool vn_textsEqual(const char *a, const char *b); // not when one is null, or both

// File names

char *VN_strAddDir(const char *directory, const char *name); // one "/" between
char *VN_strGetDir(const char *path);                        // before the last "/", "" without one
char *VN_strStripDir(const char *path);                      // after the last "/"
char *VN_strBaseName(const char *path);                      // without directory and suffix
char *strAddSuffix(const char *name, const char *suffix); // with "." between; a copy when it has that suffix
char *VN_strStripSuffix(const char *name);      // copy when what follows the last "." holds "/" or "-"
char *vn_strGetSuffix(const char *name);        // after the last ".", or ""
char *vn_strGetSuffixAvecDot(const char *name); // from the last "." on, or ""
const char *VN_shortName(const char *path);     // after the last "/", "." for none: don't free

// buffer, which holds width + 1 bytes; don't free. A longer path becomes "..." and its end
char *VN_strAbbreviatePath(const char *path, char *buffer, int width);

// Numbers in file names: shot.12.pic is frame 12, shot.12.3.pic field 3 of it

int VN_strGetSeqNum(const char *name); // after the last ".", -1 none
char *VN_strStripDigit(char *name);    // in place, returns name; cuts ".12"

// in place; cuts "12" behind the last ".", the dot stays; 1 when cut
int VN_strCheckAndStripDigitOnly(char *name);

// in place, returns name; cuts the extension, which has its dot, then the numbers if asked
char *vn_removeFileExtension(char *name, int stripNumbers, const char *extension);

// 0, 1 or 2 numbers; what isn't found stays unset
int vn_getSequenceNumber(const char *name, const char *extension, int *frame, int *field);

// prefix-name at the first "-" after the first character; prefix null when none. 0 DONE, 1 no memory; both
// new
int VN_splitElementName(const char *fullName, char **prefix, char **name);

// Growing texts

int VN_strAppend(char **text, const char *piece); // owned text, moves; null text becomes a copy; 0 no memory

// Single blanks between words, none before; one at the end stays; null for null or ""
char *VN_collapseSpaceSeparatedString(const char *text);

// Words in one text, separated by blanks or commas

const char *VN_strSearchStringToken(const char *words, const char *word); // points to the whole word, or null
void VN_strAppendTokens(char **words, const char *text); // adds those not yet there; owned, moves

// Lists of texts: an array and its count, both the caller's; the empty list is null, 0. 0: no memory or no
// list

int VN_strStripString(const char *text, const char *separators, char ***list, int *count); // a new list
int VN_strListAppend(const char *text, char ***list, int *count);            // a copy, null stays null
int VN_strListMerge(char ***list, int *count, char **other, int otherCount); // copies, without the null ones
char *VN_strListToString(char **list, int count, const char *separator);     // null for an empty list
int VN_strListDestroy(char **list, int count);                               // frees texts and list

// an owned text becomes a copy of value; null clears it
void VN_strSet(char **text, const char *value);
