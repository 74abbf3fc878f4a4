#pragma once

#include <string>

struct VN_ElemDict;
struct __VN_UDF;

// The parameters of shader instances in the ray tracer's scene text. Values are written by the functions of
// core/matter/scene_text.h.

// The text of a parameter that names models or lights. `fields` says what is written of each model, as "name.pos.size",
// or "". Returns "" if no element is named; the user is told of names that don't exist.
std::string vn_udfElementArray(VN_ElemDict *dict, __VN_UDF *instance, int chapter, const char *value,
                               const std::string &symbol, const std::string &fields);
