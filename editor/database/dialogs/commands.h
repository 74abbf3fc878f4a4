#pragma once

#include "editor/database/dialogs/pane.h"

// The buttons 11 to 18 of the database manager and of the information on a scene's elements. What they do depends on the
// level; they work on what is selected, tell how it went and show what has changed.

void vn_dbShowCommands(const VN_DbPane &pane); // titles, and which can be used here
void vn_dbRunCommand(VN_DbPane &pane, int item);

// ---- On databases

void vn_dbNewDatabase(VN_DbPane &pane);
void vn_dbLinkDatabase(VN_DbPane &pane);       // one that exists joins the list
void vn_dbUnlinkDatabases(VN_DbPane &pane);    // they leave it, and keep their files
void vn_dbDeleteDatabases(VN_DbPane &pane);    // with their files
void vn_dbSetDefaultDatabase(VN_DbPane &pane); // the one that programs begin with
void vn_dbSetVersions(VN_DbPane &pane);        // how many each of the selected chapters keeps

// ---- On files

void vn_dbViewFiles(VN_DbPane &pane);
bool vn_dbIsShownInViewer(const VN_DbPane &pane); // what it lists; else they are pictures
void vn_dbShowContents(VN_DbPane &pane);
bool vn_dbContentsAreReadable(const VN_DbPane &pane);
void vn_dbShowFileInformation(VN_DbPane &pane);
void vn_dbSelectUnused(VN_DbPane &pane);
void vn_dbShowUsers(VN_DbPane &pane);
void vn_dbDeleteFiles(VN_DbPane &pane);
void vn_dbToggleLocks(VN_DbPane &pane);
void vn_dbShare(VN_DbPane &pane); // the elements of a scene, too

// ---- On the elements of a scene

void vn_dbEditPrefix(VN_DbPane &pane);
void vn_dbEditSubstitution(VN_DbPane &pane);
void vn_dbSelectInViews(VN_DbPane &pane);
void vn_dbAddToSelection(VN_DbPane &pane);
void vn_dbUnselectInViews(VN_DbPane &pane);
void vn_dbShowFolding(const VN_DbPane &pane);        // the button's title
void vn_dbFoldAll(VN_DbPane &pane);                  // or unfolds
void vn_dbFold(VN_DbPane &pane, int element);        // its hierarchy
void vn_dbShowElement(VN_DbPane &pane, int element); // in the dialog of its kind
