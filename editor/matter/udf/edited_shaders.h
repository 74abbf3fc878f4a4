#pragma once

#include <vector>

#include "editor/ui/text_rows.h"

enum VN_ChapKind : int32_t;
struct __VN_UDF;

struct vn_ShaderListItems {
    int list, add, edit, activate, moveUp, remove, name, setName;
};

// A list of shader instances of the scene in a dialog, and the buttons that change it. Copies are edited, so that Cancel has
// the former ones; instances without a file of their own can't be copied, nor changed here. End it before the dialog is closed.
class vn_ShaderList
{
  public:
    vn_ShaderList(__VN_Dialog *dialog, const vn_ShaderListItems &items, __VN_UDF ***array, int32_t *count,
                  VN_ChapKind chapter);

    bool handle(int item); // false: it isn't theirs
    void accept();
    void drop();

  private:
    void show(int row);
    void add();
    void change(int item);

    __VN_Dialog *dialog;
    const vn_ShaderListItems &items;
    __VN_UDF ***array;
    int32_t *count;
    VN_ChapKind chapter;
    vn_TextRows rows;
    std::vector<__VN_UDF *> former, edited;
    int current = -1; // edited.size(): the line to add at
};
