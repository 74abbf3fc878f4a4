#pragma once

#include <X11/Intrinsic.h>

#include <string>
#include <variant>

// A text field for a number that lives elsewhere. What is typed is stored if it is in range. What was refused stays in
// the field, marked.
class NumberField
{
  public:
    enum Range { POSITIVE, NOT_NEGATIVE, ANY };

    NumberField(int &value, Range range) : value(&value), range(range) {}
    NumberField(float &value, Range range) : value(&value), range(range) {}
    NumberField(const NumberField &) = delete; // its widgets know where it is
    NumberField &operator=(const NumberField &) = delete;

    void create(Widget parent, const char *name, const char *text, const char *help); // a row of `parent`
    void show();                                                                      // the stored number
    void setUsed(bool used);

    Widget label = nullptr; // for alignment

  private:
    bool take();

    const std::variant<int *, float *> value;
    const Range range;
    std::string name; // as the user reads it
    Widget row = nullptr, field = nullptr;
};

std::string shown(int number);
std::string shown(float number);

// Tells the host why something typed isn't taken; false
bool refuse(const std::string &sentence);
