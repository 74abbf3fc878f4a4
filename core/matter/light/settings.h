#pragma once

#include <tuple>

#include "core/matter/light.h"

// The settings that the user makes for a light, beside its name and its place. Copies and the dialog use this list.
//
// Besides the steps in core/anim/attribute_value/parameter.h, a new parameter of a light needs
// - a member of `light` with its first value in vn_lightInitialize, and its place in this list;
// - a field in core/database/elementfile/light_file.cpp, whose code contains its size, so that older programs can skip
//   it;
// - an item of the dialog `create_light` in rsrc/ui/dialogs/matter.txt, with `parameter` and its number, and its row in
//   editor/matter/light/light_dialog.cpp;
// - its effect in renders (core/render/shading/) and in the external ray tracer (core/mrTrans/translation/lights.cpp).
constexpr std::tuple vn_lightSettings{
    &light::type,          &light::selective,    &light::include,    &light::start,    &light::end,
    &light::cone,          &light::spread,       &light::area,       &light::areaType, &light::areaSamplesU,
    &light::areaSamplesV,  &light::areaRelative, &light::shadowType, &light::umbra,    &light::penumbra,
    &light::mapResolution, &light::filterSize,   &light::filterStep, &light::colour};
