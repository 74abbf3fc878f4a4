#pragma once

#include "core/database/elemdict.h"
#include "editor/database/dialogs/pane.h"

// Buttons 11 to 18 of the database manager and of the dialog on the elements of a scene. Their commands depend on the
// level. They act on the selected rows, tell the user the result and update the list.

void vn_dbShowCommands(const VN_DbPane &pane); // sets the buttons' titles and states
void vn_dbRunCommand(VN_DbPane &pane, int item);

// For functions that list the scenes which use some files
struct ScenesInList {
    ScenesInList() { VN_elemlistInit(&list); }
    ~ScenesInList() { VN_elemlistDispose(&list, /*keepSelectedNodes=*/0); }
    ScenesInList(const ScenesInList &) = delete;

    VN_ElemList list;
};

// ---- Databases

void vn_dbNewDatabase(VN_DbPane &pane);
void vn_dbLinkDatabase(VN_DbPane &pane);       // adds an existing database to the list
void vn_dbUnlinkDatabases(VN_DbPane &pane);    // removes databases from the list, but keeps their files
void vn_dbDeleteDatabases(VN_DbPane &pane);    // deletes databases with their files
void vn_dbSetDefaultDatabase(VN_DbPane &pane); // programs start with this database
void vn_dbSetVersions(VN_DbPane &pane);        // sets how many versions the selected chapters keep

// ---- Files

void vn_dbViewFiles(VN_DbPane &pane);
bool vn_dbIsShownInViewer(const VN_DbPane &pane); // lists scenes or models, not pictures
void vn_dbShowContents(VN_DbPane &pane);
bool vn_dbContentsAreReadable(const VN_DbPane &pane);
void vn_dbShowFileInformation(VN_DbPane &pane);
void vn_dbSelectUnused(VN_DbPane &pane);
void vn_dbShowUsers(VN_DbPane &pane);
void vn_dbDeleteFiles(VN_DbPane &pane);
void vn_dbToggleLocks(VN_DbPane &pane);
void vn_dbShare(VN_DbPane &pane); // also for elements of a scene

// ---- Elements of a scene

void vn_dbEditPrefix(VN_DbPane &pane);
void vn_dbEditSubstitution(VN_DbPane &pane);
void vn_dbSelectInViews(VN_DbPane &pane);
void vn_dbAddToSelection(VN_DbPane &pane);
void vn_dbUnselectInViews(VN_DbPane &pane);
void vn_dbShowFolding(const VN_DbPane &pane);          // updates the title of the button
void vn_dbToggleAllFolding(VN_DbPane &pane);           // folds or unfolds all
void vn_dbToggleFolding(VN_DbPane &pane, int element); // folds or unfolds the hierarchy of an element
void vn_dbShowElement(VN_DbPane &pane, int element);   // opens the dialog for this kind of element
