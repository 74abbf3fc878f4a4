#include "plugin/lumacast.h"

// What a host looks up by name.

extern "C" DK_Tool *createTOOLInstance(DevKit &kit)
{
    return new Lumacast(kit);
}

extern "C" const char *getClassID()
{
    return "Lumacast";
}
