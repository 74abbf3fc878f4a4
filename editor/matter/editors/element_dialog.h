#pragma once

#include <optional>
#include <string>

enum VN_ChapKind : int32_t;
struct __VN_Dialog;
struct __VN_Elem;

// What the editors of materials, textures and lights ask about elements: their names and files

struct vn_ElementFile {
    std::string name, path; // the path has no suffix
};
std::optional<vn_ElementFile> vn_chooseElementFile(VN_ChapKind chapter, const char *suffix); // to read it
std::optional<vn_ElementFile> vn_placeElementFile(VN_ChapKind chapter, const char *suffix,
                                                  const std::string &name); // to write it

// The element gets the name that is typed in the item. false: the user was told why not, and another name is proposed there
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter,
                      const char *prefix);

// The same, and it keeps its prefix
bool vn_renameElement(__VN_Dialog *dialog, int item, __VN_Elem *elem, VN_ChapKind chapter);
