#pragma once

// Texts end with 0 and hold 8-bit characters in any encoding. Results of type char * are new copies that the caller
// frees, or null without memory, unless a comment says "in place". Null arguments are allowed only where a comment says
// so.

char *stringCopy(const char *text); // null for null

bool vn_textIsEmpty(const char *text);            // true for null
bool vn_textsEqual(const char *a, const char *b); // false if one is null, or both are

// File names

char *VN_strAddDir(const char *directory, const char *name); // puts one "/" between them
char *VN_strGetDir(const char *path);                        // the part before the last "/", or ""
char *VN_strStripDir(const char *path);                      // the part after the last "/"
char *VN_strBaseName(const char *path);                      // without directory and suffix
char *strAddSuffix(const char *name, const char *suffix); // adds "." and the suffix, unless the name ends with it
char *VN_strStripSuffix(const char *name);      // cuts at the last ".", unless "/" or "-" follow it
char *vn_strGetSuffix(const char *name);        // the part after the last ".", or ""
char *vn_strGetSuffixAvecDot(const char *name); // the part from the last "." on, or ""
const char *VN_shortName(const char *path);     // the part after the last "/", or "."; don't free it

// Returns `buffer`, which has room for width + 1 bytes. A longer path becomes "..." and its end
char *VN_strAbbreviatePath(const char *path, char *buffer, int width);

// Numbers in file names: shot.12.pic is frame 12, and shot.12.3.pic is field 3 of that frame

int VN_strGetSeqNum(const char *name); // the number after the last ".", or -1
char *VN_strStripDigit(char *name);    // in place, returns name; cuts ".12" off

// In place. Cuts "12" off behind the last "." and keeps the dot; 1 if there was a number
int VN_strCheckAndStripDigitOnly(char *name);

// In place, returns `name`. Cuts off the extension, which includes its dot, and with `stripNumbers` the numbers before
// it
char *vn_removeFileExtension(char *name, int stripNumbers, const char *extension);

// Returns how many numbers the name has: 0, 1 or 2. A number that isn't there leaves its variable alone
int vn_getSequenceNumber(const char *name, const char *extension, int *frame, int *field);

// Splits prefix-name at the first "-" that isn't the first character. Both results are new texts; without such a "-"
// the prefix is null. 0: done, 1: no memory
int VN_splitElementName(const char *fullName, char **prefix, char **name);

// Appending

int VN_strAppend(char **text, const char *piece); // *text is owned and may move; null becomes a copy; 0: no memory

// One blank between words, and none at the beginning. A blank at the end stays. Null for null or ""
char *VN_collapseSpaceSeparatedString(const char *text);

// Lists of words in one text, separated by blanks or commas

const char *VN_strSearchStringToken(const char *words, const char *word); // where the whole word is, or null
void VN_strAppendTokens(char **words, const char *text); // adds missing words; *words is owned and may move

// Lists of texts: an array and its count, which the caller owns. An empty list is null and 0. These return 0 without
// memory or without a list

// Splits the text into a new list
int VN_strStripString(const char *text, const char *separators, char ***list, int *count);
int VN_strListAppend(const char *text, char ***list, int *count);            // adds a copy; null stays null
int VN_strListMerge(char ***list, int *count, char **other, int otherCount); // adds copies, leaves out nulls
char *VN_strListToString(char **list, int count, const char *separator);     // null for an empty list
int VN_strListDestroy(char **list, int count);                               // frees texts and list

// Replaces an owned text by a copy of `value`; null clears it
void VN_strSet(char **text, const char *value);
