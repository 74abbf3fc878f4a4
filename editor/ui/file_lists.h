#pragma once

#include <string>
#include <vector>

struct __VN_Dialog;
struct VN_Textlist;

// 0 unreadable, list null; else the caller's
int VN_directoryFillScroll(__VN_Dialog *dialog, int item, const char *directory, const char *suffix,
                           int unused, VN_Textlist **list);

// The user chose an entry, which is FREED. 1: the view shows that directory, *directory and *list are replaced; 0:
// all stays, it is a file or can't be read
int VN_directoryChangeScroll(__VN_Dialog *dialog, int item, char **directory, char *entry, const char *suffix,
                             int unused, VN_Textlist **list);

// Shows a directory in a file dialog: subdirectories and the files with the first suffix, then those with each other one,
// all without them. One that isn't there can be made. The new list takes the place of *shown, which is freed; null: all
// stays, and the message item says why, but for a missing directory when isQuiet
VN_Textlist *openDir(__VN_Dialog *dialog, const char *path, const std::vector<std::string> &suffixes,
                     VN_Textlist **shown, int listItem, int pathItem, int messageItem, bool isQuiet);

// chosen path without suffix, null cancelled; startName is a proposed name, not a directory
char *VN_getFilename(const char *suffix, const char *startName);
char *VN_getFileName(const char *suffix, const char *startName, const char *prompt,
                     const char *title = nullptr); // of the dialog; null: "Browser"

// new list of paths, null cancelled
VN_Textlist *VN_dialogFileNameGet(const char *suffix, const char *startName, int multiple);
