/*
 * take() parses typed text as the type of the bound variable, then stores it or refuses it with a
 * message; show() goes the opposite way.
 */
#include "plugin/panel/number_field.h"

#include "platform/hostkit/message.h"
#include "platform/viewkit/widgets.h"
#include "plugin/settings_text.h"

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
    this->name = text;
    row = vk::form(parent, name);
    label = vk::label(row, "label", text);
    field = vk::textField(row, "field", 10, help, [this] { return take(); });
    vk::layOutRow({label, field}, /*grows=*/1);
    show();
}

void NumberField::show()
{
    // Without a row, create() hasn't run yet, and there is nothing to update.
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
    const auto store = [this](auto typed, auto &target) {
        // `typed` is empty if the text is no number. NOT_NEGATIVE takes 0 but not -1; POSITIVE
        // refuses both.
        const bool fits = typed && (range == ANY || *typed > 0 || (*typed == 0 && range == NOT_NEGATIVE));
        if (fits)
            target = *typed;
        return fits;
    };
    const auto *integer = std::get_if<int *>(&value);
    if (integer ? store(vk::wholeNumber(field), **integer)
                : store(vk::fraction(field), *std::get<float *>(value)))
        return true;

    // Indexed by `range`, so the order has to be that of the enum.
    const char *const bounds[] = {" above 0", " from 0", ""};
    return refuse(name + " takes a " + (integer ? "whole " : "") + "number" + bounds[range]);
}

bool refuse(const std::string &sentence)
{
    DK_ErrorMsg(sentence.c_str(), nullptr).show();
    return false;
}
