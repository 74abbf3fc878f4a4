#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_UDF;
struct VN_CustomDialog;
struct VN_ElemDict;
struct VN_Scroll;
struct VN_Textlist;

// Parameters of shaders that name elements of the scene. The button that fills such a field has a symbol like
// SELECT.mdl.3, which means models in relation group 3.

int VN_cusReadSelectArrayId(const char *symbol);     // 3 for "SELECT.mdl.3"; 1: there is no number
int VN_cusGetSelectArrayChapter(const char *symbol); // lights or models; -1: neither

extern int32_t vn_cusElementArrayCollapse; // = 1: vn_cusTieElementNames turns names into relations
int VN_getSetElementArrayCollapseBool(int set, int value); // returns the flag; set 0: doesn't change it

// ---- Relations with the elements that the texts name

enum vn_NameRelation : int { VN_UNRELATE_NAMES, VN_RELATE_NAMES };

// Relates a shader to the elements in names, or removes these relations. `add` is a vn_NameRelation
void VN_processStringRelations(__VN_UDF *shader, VN_ElemDict *dict, int chapter, int arrayId,
                               const char *names, int add);

// Relates the shader to the elements that the texts name
void vn_cusDialogAttachArrayElements(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusNameElements(VN_CustomDialog *dialog, __VN_UDF *shader); // names its elements in the texts

// ---- Fields of the open dialog

// vn_cusShowElementNames shows the names of the elements that the shader is related to. vn_cusTieElementNames relates
// the shader to the named elements. Words that name no element stay in the field.
void vn_cusShowElementNames(VN_CustomDialog *dialog, __VN_UDF *shader);
void vn_cusTieElementNames(VN_CustomDialog *dialog, __VN_UDF *shader);
// Puts the selected rows of a list into the field of a button, before the words that name no element
void vn_cusShowChosen(__VN_Dialog *dialog, const VN_Scroll *button, const VN_Textlist &chosen);

// ---- Lists of names

// Which names go: those for which a test is true, or all others
enum vn_NameFilter : int { VN_DROP_OTHERS, VN_DROP_MATCHES };

// Removes names from a list and replaces *names: those of existing elements, or all others. `existing` is a
// vn_NameFilter
void VN_deleteStringElements(char **names, VN_ElemDict *dict, int chapter, int existing);

using VN_ElemNameTest = int (*)(const char *name, VN_ElemDict *dict, int chapter);

// 1: such an element exists
int VN_verifyDatabaseElementName(const char *name, VN_ElemDict *dict, int chapter);

// Removes the words for which the test returns dropWhenTrue, and replaces *names
void VN_filterElemTokens(char **names, VN_ElemDict *dict, int chapter, int dropWhenTrue,
                         VN_ElemNameTest test);
