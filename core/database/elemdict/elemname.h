#pragma once

struct VN_ElemDict;
struct VN_ElemList;
struct __VN_Elem;

// Elements by their names: an element has a name, and may have a prefix, as in "prefix-name"

// ---- Finding elements. The result is an index, or -1

// Finds deleted elements, too; extra null: any
int VN_elemdictFindElemByName(VN_ElemDict *dict, int chapter, const char *fullName, const char *extra);

// Finds live elements; loadedOnly: only those with VN_ELEM_LOADING
int VN_elemdictFindElemByFullName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *fullName,
                                  int loadedOnly);

// root below 0: in any hierarchy
int VN_elemdictFindElemByNameOnly(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *name, int root,
                                  int loadedOnly);

// Finds an element other than `skip` by its prefix and name. prefix null: the name has no prefix
int VN_elemdictFindElemByPrjName(VN_ElemDict *dict, int chapter, __VN_Elem *skip, const char *prefix,
                                 const char *name, const char *unused = nullptr, int root = -1,
                                 int loadedOnly = 0);

// The element with the name "prefix-name"
int VN_getElemId(const char *name, VN_ElemDict *dict, int chapter);

// Another live element with the same prefix and name
int VN_elemdictCheckDuplElemName(VN_ElemDict *dict, int chapter, __VN_Elem *elem);

// Orders like strcmp, but "_" comes before hexadecimal digits. Not transitive, so don't use it with std::sort
int VN_compareElemName(const char *a, const char *b);

// ---- Names that are free

// A name that is free. base null: "obj". Returns a static buffer
const char *VN_elemdictGetNewNameId(VN_ElemDict *dict, int chapter, const char *base, int *number,
                                    int usePrefixes);
const char *VN_elemdictGetNewName(VN_ElemDict *dict, int chapter, const char *base); // in the same buffer

// A prefix that is free, in the same buffer
const char *VN_elemdictGetNewPrefix(VN_ElemDict *dict, int chapter, const char *base);

// ---- Renaming

// Renames an element, but not its object. 0: the name is taken
int VN_elemdictChangeName(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *prefix,
                          const char *name);

// Changes the prefixes of elements after their scene was renamed. fillEmpty: of those without a prefix; replaceOld: of
// those with the prefix `oldPrefix`
void VN_elemdictChangeDscName(VN_ElemDict *dict, int unused, const char *newPrefix, int fillEmpty,
                              int replaceOld, const char *oldPrefix);

// Gives a prefix and the shared state to a whole hierarchy; prefix null: none
void VN_elemdictPropagatePrfxAndShare(VN_ElemDict *dict, int chapter, int root, const char *prefix,
                                      int shared);

// If several elements have the same name, all but the first get a new one, such as "car_1". Shared elements keep theirs
void VN_dbCheckDuplicateNames(VN_ElemDict *dict);
void vn_dbCheckChapterDuplicateNames(VN_ElemList *list, int chapter);
