#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/viewkit/component.h"

// The page of a dialog that lists the tool's inputs with their pictures, and lets the user choose another picture.
class InputPage : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void create(Widget parent);
    void display(const std::vector<std::string> &lines, size_t selected); // selected: counted from 0

    std::function<void(size_t input)> choose; // set by the owner before the dialog is opened

  private:
    std::vector<std::string> lines;
    size_t marked = 0;
    Widget listInputs = nullptr;
};
