#pragma once

#include <string>
#include <vector>

struct __VN_Dialog;
struct VN_Textlist;

// Returns 0 if the directory can't be read, with a null list. Otherwise the caller owns the list
int VN_directoryFillScroll(__VN_Dialog *dialog, int item, const char *directory, const char *suffix,
                           int unused, VN_Textlist **list);

// For an entry that the user has chosen; FREES `entry`. Returns 1 if the list now shows that directory: *directory and
// *list are replaced. Returns 0 if the entry is a file or can't be read: nothing changes
int VN_directoryChangeScroll(__VN_Dialog *dialog, int item, char **directory, char *entry, const char *suffix,
                             int unused, VN_Textlist **list);

// Shows a directory in a file dialog: first the subdirectories and the files with the first suffix, then the files with
// each other suffix. The suffixes are not shown. If the directory doesn't exist, the user is asked whether to make it.
// The new list replaces the one in *shown, which is freed. Returns null if nothing changed: the message item says why,
// except for a missing directory if `isQuiet`
VN_Textlist *openDir(__VN_Dialog *dialog, const char *path, const std::vector<std::string> &suffixes,
                     VN_Textlist **shown, int listItem, int pathItem, int messageItem, bool isQuiet);

// Returns the chosen path without suffix; null: cancelled. startName: a proposed file name without directory
char *VN_getFilename(const char *suffix, const char *startName);
// The same with another prompt
char *VN_getFileName(const char *suffix, const char *startName, const char *prompt,
                     const char *title = nullptr); // title of the dialog; null: "Browser"

// Returns a new list of paths; null: cancelled
VN_Textlist *VN_dialogFileNameGet(const char *suffix, const char *startName, int multiple);
