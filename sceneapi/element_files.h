#pragma once

#include <string>
#include <vector>

struct QLN_Elem;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct __VN_Elem;

// What the functions share that read, write and delete the files of elements

void qln_enterChapter(VN_DbInfo *db, const char *chapter); // its directory is db->curChapPath then

// Gives it the parts of [prefix-]name[.version][.suffix]; its full name is the caller's to make
void qln_setFileName(VN_DbListNode *node, const char *file);

// Finds out which elements are roots: only these have files. 0: the chapter has no hierarchies
int qln_updateHierarchyInfo(VN_ElemDict *dict, int chapter);

// Reads one element into the current scene. It takes the file's name over. The index is that of the new element, even
// when it can't be read: the element is a deleted one then
int qln_readElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, VN_DbListNode *file, const char *caller,
                    int *index);

// Writes an element of the current scene: 49, or 50 when it is no root
int qln_writeElement(VN_ElemDict *dict, VN_DbInfo *db, const QLN_Elem *el, __VN_Elem *elem,
                     const char *caller);

// Deletes the description of a scene and, unless sceneOnly, the files that no other scene uses: 47
int qln_deleteScene(VN_DbInfo *db, const char *scene, int mode, int sceneOnly, const char *caller);

// Whatever name the element gets until the end of the block, it has its own again then, unless the new one is kept.
class ElementRename
{
  public:
    explicit ElementRename(__VN_Elem *elem);
    ~ElementRename();
    ElementRename(const ElementRename &) = delete;
    ElementRename &operator=(const ElementRename &) = delete;

    void keep() { kept = true; }

  private:
    __VN_Elem *elem;
    std::vector<std::string> former;
    bool kept = false;
};
