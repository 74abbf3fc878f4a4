#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;

// The expressions that drive an element, mode 0, or that read it, 1; trackName null: of any track. `expressions` null
// only counts them. 75 there are fewer, and the handles left over are -1
int qln_expressionGet(const QLN_Scene *scene, const QLN_Elem *element, __VN_Elem *coreElem,
                      const char *trackName, int mode, int *count, QLN_Elem *expressions);
int qln_expressionDestroy(const QLN_Scene *scene, QLN_Elem *expression); // resets the handle to -1
