#pragma once

#include <string>
#include <string_view>

struct VN_ElemDict;
struct __VN_UDF;

// How values get into the ray tracer's scene text. They come from scenes and shader files: whatever stands in them,
// they must stay values there and never become statements.

std::string
vn_sceneQuoted(std::string_view text);           // in double quotes; quotes and line ends inside are replaced
std::string vn_sceneWord(std::string_view text); // one bare word; other characters become "_"
bool vn_isSceneWord(std::string_view text);      // it is one as it stands
std::string vn_sceneNumber(float value);         // six decimals, a point whatever the host's language

// A parameter that names models (fields: what to tell of each, "name.pos.size", or "") or lights. "" when it names
// none; the user is told of names that are no such elements.
std::string vn_udfElementArray(VN_ElemDict *dict, __VN_UDF *instance, int chapter, const char *value,
                               const std::string &symbol, const std::string &fields);
