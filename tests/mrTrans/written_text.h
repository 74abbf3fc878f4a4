#pragma once

#include <stdio.h>
#include <string>

#include "core/matter/scene_text.h"

// Catches the text that is written for the external ray tracer, during its lifetime.
class WrittenText
{
  public:
    WrittenText() : before(vn_miText.out) { vn_miText.out = open_memstream(&bytes, &size); }
    ~WrittenText()
    {
        fclose(vn_miText.out);
        vn_miText.out = before;
        free(bytes);
    }
    WrittenText(const WrittenText &) = delete;

    // Returns what was written since the last call.
    std::string take()
    {
        fflush(vn_miText.out);
        const std::string news(bytes + taken, size - taken);
        taken = size;
        return news;
    }

  private:
    FILE *before;
    char *bytes = nullptr;
    size_t size = 0, taken = 0;
};
