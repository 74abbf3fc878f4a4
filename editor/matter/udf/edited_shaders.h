#pragma once

#include <vector>

#include "editor/ui/text_rows.h"

enum VN_ChapKind : int32_t;
struct __VN_UDF;

struct vn_ShaderListItems {
    int list, add, edit, activate, moveUp, remove, name, setName;
};

// A list of the scene's shader instances in a dialog, with the buttons that change it. It edits copies, so that Cancel
// can restore the former ones. Instances without their own file can't be copied, so they can't be changed here.
// accept() or drop() must be called before the dialog is closed.
class vn_ShaderList
{
  public:
    vn_ShaderList(__VN_Dialog *dialog, const vn_ShaderListItems &items, __VN_UDF ***array, int32_t *count,
                  VN_ChapKind chapter);

    bool handle(int item); // false: the item doesn't belong to the list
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
    int current = -1; // index of the chosen row; edited.size(): the row for new instances
};
