#pragma once

#include <string>

struct VN_ElemDict;
struct __VN_UDF;

// The parameters of shader instances in the ray tracer's scene text. Values get there by the functions of
// core/matter/scene_text.h.

// A parameter that names models (fields: what to tell of each, "name.pos.size", or "") or lights. "" when it names
// none; the user is told of names that are no such elements.
std::string vn_udfElementArray(VN_ElemDict *dict, __VN_UDF *instance, int chapter, const char *value,
                               const std::string &symbol, const std::string &fields);
