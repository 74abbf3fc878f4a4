#pragma once

#include <tuple>

#include "core/matter/light.h"

// The settings that the user makes for a light, beside its name and its place. Copies and the dialog use this list.
constexpr std::tuple vn_lightSettings{
    &light::type,          &light::selective,    &light::include,    &light::start,    &light::end,
    &light::cone,          &light::spread,       &light::area,       &light::areaType, &light::areaSamplesU,
    &light::areaSamplesV,  &light::areaRelative, &light::shadowType, &light::umbra,    &light::penumbra,
    &light::mapResolution, &light::filterSize,   &light::filterStep, &light::colour};
