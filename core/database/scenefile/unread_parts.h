#pragma once

#include <initializer_list>
#include <string>
#include <vector>

struct VN_ARelation;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct __VN_Elem;

// Parts of a scene whose files can't be read here, with the relations that tie them to others. The scene goes without them, but
// its saves go on naming them: whoever may read them has them back

// Whether a scene that goes into that database may go on naming such a file, which was looked for in another one, or the same
bool vn_hasUnreadFile(const VN_ElemDict *dict, int chapter, const VN_DbListNode *file, const char *origin,
                      const VN_DbInfo *db);

class vn_UnreadParts
{
  public:
    vn_UnreadParts() = default;
    ~vn_UnreadParts();
    vn_UnreadParts(const vn_UnreadParts &) = delete;
    vn_UnreadParts &operator=(const vn_UnreadParts &) = delete;

    void takeOut(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *database);

    // Of a model that has a default object now, which they don't fit
    void takeOutRelations(VN_ElemDict *dict, int chapter, __VN_Elem *elem, std::initializer_list<int> ids);

    void forget(int chapter, int index); // the element leaves its place, which another one may get
    void remove(VN_ElemDict *dict,
                bool onlyNew); // their elements go; new ones are those of a load that failed

  private:
    friend class vn_WithUnreadParts;
    struct End {
        int chapter, index, group;
        bool isAt(int otherChapter, int otherIndex) const
        {
            return chapter == otherChapter && index == otherIndex;
        }
    };
    struct Tie {
        End source, dest;
        int id, serial, active;
        void *data;        // owned
        std::string owner; // of a default object: the file that it stands for. Else empty
        bool isShown = false;
    };
    struct Part {
        int chapter, index;
        std::string database; // path
    };

    static VN_ARelation *findCopy(VN_ElemDict *dict, const Tie &tie, const void *data);
    template <class Meant>
    void take(VN_ElemDict *dict, int chapter, const __VN_Elem *elem, bool forward, const std::string &owner,
              Meant isMeant);

    std::vector<Part> parts;
    std::vector<Tie> ties;
};

// While it lives, they are in the scene, whose description is written
class vn_WithUnreadParts
{
  public:
    vn_WithUnreadParts(VN_ElemDict *dict, const VN_DbInfo *db);
    ~vn_WithUnreadParts();
    vn_WithUnreadParts(const vn_WithUnreadParts &) = delete;
    vn_WithUnreadParts &operator=(const vn_WithUnreadParts &) = delete;

  private:
    using Part = vn_UnreadParts::Part;
    using Tie = vn_UnreadParts::Tie;

    bool isWanted(const Part &part, const VN_DbInfo *db) const;
    bool isFree(const Tie &tie) const;
    bool isSelected(const Part &part) const;
    void show(Tie *tie);

    VN_ElemDict *const dict;
    vn_UnreadParts *const unread; // null: there are none
    std::vector<Part> shown;
};
