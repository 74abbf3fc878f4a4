#include "plugin/panel/number_field.h"

#include <limits.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>

#include "platform/viewkit/widgets.h"
#include "plugin/settings_text.h"

int wholeNumber(const std::string &text)
{
    return static_cast<int>(std::clamp<long>(strtol(text.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

float fraction(const std::string &text)
{
    const float number = strtof(text.c_str(), nullptr);
    return std::isfinite(number) ? number : 0;
}

std::string shown(int number)
{
    return std::to_string(number);
}

std::string shown(float number)
{
    return sixDecimals(number);
}

void NumberField::create(Widget parent, const char *name, const char *text, const char *help)
{
    row = vk::form(parent, name);
    label = vk::label(row, "label", text);
    field = vk::textField(row, "field", 10, help, [this] { return take(); });
    vk::layOutRow({label, field}, 1);
    show();
}

void NumberField::show()
{
    if (row)
        std::visit([this](auto *number) { vk::setText(field, shown(*number)); }, value);
}

void NumberField::setUsed(bool used)
{
    if (row)
        XtSetSensitive(row, used);
}

bool NumberField::take()
{
    const auto store = [this](auto number, auto &place) {
        const bool fits = number > 0 || (number == 0 && range == NOT_NEGATIVE);
        if (fits)
            place = number;
        return fits;
    };

    const std::string typed = vk::text(field);
    if (const auto *whole = std::get_if<int *>(&value))
        return store(wholeNumber(typed), **whole);
    return store(fraction(typed), *std::get<float *>(value));
}
