/*
 * Lets a dialog edit a list of shader instances while the caller's array keeps its old contents
 * until the user accepts. The constructor fills `edited` with copies of the instances in `former`,
 * handle() turns clicks into changes of `edited`, and show() redraws rows and buttons from it
 * after each handled click on the list or a button. accept() and drop() compare the two vectors by
 * pointer: an instance found in both was never copied, so it is neither replaced nor disposed of.
 * One of the two has to end the editing, since no destructor releases the copies.
 */
#include "editor/matter/udf/edited_shaders.h"
#include "editor/matter/udf.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/udf.h"
#include "core/matter/udf/element_names.h"
#include "core/model/history/shaders.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/database/chosen_file.h"

// Makes element arrays of shaders keep all their entries, for as long as this object exists.
class WholeArrays
{
  public:
    // The former setting is read before it is changed, so the destructor puts back whatever was in
    // force, even inside another WholeArrays.
    WholeArrays() : former(VN_getSetElementArrayCollapseBool(/*set=*/0, /*value=*/0))
    {
        VN_getSetElementArrayCollapseBool(/*set=*/1, /*value=*/0);
    }
    WholeArrays(const WholeArrays &) = delete;
    ~WholeArrays() { VN_getSetElementArrayCollapseBool(/*set=*/1, former); }

  private:
    int former;
};

static bool isIn(const std::vector<__VN_UDF *> &list, const __VN_UDF *instance)
{
    return std::find(list.begin(), list.end(), instance) != list.end();
}

vn_ShaderList::vn_ShaderList(__VN_Dialog *dialog, const vn_ShaderListItems &items, __VN_UDF ***array,
                             int32_t *count, VN_ChapKind chapter)
    : dialog(dialog), items(items), array(array), count(count), chapter(chapter), rows(dialog, items.list),
      former(*array, *array + *count)
{
    const WholeArrays wholeArrays;
    for (__VN_UDF *own : former) {
        VN_udfAttachArrayElements(own);
        __VN_UDF *copy = VN_udfCopy(own);
        // Without a copy the instance itself is listed, which gives both vectors the same pointer.
        edited.push_back(copy ? copy : own);
    }
    show(-1);
}

// Row -1 means that nothing is chosen, and the row after the last shader is the one for new
// instances. With three shaders, rows 0 to 2 enable the shader buttons and row 3 only enables add.
// An internal shader can be moved but not edited, switched, renamed or removed.
void vn_ShaderList::show(int row)
{
    current = row;
    VN_Textlist *lines = VN_shdlistFill(edited.data(), int(edited.size()));
    std::vector<std::string> texts;
    for (int i = 0; lines && i < lines->count; ++i)
        texts.push_back(lines->entries[i].text);
    // The texts were copied into strings above, so the list can go before the rows are set.
    VN_textListDispose(&lines);
    rows.set(texts);
    rows.mark([=](int i) { return i == row; });

    const bool isShader = row >= 0 && row < int(edited.size()), isOpen = isShader && !edited[row]->internal;
    VN_setStateGhost(dialog, items.add, row != int(edited.size()));
    for (const int item : {items.edit, items.activate, items.name, items.setName, items.remove})
        VN_setStateGhost(dialog, item, !isOpen);
    VN_setStateGhost(dialog, items.moveUp, !isShader || row == 0);
    const char *name = isShader ? VN_udfGetName(edited[row]) : nullptr;
    VN_setTexed(dialog, items.name, name ? name : "");
}

void vn_ShaderList::add()
{
    const int id = VN_cid.id[chapter];
    const auto chosen = vn_chooseElementFile(id, "shd", VN_DBLEVEL_DATABASES);
    if (!chosen)
        return;
    const std::string name = VN_elemdictGetNewName(vn_currentDict(), id, chosen->fullName.c_str());
    __VN_UDF *instance = VN_udfAllocate();
    if (instance && VN_udfInitialize(instance, name.c_str(), chosen->file.c_str(), id)) {
        VN_udfSetActive(instance, /*active=*/1);
        // handle() calls this with `current` just past the end, so the new instance becomes the
        // chosen one without a change of `current`: with two shaders it is 2, the index the new
        // one gets.
        edited.push_back(instance);
    } else {
        VN_udfDispose(instance);
    }
}

void vn_ShaderList::change(int item)
{
    __VN_UDF *instance = edited[current];
    // Moving is tested before `internal`, because it only changes the order and not the instance.
    if (item == items.moveUp && current > 0) {
        std::swap(edited[current], edited[current - 1]);
        --current;
    } else if (instance->internal) {
        return;
    } else if (item == items.edit) {
        const WholeArrays wholeArrays;
        VN_udfEditParms(instance);
    } else if (item == items.activate) {
        VN_udfSetActive(instance, !VN_udfIsActive(instance));
    } else if (item == items.remove) {
        VN_udfDispose(instance);
        // `current` stays, so the next shader is chosen. If the last of three was removed,
        // `current` is 2 and now means the row for new instances.
        edited.erase(edited.begin() + current);
    } else if (item == items.setName) {
        const std::string name = vn_typedText(dialog, items.name);
        if (name.empty()) {
            VN_displayStatusError("Shader instance name invalid");
            return;
        }
        VN_udfSetName(instance, name.c_str());
        vn_printMessage(VN_SEVERITY_MESSAGE, "Shader instance name set to [%s]", name.c_str());
    }
}

bool vn_ShaderList::handle(int item)
{
    if (item == items.name)
        return true; // the name is only taken when its button is pressed
    if (item == items.list) {
        show(rows.clicked());
        return true;
    }
    const int others[] = {items.add, items.edit, items.activate, items.moveUp, items.remove, items.setName};
    if (std::find(std::begin(others), std::end(others), item) == std::end(others))
        return false;
    // Add only works on the row for new instances. With a shader chosen the click goes to
    // change(), which has no branch for it.
    if (item == items.add && current == int(edited.size()))
        add();
    else if (current >= 0 && current < int(edited.size()))
        change(item);
    show(std::min(current, int(edited.size())));
    return true;
}

void vn_ShaderList::accept()
{
    // The history has to be saved while the array still holds the former instances.
    vn_sceneSaveHistoryShaders();
    std::vector<__VN_UDF *> replaced;
    std::copy_if(former.begin(), former.end(), std::back_inserter(replaced),
                 [this](const __VN_UDF *own) { return !isIn(edited, own); });
    // Former instances that are gone and new ones are paired in order. Former A, B and edited a,
    // b, c give the pairs A-a, B-b and null-c; whatever is left of the former ones is paired with
    // null.
    size_t next = 0;
    for (__VN_UDF *instance : edited)
        if (!isIn(former, instance))
            vn_udfReplace(/*owner=*/nullptr, chapters::scenes,
                          next < replaced.size() ? replaced[next++] : nullptr, instance);
    while (next < replaced.size())
        vn_udfReplace(/*owner=*/nullptr, chapters::scenes, replaced[next++], /*edited=*/nullptr);

    // The loop ends because VN_udflistDelete lowers *count. Taking the last entry each time keeps
    // the index valid.
    while (*count > 0)
        VN_udflistDelete(array, count, *count - 1);
    for (__VN_UDF *instance : edited)
        VN_udflistAdd(array, count, instance);
    VN_udflistReorder(*array, *count);
}

void vn_ShaderList::drop()
{
    for (__VN_UDF *instance : edited)
        if (!isIn(former, instance))
            VN_udfDispose(instance);
    for (__VN_UDF *instance : former)
        VN_udfAttachArrayElements(instance);
}
