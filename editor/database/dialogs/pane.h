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

// A list in a database dialog, and where the user is with it. He goes from all databases into one, into one of its
// chapters, and there into folders; or beside all databases through the directories of the machine.

enum class VN_DbStep {
    stays,  // and was told why, if there is something to tell
    moved,  // another place is shown
    chosen, // an element or file: the only one in list() that is selected
};

// vn_fileState of the file that the user has let a list replace last, as it was when he was asked. 0: there was none
uint64_t vn_replacedState();

class VN_DbPane
{
  public:
    struct Items {
        int list, message;
    };
    VN_DbPane(__VN_Dialog *shownIn, Items its, VN_DbMode purpose, VN_DbInfo *start, VN_ElemDict *listed);
    ~VN_DbPane();
    VN_DbPane(const VN_DbPane &) = delete;

    // ---- Where

    __VN_Dialog *const dialog;
    const Items items;
    const VN_DbMode mode;
    VN_ElemDict *const dict;
    VN_DbInfo *db;
    int level = VN_DBLEVEL_DATABASES, chapter;
    int onlyChapter = -1;  // where the caller wants elements: opening a database leads right there
    bool hasParent = true; // rows that lead back

    VN_ElemList *list() const;     // elements or files shown; null on the levels above
    std::string directory() const; // theirs, with "/" at its end
    std::string title() const;     // of all that, in words
    bool showsFiles() const { return level >= VN_DBLEVEL_FILES; }
    bool saves() const;
    bool isListing() const; // of files; else of the elements in memory

    std::function<bool(const __VN_Elem *)> offers; // of the elements; empty: all

    // ---- What is seen. Rows and elements are selected each for themselves

    VN_Textlist *rows = nullptr;
    void show(bool readsAgain = true, bool keepsTop = false);
    void redraw(int topRow = -1); // -1: the rows that are seen now
    bool showsIcons() const;
    void click();                          // in the list: icons don't select themselves, as rows do
    int clickedRow(const VN_Event *event); // twice; -1: none
    void tell(int message) const;
    void tell(const std::string &text) const;

    int firstSelected() const; // its value, or `none`
    static constexpr int none = -1000;
    int selectedCount() const; // elements and files
    void selectRows(bool selected);
    void takeSelection(); // from the rows to the elements

    // ---- Steps

    // Folder of the chapter, "": its top; or directory, "": where the user was last
    void goTo(int newLevel, const std::string &folder = "");
    VN_DbStep open(int row);                   // by the value of its row
    VN_DbStep type(const std::string &text);   // a name, or any path
    VN_DbStep enter(const std::string &path);  // a directory: perhaps it lies in a database
    void setSuffix(const std::string &suffix); // of the files that are listed; "all" any

    // Of files that the caller takes; none: those that the place has. The first one is that of new files
    std::vector<std::string> suffixes;
    std::vector<std::string> offeredSuffixes() const;

    // Its file, whole and without suffix
    std::string pathOf(const __VN_Elem *elem) const;
    static std::string withoutSuffix(const std::string &path);

  private:
    void dropOthers();
    VN_DbStep openDatabase(int row);
    VN_DbStep openFolder(int row);
    VN_DbStep openDirectory(int row);
    VN_DbStep find(const std::string &text);
    VN_DbStep choose(const std::string &path);
    VN_DbStep choose(int element);
    bool mayReplace(const std::string &path) const;
    bool providesDatabase(const std::string &path, VN_DbInfo **found) const;
};

// ---- Dialogs about what a pane lists

void vn_dbListOptions(VN_DbPane &pane); // what is listed of the elements, and in which order
void vn_dbListSearch(VN_DbPane &pane);  // selects by name
