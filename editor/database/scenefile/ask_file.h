#pragma once

struct VN_DbInfo;

// Asks the user for a file to read or write, for VN_dbGetFiles() and VN_dbSaveFile(). The browser starts in the
// database from which the user last chose a file. *db becomes the chosen database; it is restored afterwards unless
// keepsDb is set.
struct VN_AskedFile {
    int chapter; // or -1
    int mode;    // VN_DbMode
    int level;   // VN_DbLevel: where the browser starts, and afterwards where the user ended
    int nbSuffixes = 0;
    const char *const *suffixes = nullptr;
    int several = 0, canBeViewed = 0;
};

// Returns true if a file was chosen. Its path is then in VN_dBWorkFname; name, directory and suffix are copies, or null
// if nothing was chosen
bool vn_dbAskForFile(VN_DbInfo **db, bool keepsDb, VN_AskedFile *asked, char **name, char **directory,
                     char **suffix);
