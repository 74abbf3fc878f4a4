#pragma once

#include <stdint.h>

#include <functional>
#include <string>
#include <vector>

#include "editor/database/dialogs/rows.h"

struct __VN_Dialog;
struct __VN_Elem;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Event;
struct VN_Textlist;

// A list in a database dialog, with the user's place. From the list of databases, the user opens a database, its
// chapters and their folders, or goes through the directories of the machine.

enum class VN_DbStep {
    stays,  // nothing changed; the user was told if there is a reason
    moved,  // the list shows another place
    chosen, // an element or file was chosen, the only selected one in list()
};

// vn_fileState() of the last file that the user agreed to replace in a list, at the time of the question; 0: there was
// no file
uint64_t vn_replacedState();

class VN_DbPane
{
  public:
    struct Items {
        int list, message;
    };
    VN_DbPane(__VN_Dialog *shownIn, Items dialogItems, VN_DbMode purpose, VN_DbInfo *start,
              VN_ElemDict *listed);
    ~VN_DbPane();
    VN_DbPane(const VN_DbPane &) = delete;

    // ---- Place

    __VN_Dialog *const dialog;
    const Items items;
    const VN_DbMode mode;
    VN_ElemDict *const dict;
    VN_DbInfo *db;
    int level = VN_DBLEVEL_DATABASES, chapter;
    int onlyChapter = -1;  // if set, databases open right at this chapter, and no other can be chosen
    bool hasParent = true; // has rows that lead to the level above

    VN_ElemList *list() const;     // the elements or files shown; null on the levels above
    std::string directory() const; // directory of the elements or files, with "/" at its end
    std::string title() const;     // describes the place to the user
    bool showsFiles() const { return level >= VN_DBLEVEL_FILES; }
    bool saves() const;
    bool showsDisk() const; // lists files; false: elements in memory

    std::function<bool(const __VN_Elem *)> offers; // filters the elements; empty: no filter

    // ---- Display. Rows and elements have separate selections

    VN_Textlist *rows = nullptr;
    void show(bool readsAgain = true, bool keepsTop = false);
    void redraw(int topRow = -1); // -1: keeps the first visible row
    bool showsIcons() const;
    void click();                          // in the list; icons aren't selected automatically
    int clickedRow(const VN_Event *event); // the double-clicked row; -1: none
    void tell(int message) const;
    void tell(const std::string &text) const;

    int firstSelected() const; // value of the first selected row, or `none`
    static constexpr int none = -1000;
    int selectedCount() const; // number of selected elements and files
    void selectRows(bool selected);
    void selectElementsOfRows(); // those of the selected rows

    // ---- Navigation

    // folder: in the chapter, "": its top folder; or a directory, "": the last one used
    void goTo(int newLevel, const std::string &folder = "");
    VN_DbStep open(int row);                   // row: value of the row
    VN_DbStep type(const std::string &text);   // text: a name, or any path
    VN_DbStep enter(const std::string &path);  // opens a directory, also one inside a database
    void setSuffix(const std::string &suffix); // lists only files with this suffix; "all": any

    // Suffixes that the caller accepts; empty: those that suit the place. New files get the first one
    std::vector<std::string> suffixes;
    std::vector<std::string> offeredSuffixes() const;

    // Path of an element's file
    std::string pathOf(const __VN_Elem *elem) const;
    static std::string withoutSuffix(const std::string &path);

  private:
    void filterRows();
    VN_DbStep openDatabase(int row);
    VN_DbStep openFolder(int row);
    VN_DbStep openDirectory(int row);
    VN_DbStep find(const std::string &text);
    VN_DbStep choose(const std::string &path);
    VN_DbStep choose(int element);
    bool mayReplace(const std::string &path) const;
    bool providesDatabase(const std::string &path, VN_DbInfo **database) const;
};

// ---- Dialogs on the list of a pane

void vn_dbEditListOptions(VN_DbPane &pane); // sets what is shown for each element, and the order
void vn_dbListSearch(VN_DbPane &pane);      // selects rows by name
