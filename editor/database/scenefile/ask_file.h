#pragma once

struct VN_DbInfo;

// One file that the user is asked for, to read or to write it: what VN_dbGetFiles and its kin have in common. The browser
// starts in the database in which files were chosen last; *db becomes the chosen one, and is put back unless the caller
// keeps it.
struct VN_AskedFile {
    int chapter; // or -1
    int mode;    // VN_DbMode; -1 as the chapter needs it
    int level;   // VN_DbLevel, and where the user ended
    int nbSuffixes = 0;
    const char *const *suffixes = nullptr;
    int several = 0, canBeViewed = 0;
};

// 1: chosen. The path stands in the work names, its parts are new texts, null when nothing was chosen
int vn_dbAskForFile(VN_DbInfo **db, bool keepsDb, VN_AskedFile *asked, char **name, char **directory,
                    char **suffix);
