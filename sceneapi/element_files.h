#pragma once

#include <string>
#include <vector>

struct QLN_Elem;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemDict;
struct __VN_Elem;

// What functions that read, write and delete the files of elements share

void qln_enterChapter(VN_DbInfo *db, const char *chapter); // db->curChapPath is the chapter's folder then

// Gives the node the parts of [prefix-]name[.version][.suffix]. Callers set its full name
void qln_setFileName(VN_DbListNode *node, const char *file);

// Finds out which elements are roots: only these have files. False: the chapter has no hierarchies
bool qln_updateHierarchyInfo(VN_ElemDict *dict, int chapter);

// Reads one element into the current scene and takes over the file's name. Returns the index of the new element, even
// if it can't be read: then the element is a deleted one
int qln_readElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, VN_DbListNode *file, const char *caller,
                    int *index);

// Writes an element of the current scene. VN_ERR_WRITE_ELEMENT: it can't be written, VN_ERR_WRITE_NON_ROOT: it is no
// root
int qln_writeElement(VN_ElemDict *dict, VN_DbInfo *db, const QLN_Elem *el, __VN_Elem *elem,
                     const char *caller);

// Deletes the description of a scene and, unless sceneOnly, the files that no other scene uses. VN_ERR_DELETE_SCENE:
// it can't be deleted
int qln_deleteScene(VN_DbInfo *db, const char *scene, int mode, bool sceneOnly, const char *caller);

// Gives an element its own name back at the end of the block, unless the new one is to be kept.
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
