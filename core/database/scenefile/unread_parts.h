#pragma once

#include <initializer_list>
#include <string>
#include <vector>

struct VN_ARelation;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct __VN_Elem;

// Parts of a scene whose files can't be read here, and their relations with other elements. They aren't in the open
// scene, but saves go on naming them in the description, so that users who can read the files find them unchanged

// Whether a scene that is saved into a database may go on naming such a file. `origin`: path of the database in which
// the file was searched for, perhaps the same one
bool vn_mayNameUnreadFile(const VN_ElemDict *dict, int chapter, const VN_DbListNode *file, const char *origin,
                          const VN_DbInfo *db);

class vn_UnreadParts
{
  public:
    vn_UnreadParts() = default;
    ~vn_UnreadParts();
    vn_UnreadParts(const vn_UnreadParts &) = delete;
    vn_UnreadParts &operator=(const vn_UnreadParts &) = delete;

    void takeOut(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *database);

    // For a model that got a default object: removes relations that don't fit this object
    void takeOutRelations(VN_ElemDict *dict, int chapter, __VN_Elem *elem, std::initializer_list<int> ids);

    void forget(int chapter, int index); // when the slot becomes free for another element
    // Deletes the elements; onlyNew: only those of a load that has failed
    void remove(VN_ElemDict *dict, bool onlyNew);

  private:
    friend class vn_WithUnreadParts;
    struct RelationEnd {
        int chapter, index, group;
        bool isAt(int otherChapter, int otherIndex) const
        {
            return chapter == otherChapter && index == otherIndex;
        }
    };
    struct UnreadRelation {
        RelationEnd source, dest;
        int id, serial, active;
        void *data;        // owned
        std::string owner; // for relations of a default object: the full name of its element. Else empty
        bool isShown = false;
    };
    struct UnreadElement {
        int chapter, index;
        std::string database; // path of the database
    };

    static VN_ARelation *findCopy(VN_ElemDict *dict, const UnreadRelation &relation, const void *data);
    template <class Meant>
    void storeRelations(VN_ElemDict *dict, int chapter, const __VN_Elem *elem, bool forward,
                        const std::string &owner, Meant isMeant);

    std::vector<UnreadElement> parts;
    std::vector<UnreadRelation> ties;
};

// While an object of this class exists, these parts and their relations are in the scene, for writing its description
class vn_WithUnreadParts
{
  public:
    vn_WithUnreadParts(VN_ElemDict *dict, const VN_DbInfo *db);
    ~vn_WithUnreadParts();
    vn_WithUnreadParts(const vn_WithUnreadParts &) = delete;
    vn_WithUnreadParts &operator=(const vn_WithUnreadParts &) = delete;

  private:
    using UnreadElement = vn_UnreadParts::UnreadElement;
    using UnreadRelation = vn_UnreadParts::UnreadRelation;

    bool isWanted(const UnreadElement &element, const VN_DbInfo *db) const;
    bool isFree(const UnreadRelation &relation) const;
    bool isSelected(const UnreadElement &element) const;
    void show(UnreadRelation *relation); // adds it to the dictionary

    VN_ElemDict *const dict;
    vn_UnreadParts *const unread; // null: there are no such parts
    std::vector<UnreadElement> shown;
};
