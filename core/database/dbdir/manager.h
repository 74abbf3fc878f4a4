#pragma once

#include <functional>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_Textnode;
struct VN_DbInfo;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_Textlist;

// What the operations of the database manager share. The user has picked files in a list; each of its entries shows an
// element of a chapter, or something else, such as a heading.
class PickedFiles
{
  public:
    PickedFiles(VN_Textlist *entries, VN_ElemList *list) : entries(entries), list(list) {}

    struct Count {
        int all = 0;
        int locked = 0; // of these; nobody may write them
    };
    Count count() const;
    void dropLocked();

    // Drops those that some scene of the database uses. 0: none was left, and the user has seen the scenes
    int dropUsed(VN_DbInfo *db, VN_ElemDict *dict, const char *operation);

    // The question of that code, which counts for the files as they are when it is asked
    bool areConfirmed(const VN_DbInfo *db, int code) const;

    // Calls visit(entry, element) for each
    template <class Visit>
    void each(Visit visit) const;

  private:
    int size() const;
    __VN_Textnode *entry(int i) const;
    __VN_Elem *shown(int i) const; // null: not picked, or no element

    VN_Textlist *entries;
    VN_ElemList *list;
};

template <class Visit>
void PickedFiles::each(Visit visit) const
{
    for (int i = 0; i < size(); ++i)
        if (__VN_Elem *elem = shown(i))
            visit(entry(i), elem);
}

// ---- Which files there are

// A row of a list stands for a file or for all frames of a sequence, whose elements these are, the first one first
std::vector<__VN_Elem *> vn_dbElementsOfRow(const VN_ElemList *list, __VN_Elem *row);
bool vn_dbIsLocked(const VN_ElemList *list, __VN_Elem *row); // one of them, by the modes in their list nodes

// The file of a listed element: whole path
std::string vn_dbPathOf(const VN_DbInfo *db, const VN_ElemList *list, const __VN_Elem *elem);

int vn_dbNameIsPicture(const char *name); // ends in ".pic"

// "walk" for the frame "walk.12" of a sequence, "" for other pictures. Names and paths have no suffix here
std::string vn_dbSequenceOf(const std::string &picture);
std::vector<std::string>
vn_dbFramesOf(const std::string &picture); // that exist; of other pictures the file itself

// The question of that code: the user agrees, or there is nobody to ask
bool vn_dbMConfirmed(int code, int number1 = 0, int number2 = 0);

// vn_KeptAnswers::ask, unless there is nobody to ask
int vn_dbAskAbout(const std::string &about, const std::function<int()> &question);

// Of the files of a chapter, in this kind of database
std::string vn_dbFileSuffix(const VN_DbInfo *db, int chapter);
