#pragma once

#include <functional>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// Functions that the operations of the database manager share. The user selects files in a list; each entry of the list
// stands for an element of a chapter, or for something else, such as a heading.
class PickedFiles
{
  public:
    PickedFiles(VN_Textlist *entries, VN_ElemList *list) : entries(entries), list(list) {}

    struct Count {
        int all = 0;
        int locked = 0; // how many of them are write-protected
    };
    Count count() const;
    void dropLocked();

    // Removes the files that a scene of the database uses. 0: no file is left, and *users gets the scenes, unless null
    int dropUsed(VN_DbInfo *db, VN_ElemList *users);

    // Asks the question with this code. The answer is kept for the files as they are now
    bool areConfirmed(const VN_DbInfo *db, int code) const;

    // Calls visit(entry, element) for each selected file
    template <class Visit>
    void each(Visit visit) const;

  private:
    int size() const;
    __VN_Textnode *entry(int i) const;
    __VN_Elem *selectedElem(int i) const; // null: not selected, or no element

    VN_Textlist *entries;
    VN_ElemList *list;
};

template <class Visit>
void PickedFiles::each(Visit visit) const
{
    for (int i = 0; i < size(); ++i)
        if (__VN_Elem *elem = selectedElem(i))
            visit(entry(i), elem);
}

// ---- Finding files

// The elements for a row of a list, which stands for a file or for all frames of a sequence in their order
std::vector<__VN_Elem *> vn_dbElementsOfRow(const VN_ElemList *list, __VN_Elem *row);
bool vn_dbIsLocked(const VN_ElemList *list, __VN_Elem *row); // whether one of its files is write-protected

// The whole path of a listed element's file
std::string vn_dbPathOf(const VN_DbInfo *db, const VN_ElemList *list, const __VN_Elem *elem);

int vn_dbNameIsPicture(const char *name); // 1: the name ends in ".pic"

// Returns "walk" for "walk.12", a frame of a sequence, and "" for other pictures. Names and paths have no suffix here
std::string vn_dbSequenceOf(const std::string &picture);
// The frames that exist; for a single picture its own file
std::vector<std::string> vn_dbFramesOf(const std::string &picture);

// Asks the question with this code. Also returns true in tools that ask nothing
bool vn_dbMConfirmed(int code, int number1 = 0, int number2 = 0);

// Calls question(), and returns its answer. When the plan is repeated, the question isn't asked again while `about`,
// which names the files and their states, is the same (vn_KeptAnswers)
int vn_dbAskAbout(const std::string &about, const std::function<int()> &question);

// Lets the user change prefix and name of a file that is copied or moved. `source`: its path. False: cancelled
bool vn_dbAskForName(const char *title, const std::string &source, VN_DbListNode *node);

// The suffix of the files in a chapter, which depends on the type of database
std::string vn_dbFileSuffix(const VN_DbInfo *db, int chapter);
